// The way of a picture's rows from a reader into the bitmap.
#include <algorithm>
#include <memory>

#include "colour.h"
#include "memory.h"
#include "rowlayout.h"
#include "texts.h"

#if defined(__SANITIZE_ADDRESS__)
#    include <sanitizer/asan_interface.h>
#    define TVK_FORBID(memory, size) ASAN_POISON_MEMORY_REGION(memory, size)
#    define TVK_PERMIT(memory, size) ASAN_UNPOISON_MEMORY_REGION(memory, size)
#else
#    define TVK_FORBID(memory, size) (void)0
#    define TVK_PERMIT(memory, size) (void)0
#endif

struct RowReceiver {
    _ld_info info;
    RowLayout layout;
    TVK_BITMAP* bitmap = nullptr;
    int nextRow = 0;
    int bufferSize = 0;
    bool inParts = false;  // a row arrives in several calls, as planes or tiles
    bool bottomUp = false, mirrored = false;
    bool inPlace = false;    // the reader has put the rows of the next call into the bitmap itself
    std::vector<bool> seen;  // rows of the bitmap that have come
    std::vector<unsigned char> scratch;  // one converted row that cannot go straight into the bitmap

    // Reduction: blocks of so many pixels each way become one. One row of sums is open at a time.
    int reduceBy = 1;
    int openRow = -1, rowsInSum = 0;
    std::vector<uint32_t> sums;
};

namespace {

const int spareBytes = 1024;  // for codecs that write a little past a row
const int largestSide = 399999;

int resolution(int dpi, int other)
{
    const bool bad = dpi < 3 || dpi > 10000 || other < 3 || other > 10000;
    return bad ? 72 : dpi;
}

void fillInformation(_ld_fileio* context, const _ld_info& info)
{
    TVK_FILEINFO* const facts = context->Info;
    facts->Width = info.FileWidth > 0 ? info.FileWidth : info.Width;
    facts->Height = info.FileWidth > 0 ? info.FileHeight : info.Height;
    facts->BytesPerLine = info.FileWidth > 0 ? info.FileBytesPerPlane : tvkStoredRowBytes(info);
    const int depth = info.BitsPerPlane;
    if (info.FileWidth > 0) {
        facts->BitsPerComponent = int16_t(info.FileBitsPerPlane);
        facts->ComponentsPerPixel = int16_t(info.FileNumberOfPlanes);
    } else if (info.ComponentsPerPixel > 0) {
        facts->BitsPerComponent = int16_t(depth);
        facts->ComponentsPerPixel = info.ComponentsPerPixel;
    } else {
        const bool chunkyColour = info.NumberOfPlanes == 1 && depth > 8;
        facts->BitsPerComponent = int16_t(chunkyColour ? 8 : depth);
        facts->ComponentsPerPixel = int16_t(chunkyColour ? (depth + 7) / 8 : info.NumberOfPlanes);
    }
    facts->Xdpi = int16_t(resolution(info.Xdpi, info.Ydpi));
    facts->Ydpi = int16_t(resolution(info.Ydpi, info.Xdpi));
    facts->Origin = info.Origin;
    facts->Compression = info.Compression;
    facts->ColorModel = info.ColorModel;
    tvkSetText(facts->CompressionText, tvkCompressionText(info));
    tvkSetText(facts->ColorModelText, tvkColorModelText(info.ColorModel));
    tvkSetText(facts->Description, info.Description);
}

// Blocks of N x N pixels become one pixel, N as large as the wanted size allows.
int findReduction(const _ld_fileio* context, const RowReceiver& rows)
{
    const TVK_LOAD_PARAMS& wanted = context->Params;
    if (!(wanted.Flags & tvkLoadReduced) || wanted.WantedWidth <= 0 || wanted.WantedHeight <= 0)
        return 1;
    if (rows.info.Flags & (FlagNoReduce | FlagTiled) || rows.inParts || rows.info.Origin & OriginColumns)
        return 1;
    if (rows.layout.Type != tvkTypeRgb && rows.layout.Type != tvkTypeRgba)  // indexes have no mean
        return 1;
    return std::clamp(std::min(rows.info.Width / wanted.WantedWidth, rows.info.Height / wanted.WantedHeight),
                      1, 4096);
}

bool allocateRows(_ld_fileio* context, RowReceiver* rows)
{
    const _ld_info& info = rows->info;
    const int width = info.Width / rows->reduceBy, height = info.Height / rows->reduceBy;
    const int pack = context->Params.RowAlignment;
    if (!tvkAllockRaw(rows->bitmap, rows->layout.Type, pack, width, height))
        return false;
    const int64_t converted = int64_t(info.Width) * std::max(rows->layout.PixelBytes, 1);
    const int64_t bytes =
        std::max(converted, int64_t(tvkStoredRowBytes(info))) * std::max(info.RowsPerBlock, 1);
    unsigned char* const buffer = bytes <= tvkMemoryLimit ? tvkPixelsAllock(bytes + spareBytes) : nullptr;
    if (!buffer) {
        tvkFree(rows->bitmap);
        return false;
    }
    memset(buffer, 0, size_t(bytes) + spareBytes);
    TVK_FORBID(buffer + bytes, spareBytes);
    rows->info.Buffer = buffer;
    rows->bufferSize = int(bytes);
    rows->seen.assign(size_t(height), false);
    rows->scratch.resize(size_t(converted) + 8);
    if (rows->reduceBy > 1)
        rows->sums.resize(size_t(width) * 4);
    if (rows->inParts)
        memset(rows->bitmap->Data, 0, size_t(rows->bitmap->BytesPerLine) * height);
    return true;
}

void mirrorRow(unsigned char* row, int pixels, int pixelBytes)
{
    for (int left = 0, right = pixels - 1; left < right; ++left, --right)
        std::swap_ranges(row + ptrdiff_t(left) * pixelBytes, row + ptrdiff_t(left + 1) * pixelBytes,
                         row + ptrdiff_t(right) * pixelBytes);
}

void mirrorBits(const unsigned char* from, unsigned char* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        tvkCleanAndSetBitAtBuffer(to, pixels - 1 - x, tvkGetBitAtBuffer(from, x));
}

void closeSums(RowReceiver* rows)
{
    if (rows->openRow < 0)
        return;
    const int size = rows->layout.PixelBytes, count = rows->reduceBy * rows->rowsInSum;
    unsigned char* target = tvkRow(rows->bitmap, rows->openRow);
    uint32_t* sum = rows->sums.data();
    for (int x = 0; x < rows->bitmap->Width; ++x, target += size, sum += 4) {
        // Colours are weighted by their alpha, so that what cannot be seen does not shine through.
        const uint32_t weight = size == 4 ? sum[3] : uint32_t(count);
        for (int c = 0; c < 3; ++c)
            target[c] = (unsigned char)(weight ? (sum[c] + weight / 2) / weight : 0);
        if (size == 4)
            target[3] = (unsigned char)((sum[3] + uint32_t(count) / 2) / uint32_t(count));
    }
    std::fill(rows->sums.begin(), rows->sums.end(), 0);
    rows->seen[size_t(rows->openRow)] = true;
    rows->openRow = -1;
    rows->rowsInSum = 0;
}

void addToSums(RowReceiver* rows, const unsigned char* row, int y)
{
    const int target = y / rows->reduceBy, size = rows->layout.PixelBytes;
    if (target >= rows->bitmap->Height)
        return;
    if (target != rows->openRow)
        closeSums(rows);
    rows->openRow = target;
    ++rows->rowsInSum;
    uint32_t* sum = rows->sums.data();
    for (int x = 0; x < rows->bitmap->Width; ++x, sum += 4)
        for (int i = 0; i < rows->reduceBy; ++i, row += size) {
            const uint32_t alpha = size == 4 ? row[3] : 1;
            for (int c = 0; c < 3; ++c)
                sum[c] += row[c] * alpha;
            sum[3] += size == 4 ? alpha : 0;
        }
    if (rows->rowsInSum == rows->reduceBy)
        closeSums(rows);
}

// One stored row, or a part of it from firstColumn on, to its place.
void placeRow(RowReceiver* rows, int plane, int fileRow, const unsigned char* stored, int firstColumn,
              int pixels)
{
    const RowLayout& layout = rows->layout;
    const int width = rows->info.Width;
    const int y = rows->bottomUp ? rows->info.Height - 1 - fileRow : fileRow;
    const int column = rows->mirrored ? width - firstColumn - pixels : firstColumn;
    unsigned char* const scratch = rows->scratch.data();

    if (rows->reduceBy > 1) {
        layout.Convert(layout, rows->info, plane, stored, scratch, pixels);
        if (rows->mirrored)
            mirrorRow(scratch, pixels, layout.PixelBytes);
        return addToSums(rows, scratch, y);
    }
    rows->seen[size_t(y)] = true;
    if (rows->inPlace)
        return;
    unsigned char* const target = tvkRow(rows->bitmap, y);
    if (layout.Type == tvkTypeBit) {
        if (!rows->mirrored && column == 0 && pixels == width)
            return layout.Convert(layout, rows->info, plane, stored, target, pixels);
        layout.Convert(layout, rows->info, plane, stored, scratch, pixels);
        if (rows->mirrored && column == 0)
            return mirrorBits(scratch, target, pixels);
        for (int x = 0; x < pixels; ++x)
            tvkCleanAndSetBitAtBuffer(target, column + (rows->mirrored ? pixels - 1 - x : x),
                                      tvkGetBitAtBuffer(scratch, x));
        return;
    }
    unsigned char* const part = target + ptrdiff_t(column) * layout.PixelBytes;
    if (!layout.Merges || !rows->mirrored) {
        layout.Convert(layout, rows->info, plane, stored, part, pixels);
        if (rows->mirrored)
            mirrorRow(part, pixels, layout.PixelBytes);
        return;
    }
    // The planes that came before are mirrored already.
    mirrorRow(part, pixels, layout.PixelBytes);
    layout.Convert(layout, rows->info, plane, stored, part, pixels);
    mirrorRow(part, pixels, layout.PixelBytes);
}

short countRow(_ld_fileio* context)
{
    ++context->RowsDelivered;
    const TVK_LOAD_PARAMS& params = context->Params;
    if (params.Progress &&
        params.Progress(context->RowsDelivered, context->Rows->info.Height, params.ProgressData))
        context->Stopped = true;
    return context->Stopped ? tvkStopped : tvkOk;
}

void clearMissingRows(const RowReceiver& rows)
{
    for (int y = 0; y < rows.bitmap->Height; ++y)
        if (!rows.seen[size_t(y)])
            memset(tvkRow(rows.bitmap, y), 0, size_t(rows.bitmap->BytesPerLine));
}

// ---- The palette ----

unsigned char paletteLevel(const unsigned char* values, int index, int bits, bool highBytes)
{
    if (bits > 8) {
        const unsigned value = values[2 * index] | values[2 * index + 1] << 8;
        return (unsigned char)(highBytes ? value >> 8 : value);
    }
    return bits < 8 ? (unsigned char)(values[index] * 255 / ((1 << bits) - 1)) : values[index];
}

// Colours of home computers: words with 3 or 4 bits a channel, the STE with the lowest bit on top.
void readAtariPalette(int kind, const unsigned char* words, int count, unsigned char* map)
{
    for (int i = 0; i < count; ++i) {
        const int word = words[2 * i] << 8 | words[2 * i + 1];
        for (int c = 0; c < 3; ++c) {
            const int nibble = word >> (8 - 4 * c) & 15;
            const int level = kind & PaletteAtariSte ? (nibble << 1 & 14) | nibble >> 3 : nibble;
            map[256 * c + i] = (unsigned char)(kind & PaletteAtariSt ? (nibble & 7) * 255 / 7 : level * 17);
        }
    }
}

void readPalette(int kind, int bits, const unsigned char* palette, int count, unsigned char* map)
{
    if (kind & (PaletteAtariSt | PaletteAtariSte | PaletteAtariTt))
        return readAtariPalette(kind, palette, count, map);
    const int channels = kind & (PaletteRgba | PaletteAbgr | PaletteBgra) ? 4 : 3;
    int places[4] = {0, 1, 2, 3};
    if (kind & (PaletteBgr | PaletteBgra))
        std::swap(places[0], places[2]);
    else if (kind & PaletteAbgr)
        std::reverse(places, places + 4);
    bool highBytes = false;
    for (int i = 0; bits > 8 && i < count * channels; ++i)
        highBytes |= palette[2 * i + 1] != 0;
    for (int i = 0; i < count; ++i)
        for (int c = 0; c < channels; ++c) {
            const int place = kind & PaletteSeparate ? places[c] * count + i : i * channels + places[c];
            map[256 * c + i] = paletteLevel(palette, place, bits, highBytes);
        }
    // Many files leave the fourth byte at 0: it is alpha only when it differs between colours.
    if (channels == 4) {
        const unsigned char* const alpha = map + 768;
        map[tvkColorMapHasAlpha] =
            std::any_of(alpha, alpha + count, [&](unsigned char a) { return a != alpha[0]; });
    }
}

void invertBits(TVK_BITMAP* bitmap)
{
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = tvkRow(bitmap, y);
        for (int i = 0; i < (bitmap->Width + 7) / 8; ++i)
            row[i] = (unsigned char)~row[i];
    }
}

void mapLevels(TVK_BITMAP* bitmap, const unsigned char levels[256])
{
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = tvkRow(bitmap, y);
        for (int x = 0; x < bitmap->Width; ++x)
            row[x] = levels[row[x]];
    }
}

bool isColour(const unsigned char* map, int index, int level)
{
    return map[index] == level && map[256 + index] == level && map[512 + index] == level;
}

// One bit becomes one byte a pixel, for pictures whose two colours are not black and white.
bool widenBits(TVK_BITMAP* bitmap)
{
    TVK_BITMAP wide;
    if (!tvkAllockRaw(&wide, tvkTypeGrey, bitmap->Pack, bitmap->Width, bitmap->Height))
        return false;
    for (int y = 0; y < wide.Height; ++y)
        for (int x = 0; x < wide.Width; ++x)
            tvkRow(&wide, y)[x] = (unsigned char)tvkGetBitAtBuffer(tvkRow(bitmap, y), x);
    tvkFree(bitmap);
    *bitmap = wide;
    return true;
}

void finishIndexes(const RowReceiver& rows, int kind, int bits, const unsigned char* palette)
{
    TVK_BITMAP* const bitmap = rows.bitmap;
    const int depth = std::min(rows.info.NumberOfPlanes * rows.info.BitsPerPlane, 8);
    const int count = 1 << depth;
    if (!palette) {
        const bool inverted = kind & PaletteInvertBits;
        if (bitmap->Type == tvkTypeBit) {
            if (inverted)
                invertBits(bitmap);
            return;
        }
        if (depth == 8 && !inverted)
            return;
        unsigned char levels[256];
        for (int i = 0; i < 256; ++i) {
            const int level = std::min(i, count - 1) * 255 / (count - 1);
            levels[i] = (unsigned char)(inverted ? 255 - level : level);
        }
        mapLevels(bitmap, levels);
        if (rows.info.TransparentIndex >= 0)
            bitmap->TransparentIndex = levels[rows.info.TransparentIndex & 255];
        return;
    }
    unsigned char map[tvkColorMapSize] = {};
    readPalette(kind, bits, palette, count, map);
    if (bitmap->Type == tvkTypeBit) {
        const bool plain = !map[tvkColorMapHasAlpha] && bitmap->TransparentIndex < 0;
        if (plain && isColour(map, 0, 0) && isColour(map, 1, 255))
            return;
        if (plain && isColour(map, 0, 255) && isColour(map, 1, 0))
            return invertBits(bitmap);
        const int16_t transparent = bitmap->TransparentIndex;
        if (!widenBits(bitmap))
            return;
        bitmap->TransparentIndex = transparent;
    }
    bitmap->ColorMap = static_cast<unsigned char*>(tvkColorMapAllock(tvkTypePalette));
    if (!bitmap->ColorMap)
        return;
    memcpy(bitmap->ColorMap, map, sizeof map);
    bitmap->Type = tvkTypePalette;
    bitmap->ColorUsed = int16_t(count);
}

// ---- Colours ----

bool usesAlpha(const TVK_BITMAP* bitmap)
{
    for (int y = 0; y < bitmap->Height; ++y) {
        const unsigned char* const row = tvkRow(bitmap, y);
        for (int x = 0; x < bitmap->Width; ++x)
            if (row[4 * x + 3])
                return true;
    }
    return false;
}

void makeOpaque(TVK_BITMAP* bitmap)
{
    for (int y = 0; y < bitmap->Height; ++y)
        for (int x = 0; x < bitmap->Width; ++x)
            tvkRow(bitmap, y)[4 * x + 3] = 255;
}

void finishCmyk(_ld_fileio* context, const RowReceiver& rows)
{
    const TVK_LOAD_PARAMS& params = context->Params;
    const bool managed = params.IccFlags & 1 && !(context->PictureFlags & tvkPicturePreview);
    const _tvk_metadatentry* const icc = managed ? tvkHasIccProfile(context->Metadata) : nullptr;
    std::unique_ptr<ByteReader> named;
    if (managed && !icc && params.IccDefaultCmyk && params.IccDefaultCmykProfile) {
        tvkStreamName name;
        tvkStreamNameSet(&name, params.IccDefaultCmykProfile);
        if (_tvk_iostream_* const file = tvkStreamOpen(&name, tvkStreamRead)) {
            named = std::make_unique<ByteReader>(file);
            tvkStreamClose(file);
        }
    }
    const void* const profile = icc ? icc->Data : named ? named->data() : nullptr;
    const int size = icc ? icc->Size : named ? int(named->size()) : 0;
    tvkCmykToRgb(rows.bitmap, rows.info.Flags & FlagInvertedCmyk, profile, size, params.IccIntent);
    // The pixels are sRGB now: the profile of the inks would spoil them in every other program.
    tvkRemoveMetadata(&context->Metadata, tvkMetaIcc);
}

void finishColours(_ld_fileio* context, const RowReceiver& rows)
{
    TVK_BITMAP* const bitmap = rows.bitmap;
    if (bitmap->Type == tvkTypeCmyk)
        finishCmyk(context, rows);
    else if (bitmap->Type == tvkTypeRgb && rows.info.Flags & (FlagLabPhotoshop | FlagLabTiff))
        tvkLabToRgb(bitmap, rows.info.Flags & FlagLabTiff);
    if (bitmap->Type != tvkTypeRgba)
        return;
    if (rows.info.Flags & FlagAlphaIfUsed && !usesAlpha(bitmap))
        makeOpaque(bitmap);
    if (context->Params.Flags & tvkLoadWithoutAlpha)
        tvkDropAlpha(bitmap);
}

// ---- Orientation ----

// Columns that were stored as rows stand up again; then the two mirror bits count.
void turnUpright(_ld_fileio* context, const RowReceiver& rows)
{
    const int origin = rows.info.Origin;
    if (origin)
        context->PictureFlags |= tvkPictureOrientationDone;
    if (!(origin & OriginColumns))
        return;
    const bool right = origin & OriginRight, bottom = origin & OriginBottom;
    if (tvkRotate(rows.bitmap, nullptr, bottom ? -90 : 90, nullptr, nullptr, nullptr))
        return;
    if (right == bottom)
        tvkFlipHorizontal(rows.bitmap, nullptr, nullptr);
    std::swap(context->Info->Width, context->Info->Height);
    std::swap(context->Info->Xdpi, context->Info->Ydpi);
}

}  // namespace

int tvkStoredRowBytes(const _ld_info& info)
{
    if (info.ComponentsPerPixel > 0)
        return int(tvkStoredBytes(info, info.Width));
    return info.Flags & FlagSeparatePlanes ? info.BytesPerPlane : info.NumberOfPlanes * info.BytesPerPlane;
}

void LoadInfoInit(_ld_info* info)
{
    *info = {};
    info->RowsPerBlock = 1;
    info->NumberOfPlanes = 1;
    info->BitsPerPlane = 1;
    info->FileBitsPerPlane = 8;
    info->FileNumberOfPlanes = 1;
    info->TransparentIndex = -1;
}

short InitializeReadBlock(_ld_fileio* context, _ld_info* info)
{
    const int depth = info->NumberOfPlanes * info->BitsPerPlane;
    if (info->Width < 1 || info->Width > largestSide || info->Height < 1 || info->Height > largestSide)
        return tvkNotRecognised;
    if (info->NumberOfPlanes < 1 || info->BitsPerPlane < 1 || depth > 32)
        return tvkNotRecognised;
    const int planesInRow = info->Flags & FlagSeparatePlanes ? 1 : info->NumberOfPlanes;
    if (info->BytesPerPlane == 0)
        info->BytesPerPlane = int(tvkStoredBytes(*info, info->Width) / planesInRow);
    std::unique_ptr<RowReceiver> rows(new RowReceiver);
    rows->info = *info;
    if (!tvkFindRowLayout(*info, &rows->layout))
        return tvkNotRecognised;
    const int64_t needed = tvkStoredBytes(*info, info->Width);
    const int64_t described = int64_t(info->BytesPerPlane) * planesInRow;
    if (!(info->Flags & FlagTiled) && info->ComponentsPerPixel == 0 && described < needed)
        return tvkNotRecognised;  // the rows would be read past their end
    fillInformation(context, *info);
    context->Started = true;
    if (!context->Bitmap)
        return tvkInfoOnly;

    rows->bitmap = context->Bitmap;
    rows->inParts = rows->layout.Merges || info->Flags & FlagTiled;
    const bool turned = info->Origin & OriginColumns;
    rows->bottomUp = !turned && info->Origin & OriginBottom;
    rows->mirrored = !turned && info->Origin & OriginRight;
    rows->reduceBy = findReduction(context, *rows);
    if (!allocateRows(context, rows.get()))
        return tvkNoMemory;
    if (rows->bitmap->Type & (tvkTypeBit | tvkTypeGrey))
        rows->bitmap->TransparentIndex = info->TransparentIndex;
    info->Buffer = rows->info.Buffer;
    context->Rows = rows.release();
    return tvkOk;
}

short ReadTiledBlock(_ld_fileio* context, int plane, int row, int count, int firstColumn, int pixels)
{
    if (context->Stopped)
        return tvkStopped;
    RowReceiver* const rows = context->Rows;
    const _ld_info& info = rows->info;
    const int planes = std::max<int>(info.NumberOfPlanes, info.ComponentsPerPixel);
    if (plane < 0 || plane >= planes || !rows->layout.Merges)
        plane = 0;
    const bool wholeRow = firstColumn == 0 && pixels == info.Width;
    const int64_t stride = wholeRow ? tvkStoredRowBytes(info) : tvkStoredBytes(info, pixels);
    const int shown = std::min(pixels, info.Width - firstColumn);
    if (row < 0 || row >= info.Height)
        row = rows->nextRow;
    for (int i = 0; i < count; ++i) {
        if (firstColumn < 0 || shown <= 0 || (i + 1) * stride > rows->bufferSize)
            return tvkOk;
        placeRow(rows, plane, row, info.Buffer + i * stride, firstColumn, shown);
        row = row + 1 < info.Height ? row + 1 : 0;
        rows->nextRow = row;
        const bool complete =
            firstColumn + pixels >= info.Width && (!rows->layout.Merges || plane == planes - 1);
        if (complete)
            if (const short stop = countRow(context))
                return stop;
    }
    return tvkOk;
}

unsigned char* tvkRowPlace(_ld_fileio* context, size_t* step)
{
    RowReceiver* const rows = context->Rows;
    rows->inPlace = tvkIsCopy(rows->layout) && rows->reduceBy == 1 && !rows->inParts && !rows->bottomUp &&
                    !rows->mirrored;
    *step = size_t(rows->inPlace ? rows->bitmap->BytesPerLine : tvkStoredRowBytes(rows->info));
    return rows->inPlace ? tvkRow(rows->bitmap, rows->nextRow) : rows->info.Buffer;
}

short ReadBlock(_ld_fileio* context, int plane, int row, int count)
{
    const short result = ReadTiledBlock(context, plane, row, count, 0, context->Rows->info.Width);
    context->Rows->inPlace = false;
    return result;
}

short ReadUncompressedData(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info)
{
    const size_t rowBytes = size_t(tvkStoredRowBytes(*info));
    const int planes = std::max<int>(info->NumberOfPlanes, info->ComponentsPerPixel);
    const int passes = info->Flags & FlagSeparatePlanes ? planes : 1;
    // Some files end without the padding of the last row.
    const size_t used =
        passes == planes ? std::min(rowBytes, size_t(tvkStoredBytes(*info, info->Width))) : rowBytes;
    for (int plane = 0; plane < passes; ++plane)
        for (int y = 0; y < info->Height; ++y) {
            if (fread(info->Buffer, 1, rowBytes, stream->File) < used)
                return tvkReadError;
            if (const short stop = ReadBlock(context, plane, -1, 1))
                return stop;
        }
    return tvkOk;
}

void ExitReadBlock(_ld_fileio* context, int paletteKind, int paletteBits, const void* palette)
{
    const std::unique_ptr<RowReceiver> rows(context->Rows);
    if (!rows)
        return;
    context->Rows = nullptr;
    closeSums(rows.get());
    clearMissingRows(*rows);
    if (rows->bitmap->Type & (tvkTypeBit | tvkTypeGrey))
        finishIndexes(*rows, paletteKind, paletteBits, static_cast<const unsigned char*>(palette));
    else
        finishColours(context, *rows);
    rows->bitmap->Xdpi = context->Info->Xdpi;
    rows->bitmap->Ydpi = context->Info->Ydpi;
    turnUpright(context, *rows);
    TVK_PERMIT(rows->info.Buffer, rows->bufferSize + spareBytes);
    tvkPixelsFree(rows->info.Buffer);
}

int tvkCheck(_ld_fileio* context)
{
    const TVK_LOAD_PARAMS& params = context->Params;
    if (params.Progress && params.Progress(0, 1, params.ProgressData))
        context->Stopped = true;
    return context->Stopped;
}
