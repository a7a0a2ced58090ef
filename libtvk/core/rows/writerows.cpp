// The write pipeline: moves a bitmap's rows to a writer.
#include <algorithm>
#include <memory>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/fast.h"
#include "libtvk/core/rows/palettes.h"
#include "libtvk/core/rows/rowlayout.h"

// The state of one save: InitializeWriteBlock builds it and hangs it on context->Rows, WriteBlock
// fills `buffer` through it, ExitWriteBlock deletes it. `info` is a copy, so what a writer changes
// in its own _sv_info after the start has no effect on the packing.
struct RowSource {
    _sv_info info;
    const TVK_BITMAP* bitmap = nullptr;
    int nextRow = 0;
    int rowsPerBlock = 1;
    int rowBytes = 0;              // of one row in the writer's buffer
    int channels = 0;              // of a delivered pixel: 1 for levels and indexes, 3, or 4
    // Negative for an alpha channel that the bitmap lacks.
    int places[4] = {0, 1, 2, 3};  // of each delivered channel in the bitmap's pixel
    int pixelBytes = 0;            // of the bitmap
    unsigned char inversion = 0;
    bool mixesInks = false;  // a CMYK bitmap for a writer of RGB
    bool asStored = false;   // rows can be copied as they stand
    bool stopped = false;
    unsigned char levels[256];          // of grey and one-bit pictures, scaled to the writer's depth
    std::vector<unsigned char> pixels;  // one row with a byte for each channel
    std::vector<unsigned char> buffer, palette;
};

namespace {

int depthOf(const _sv_info& info)
{
    return info.NumberOfPlanes * info.BitsPerPlane;
}

// Which byte of the bitmap's pixel goes to which place of the writer's pixel.
void findPlaces(RowSource* source)
{
    const TVK_BITMAP* const bitmap = source->bitmap;
    const uint32_t flags = source->info.Flags;
    source->pixelBytes = bitmap->BytePerPixel;
    if (bitmap->Type & (tvkTypeBit | tvkTypeGrey | tvkTypePalette)) {
        source->channels = 1;
        return;
    }
    source->channels = depthOf(source->info) == 32 ? 4 : 3;
    if (bitmap->Type == tvkTypeCmyk) {
        // In CMYK bitmaps 255 is full ink; in inverted files it is no ink.
        source->inversion = flags & FlagInvertedCmyk ? 255 : 0;
        source->mixesInks = !(flags & (FlagCmyk | FlagInvertedCmyk));
        return;
    }
    int red, green, blue, alpha;
    GetComponentIndex(bitmap, &red, &green, &blue, &alpha);
    const int rgba[4] = {red, green, blue, alpha};
    // order[i] names the colour that the file wants at place i, and rgba tells where the bitmap
    // keeps it. With an order of 2, 1, 0 and a bitmap that has blue at 0, green at 1 and red at 2,
    // the places become 0, 1, 2, which isCopy can accept.
    const int* const order = tvkChannelOrder(flags, source->channels, source->info.NumberOfPlanes > 1);
    for (int i = 0; i < source->channels; ++i)
        source->places[i] = rgba[order[i]];
}

// Prepares a value for each possible byte, so that the packers get only values that fit the
// writer's depth. Indexes are capped, not scaled. Levels are stretched: with 16 greys and an 8-bit
// writer, 3 becomes 3 * 255 / 15 = 51. At least two levels are assumed, or the division would be
// by zero.
void fillLevels(RowSource* source)
{
    const TVK_BITMAP* const bitmap = source->bitmap;
    const int highest = (1 << std::min(depthOf(source->info), 8)) - 1;
    const bool isIndex = bitmap->Type == tvkTypePalette;
    const int used = bitmap->Type == tvkTypeBit ? 2 : std::clamp<int>(bitmap->ColorUsed, 2, 256);
    for (int i = 0; i < 256; ++i) {
        const int level = isIndex ? std::min(i, highest) : std::min(i, used - 1) * highest / (used - 1);
        source->levels[i] = (unsigned char)(source->info.Flags & FlagInvertLevels ? highest - level : level);
    }
}

// OriginBottom needs no test here, as fillRow picks the source row before it copies.
bool isCopy(const RowSource& source)
{
    const TVK_BITMAP* const bitmap = source.bitmap;
    const _sv_info& info = source.info;
    if (info.Origin & OriginRight || info.NumberOfPlanes > 1 || info.Flags & FlagInvertLevels)
        return false;
    if (bitmap->Type == tvkTypeBit)
        return info.BitsPerPlane == 1 && !(info.Flags & FlagBytePerPixel);
    if (source.channels == 1) {
        // Grey with fewer levels must be stretched to the full range first; indexes are used as
        // they are.
        const bool full = bitmap->Type == tvkTypePalette || bitmap->ColorUsed == 256;
        return info.BitsPerPlane == 8 && full;
    }
    bool inOrder = source.channels == source.pixelBytes && !source.inversion && !source.mixesInks;
    for (int i = 0; i < source.channels; ++i)
        inOrder &= source.places[i] == i;
    return inOrder;
}

// Without inversion the table for indexes is just a minimum with its last entry, so that branch
// computes the minimum directly and gets the same result.
void readLevels(const RowSource& source, const unsigned char* row, unsigned char* pixels)
{
    const int width = source.bitmap->Width;
    if (source.bitmap->Type == tvkTypePalette && !(source.info.Flags & FlagInvertLevels))
        std::transform(row, row + width, pixels,
                       [last = source.levels[255]](unsigned char index) { return std::min(index, last); });
    else if (source.bitmap->Type == tvkTypeBit)
        for (int x = 0; x < width; ++x)
            pixels[x] = source.levels[tvkGetBitAtBuffer(row, x)];
    else
        for (int x = 0; x < width; ++x)
            pixels[x] = source.levels[row[x]];
}

// The general way, which also copes with pixels of different sizes: for a writer of three
// channels, the fourth byte of the bitmap's pixel is skipped.
TVK_FAST
void pickChannels(const RowSource& source, const unsigned char* row, unsigned char* pixels)
{
    const int width = source.bitmap->Width, channels = source.channels, size = source.pixelBytes;
    for (int c = 0; c < channels; ++c) {
        const int place = source.places[c];
        const unsigned char inversion = source.inversion;
        if (place < 0)  // alpha of a picture without one
            for (int x = 0; x < width; ++x)
                pixels[x * channels + c] = 255;
        else
            for (int x = 0; x < width; ++x)
                pixels[x * channels + c] = row[x * size + place] ^ inversion;
    }
}

// Each colour is what its ink and the black leave of white: ink 55 with black 155 gives 200 * 100
// / 255 = 78, and black 255 gives 0 whatever the ink. Red is taken from the first ink, green from
// the second, blue from the third; alpha becomes opaque.
void mixInks(const RowSource& source, const unsigned char* cmyk, unsigned char* pixels)
{
    const int* const order =
        tvkChannelOrder(source.info.Flags, source.channels, source.info.NumberOfPlanes > 1);
    for (int x = 0; x < source.bitmap->Width; ++x, cmyk += 4, pixels += source.channels)
        for (int c = 0; c < source.channels; ++c)
            pixels[c] = (unsigned char)(order[c] == 3 ? 255 : (255 - cmyk[order[c]]) * (255 - cmyk[3]) / 255);
}

void readChannels(const RowSource& source, const unsigned char* row, unsigned char* pixels)
{
    const int width = source.bitmap->Width;
    const int* const from = source.places;
    if (source.inversion || source.channels != source.pixelBytes)
        return pickChannels(source, row, pixels);
    if (source.channels == 3 && from[0] == 2)
        return tvkSwapThree(row, pixels, width);
    if (source.channels == 3)
        return pickChannels(source, row, pixels);
    // tvkMoveFour wants the target of each byte, but `from` holds the source of each channel, so
    // the table is turned round: 1, 2, 3, 0 becomes 3, 0, 1, 2. This needs each of 0 to 3 to occur
    // once in `from`.
    int places[4];
    for (int c = 0; c < 4; ++c)
        places[from[c]] = c;
    tvkMoveFour(row, pixels, width, places);
}

// The left pixel takes the high half. Values must be below 16, which the table from fillLevels
// ensures, or the right pixel would spill into the left one. An odd last pixel leaves the low half
// zero.
void packNibbles(const unsigned char* pixels, unsigned char* out, int width)
{
    for (int i = 0; i < width / 2; ++i)
        out[i] = (unsigned char)(pixels[2 * i] << 4 | pixels[2 * i + 1]);
    if (width & 1)
        out[width / 2] = (unsigned char)(pixels[width - 1] << 4);
}

// Levels of up to 8 bits, spread over the planes, the lowest bits in the first one.
void packLevels(const _sv_info& info, const unsigned char* pixels, unsigned char* out, int width)
{
    const int bits = info.BitsPerPlane, mask = (1 << bits) - 1;
    if (bits == 8 || info.Flags & FlagBytePerPixel) {
        memcpy(out, pixels, size_t(width));
        return;
    }
    if (bits == 4 && info.NumberOfPlanes == 1)
        return packNibbles(pixels, out, width);
    for (int plane = 0; plane < info.NumberOfPlanes; ++plane, out += info.BytesPerPlane) {
        // With two planes of two bits, the value 13 (binary 1101) puts 1 into the first plane and
        // 3 into the second.
        const int shift = plane * bits;
        for (int x = 0, at = 0; x < width; ++x, at += bits) {
            // `at` is the value's first bit in the row, `end` the bit after its last one, counted
            // from the start of its byte. With 3 bits and x = 2 they are 6 and 9, so two bits go
            // into this byte and one to the top of the next. The ORs count on a row that fillRow
            // has cleared.
            const int value = pixels[x] >> shift & mask, end = (at & 7) + bits;
            if (end <= 8) {
                out[at >> 3] |= (unsigned char)(value << (8 - end));
            } else {
                out[at >> 3] |= (unsigned char)(value >> (end - 8));
                out[(at >> 3) + 1] |= (unsigned char)(value << (16 - end));
            }
        }
    }
}

// Planes of single bits, interleaved in words of 16 pixels.
void packAtariPlanes(const _sv_info& info, const unsigned char* pixels, unsigned char* out, int width)
{
    // With four planes, pixel 20 of plane 2 is bit (1 * 4 + 2) * 16 + 4 = 100 of the row. Only
    // ones are written, so the row must have been cleared.
    for (int plane = 0; plane < info.NumberOfPlanes; ++plane)
        for (int x = 0; x < width; ++x)
            if (pixels[x] >> plane & 1)
                tvkSetBitAtBuffer(out, ((x >> 4) * info.NumberOfPlanes + plane) * 16 + (x & 15));
}

void splitPlanes(const _sv_info& info, const unsigned char* pixels, unsigned char* out, int width,
                 int channels)
{
    for (int plane = 0; plane < channels; ++plane, out += info.BytesPerPlane)
        for (int x = 0; x < width; ++x)
            out[x] = pixels[x * channels + plane];
}

// The n-th plane holds bit n of the pixel's value, whose bytes are the channels.
void splitBitPlanes(const _sv_info& info, const unsigned char* pixels, unsigned char* out, int width,
                    int channels)
{
    const int planes = info.NumberOfPlanes, planeBytes = info.BytesPerPlane;
    // Each group of eight planes comes from one channel: plane 10 is bit 2 of channel 1.
    for (int lowest = 0; lowest < planes; lowest += 8)
        for (int x = 0; x < width; x += 8) {
            uint64_t levels = 0;
            // Runs backwards so that the leftmost pixel ends in the lowest byte, which
            // tvkGatherBits makes the highest bit. Past the right edge zeros remain, which keeps
            // the padding bits clear.
            for (int i = std::min(x + 8, width) - 1; i >= x; --i)
                levels = levels << 8 | pixels[i * channels + lowest / 8];
            for (int plane = lowest; plane < std::min(lowest + 8, planes); ++plane, levels >>= 1)
                out[plane * planeBytes + x / 8] = tvkGatherBits(levels);
        }
}

// `y` counts in the order of the file. A row is either copied as it stands, or spread to one byte
// for each channel, mirrored if asked, and then packed.
void fillRow(RowSource* source, int y, unsigned char* out)
{
    const _sv_info& info = source->info;
    const int width = source->bitmap->Width;
    const unsigned char* const row =
        tvkRow(source->bitmap, info.Origin & OriginBottom ? source->bitmap->Height - 1 - y : y);
    if (source->asStored) {
        const int used = info.BitsPerPlane == 1 ? (width + 7) / 8 : width * source->pixelBytes;
        memcpy(out, row, size_t(std::min(used, source->rowBytes)));
        if (info.BitsPerPlane == 1 && width & 7)  // the bitmap's padding must not reach the file
            out[used - 1] &= (unsigned char)(0xFF << (8 - (width & 7)));
        return;
    }
    // Interleaved channels already are the writer's layout, so they are made right in its buffer
    // and need no packing.
    const bool inPlace = source->channels > 1 && info.NumberOfPlanes == 1;
    unsigned char* const pixels = inPlace ? out : source->pixels.data();
    if (source->channels == 1)
        readLevels(*source, row, pixels);
    else if (source->mixesInks)
        mixInks(*source, row, pixels);
    else
        readChannels(*source, row, pixels);
    // Must come before the packing, while each channel still has a byte of its own.
    if (info.Origin & OriginRight)
        tvkMirrorRow(pixels, width, source->channels);
    if (inPlace)
        return;
    // Some packers only set bits, and the padding would otherwise keep old data.
    memset(out, 0, size_t(source->rowBytes));
    if (source->channels == 1 && info.Flags & FlagAtariPlanes)
        packAtariPlanes(info, pixels, out, width);
    else if (info.BitsPerPlane == 1 && !(info.Flags & FlagBytePerPixel))
        splitBitPlanes(info, pixels, out, width, source->channels);
    else if (source->channels == 1)
        packLevels(info, pixels, out, width);
    else
        splitPlanes(info, pixels, out, width, source->channels);
}

// A bitmap without a colour map gets a grey ramp; four entries give 0, 85, 170 and 255.
// info->Palette points into the source, so it is valid only until ExitWriteBlock.
void makePalette(RowSource* source, _sv_info* info)
{
    const int count = info->PaletteKind & Palette256 ? 256 : 1 << std::min(depthOf(*info), 8);
    unsigned char ramp[tvkColorMapSize] = {};
    for (int i = 0; i < count; ++i)
        ramp[i] = ramp[256 + i] = ramp[512 + i] = (unsigned char)(i * 255 / (count - 1));
    const unsigned char* const map = source->bitmap->ColorMap;
    source->palette.assign(size_t(256) * 4 * 2, 0);
    tvkWritePalette(info->PaletteKind, info->PaletteBits, map ? map : ramp, count, source->palette.data());
    info->Palette = source->palette.data();
}

// The new source is built aside and put into the context last, so a refusal frees it and leaves
// context->Rows as it was.
short startRows(_sv_fileio* context, _sv_info* info)
{
    const int planeBits =
        info->Flags & FlagBytePerPixel ? std::max<int>(info->BitsPerPlane, 8) : info->BitsPerPlane;
    const int unit = info->Flags & FlagAtariPlanes ? 2 : 1;
    const int used = tvkPaddedBytes(context->Width, planeBits, unit);
    // Has to be settled before `info` is copied below, because the packers step from plane to
    // plane by the copy's value.
    if (info->BytesPerPlane == 0)
        info->BytesPerPlane = used;
    std::unique_ptr<RowSource> source(new RowSource);
    source->info = *info;
    source->bitmap = context->Bitmap;
    findPlaces(source.get());
    const int depth = depthOf(*info);
    if (source->channels == 1 ? depth > 8 : depth != 24 && depth != 32)
        return tvkWrongType;
    fillLevels(source.get());
    source->asStored = isCopy(*source);
    // Some writers give the length of a row of samples, not of pixels.
    const int64_t rowBytes = info->NumberOfPlanes * int64_t(std::max(info->BytesPerPlane, used));
    source->rowsPerBlock = std::max(info->RowsPerBlock, 1);
    if (rowBytes * source->rowsPerBlock > tvkMemoryLimit)
        return tvkNoMemory;
    source->rowBytes = int(rowBytes);
    source->pixels.resize(size_t(context->Width) * 4);
    source->buffer.resize(size_t(rowBytes) * size_t(source->rowsPerBlock) + 64);
    if (info->PaletteKind)
        makePalette(source.get(), info);
    info->Buffer = source->buffer.data();
    // Frees the source of a picture that was started earlier on the same context.
    ExitWriteBlock(context);
    context->Rows = source.release();
    return tvkOk;
}

}  // namespace

// The zero that the reset leaves in BytesPerPlane makes startRows work out the length itself.
void SaveInfoInit(_sv_info* info)
{
    *info = {};
    info->RowsPerBlock = 1;
    info->NumberOfPlanes = 1;
    info->BitsPerPlane = 1;
    info->BitsPerComponent = 1;
}

short InitializeWriteBlock(_sv_fileio* context, _sv_info* info)
{
    return tvkCatch([&] { return startRows(context, info); });
}

// A negative `row` goes on after the last delivered row; any other value jumps there. `count` is
// cut to the size of the buffer, and rows past the bottom are not filled, so the buffer keeps its
// earlier content there.
short WriteBlock(_sv_fileio* context, int row, int count)
{
    RowSource* const source = context->Rows;
    const int height = source->bitmap->Height;
    if (row >= 0)
        source->nextRow = row;
    count = std::min(count, source->rowsPerBlock);
    for (int i = 0; i < count && source->nextRow < height; ++i, ++source->nextRow)
        fillRow(source, source->nextRow, source->buffer.data() + ptrdiff_t(i) * source->rowBytes);
    const TVK_SAVE_PARAMS& params = context->Params;
    // Once Progress has asked to stop, it is not called again and each later call returns
    // tvkStopped.
    if (!source->stopped && params.Progress)
        source->stopped = params.Progress(source->nextRow, height, params.ProgressData);
    return source->stopped ? tvkStopped : tvkOk;
}

void ExitWriteBlock(_sv_fileio* context)
{
    delete context->Rows;
    context->Rows = nullptr;
}

// For use while context->Rows exists. The result is the value as stored: in a file of 16 colours
// index 20 would be capped to 15, so it gives -1, whereas a grey level is returned scaled.
int tvkStoredTransparent(const _sv_fileio* context)
{
    const int index = context->TransparentIndex;
    if (index < 0 || index > 255 || context->Rows->channels != 1)
        return -1;
    // An index that the file's pixels cannot hold must not turn into that of the last colour.
    const int stored = context->Rows->levels[index];
    return context->Type == tvkTypePalette && stored != index ? -1 : stored;
}

// The stream is closed even if `write` fails, and the first error wins. An error on closing still
// counts, since buffered data may reach the disk only then.
short tvkWriteFile(const char* path, _sv_fileio* context, short (*write)(_tvk_iostream_*, _sv_fileio*))
{
    OwnedStream stream = tvkCreateFile(path);
    if (!stream)
        return tvkCannotCreate;
    const short result = write(stream.get(), context);
    const short closed = tvkStreamClose(stream.release());
    return result ? result : closed;
}

// `info` must be the one given to InitializeWriteBlock, which sets its Buffer and, where it was
// zero, BytesPerPlane.
short WriteUncompressedData(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    const size_t rowBytes = size_t(info.NumberOfPlanes) * info.BytesPerPlane;
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        if (fwrite(info.Buffer, 1, rowBytes, stream->File) != rowBytes)
            return tvkWriteError;
    }
    return tvkOk;
}

// The coder gets the whole stored row at once, with all its planes and their padding.
short tvkWriteCodedRows(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info,
                        const tvkRowCoder& code)
{
    ByteWriter out;
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        code(info.Buffer, info.NumberOfPlanes * info.BytesPerPlane, out);
        out.writeTo(stream);
    }
    return tvkOk;
}
