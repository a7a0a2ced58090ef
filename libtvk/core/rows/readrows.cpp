// The read pipeline: moves a picture's rows from a reader into the bitmap.
#include <algorithm>
#include <memory>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/metadata/infotexts.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/finishrows.h"
#include "libtvk/core/rows/rowlayout.h"
#include "libtvk/core/rows/wholepicture.h"

#if defined(__SANITIZE_ADDRESS__)
#    include <sanitizer/asan_interface.h>
// Under AddressSanitizer, access to the forbidden memory is reported, which shows codecs that run
// past their row. In other builds both macros do nothing.
#    define TVK_FORBID(memory, size) ASAN_POISON_MEMORY_REGION(memory, size)
#    define TVK_PERMIT(memory, size) ASAN_UNPOISON_MEMORY_REGION(memory, size)
#else
#    define TVK_FORBID(memory, size) (void)0
#    define TVK_PERMIT(memory, size) (void)0
#endif

// The state of one load between InitializeReadBlock and ExitReadBlock. The context holds it in
// Rows, and ExitReadBlock deletes it.
struct RowReceiver {
    _ld_info info;
    RowLayout layout;
    TVK_BITMAP* bitmap = nullptr;
    int planes = 1;  // or samples, of which the layout takes one at a time
    // In the order of the file. It is used when a reader names no row, and goes back to 0 after
    // the last one, ready for the next plane.
    int nextRow = 0;
    PixelBlock buffer;
    // Without the spare bytes behind it.
    int64_t bufferSize = 0;
    bool inParts = false;  // a row arrives in several calls, as planes or tiles
    // Both stay false when columns are stored as rows, since tvkTurnColumns applies the mirror
    // flags then.
    bool bottomUp = false, mirrored = false;
    bool inPlace = false;    // the reader has put the rows of the next call into the bitmap itself
    std::vector<bool> seen;  // bitmap rows that have been delivered
    std::vector<unsigned char> scratch;  // one converted row that cannot go straight into the bitmap

    // Downscaling while reading: blocks of reduceBy x reduceBy pixels are averaged, one row of sums at a
    // time.
    int reduceBy = 1;
    // The bitmap row that is being summed, or -1, and the number of file rows it has received.
    int openRow = -1, rowsInSum = 0;
    // Four for each bitmap pixel: three colours and alpha.
    std::vector<uint32_t> sums;

    ~RowReceiver();
};

namespace {

const int spareBytes = 1024;  // for codecs that write a little past a row
const int largestSide = 399999;
// At 256, a sum reaches at most 256 * 256 * 255 * 255 = 4261478400. The half weight added for
// rounding, 8355840, still fits into 32 bits.
const int largestReduction = 256;  // more would overflow the sums

// One implausible value spoils both: 300 by 0 becomes 72 by 72, so the pixels never get a
// distorted shape from it.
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
    // What the reader says about the file goes first, then its component count. Without either,
    // the stored layout has to tell.
    if (info.FileWidth > 0) {
        facts->BitsPerComponent = int16_t(info.FileBitsPerPlane);
        facts->ComponentsPerPixel = int16_t(info.FileNumberOfPlanes);
    } else if (info.ComponentsPerPixel > 0) {
        facts->BitsPerComponent = int16_t(depth);
        facts->ComponentsPerPixel = info.ComponentsPerPixel;
    } else {
        // One plane of 24 bits is described as 3 components of 8 bits.
        const bool chunkyColour = info.NumberOfPlanes == 1 && depth > 8;
        facts->BitsPerComponent = int16_t(chunkyColour ? 8 : depth);
        facts->ComponentsPerPixel = int16_t(chunkyColour ? (depth + 7) / 8 : info.NumberOfPlanes);
    }
    facts->Xdpi = int16_t(resolution(info.Xdpi, info.Ydpi));
    facts->Ydpi = int16_t(resolution(info.Ydpi, info.Xdpi));
    facts->Origin = info.Origin;
    facts->Compression = info.Compression;
    const bool inks = info.Flags & (FlagCmyk | FlagInvertedCmyk);
    facts->ColorModel = inks && !info.ColorModel ? int16_t(ModelCmyk) : info.ColorModel;
    tvkSetText(facts->CompressionText, tvkCompressionText(info));
    tvkSetText(facts->ColorModelText, tvkColorModelText(facts->ColorModel));
    tvkSetText(facts->Description, info.Description);
    // The stored rows are the picture's columns, so the facts are exchanged to describe the
    // picture after its turn.
    if (info.Origin & OriginColumns) {
        std::swap(facts->Width, facts->Height);
        std::swap(facts->Xdpi, facts->Ydpi);
    }
    // Bottom row first is mostly just the format's order and says nothing about the camera.
    if (info.Origin & (OriginColumns | OriginRight))
        context->PictureFlags |= tvkPictureOrientationDone;
}

// Blocks of N x N pixels become one pixel, N as large as the wanted size allows.
int findReduction(const _ld_fileio* context, const RowReceiver& rows)
{
    const TVK_LOAD_PARAMS& wanted = context->Params;
    if (!(wanted.Flags & tvkLoadReduced) || wanted.WantedWidth <= 0 || wanted.WantedHeight <= 0)
        return 1;
    // Averaging would need to know in advance whether the alpha channel is used.
    if (rows.info.Flags & (FlagNoReduce | FlagAlphaIfUsed) || rows.inParts ||
        rows.info.Origin & OriginColumns)
        return 1;
    if (rows.layout.Type != tvkTypeRgb && rows.layout.Type != tvkTypeRgba)  // indexes cannot be averaged
        return 1;
    // For 4000 x 3000 pixels and a wanted size of 1000 x 500, the quotients are 4 and 6. The
    // smaller one gives 1000 x 750, which falls below the wanted size on neither side.
    return std::clamp(std::min(rows.info.Width / wanted.WantedWidth, rows.info.Height / wanted.WantedHeight),
                      1, largestReduction);
}

bool allocateRows(const _ld_fileio* context, RowReceiver* rows)
{
    const _ld_info& info = rows->info;
    // Remainders are cut off: 1003 columns reduced by 4 give 250, and the last 3 are left out of
    // the means.
    const int width = info.Width / rows->reduceBy, height = info.Height / rows->reduceBy;
    if (!tvkAllockRaw(rows->bitmap, rows->layout.Type, context->Params.RowAlignment, width, height))
        return false;
    const int64_t converted = int64_t(info.Width) * std::max(rows->layout.PixelBytes, 1);
    // isPossible accepts rows described as slightly shorter than their pixels need, so the longest
    // of the three lengths counts.
    const int64_t rowBytes =
        std::max({converted, int64_t(tvkStoredRowBytes(info)), tvkStoredBytes(info, info.Width)});
    rows->bufferSize = rowBytes * std::max(info.RowsPerBlock, 1);
    rows->buffer.reset(tvkPixelsAllock(rows->bufferSize + spareBytes));
    if (!rows->buffer)
        return false;
    memset(rows->buffer.get(), 0, size_t(rows->bufferSize) + spareBytes);
    // Only after the memset, which writes to the spare bytes as well.
    TVK_FORBID(rows->buffer.get() + rows->bufferSize, spareBytes);
    rows->info.Buffer = rows->buffer.get();
    rows->seen.assign(size_t(height), false);
    rows->scratch.resize(size_t(converted) + 8);
    if (rows->reduceBy > 1)
        rows->sums.resize(size_t(width) * 4);
    // A missing tile or plane leaves a gap within a row, which clearMissingRows cannot find
    // because seen knows whole rows only.
    if (rows->inParts)
        memset(rows->bitmap->Data, 0, size_t(rows->bitmap->BytesPerLine) * height);
    return true;
}

// The two rows must not overlap: the first pixels written would destroy the last ones before they
// are read.
void mirrorBits(const unsigned char* from, unsigned char* to, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        tvkCleanAndSetBitAtBuffer(to, pixels - 1 - x, tvkGetBitAtBuffer(from, x));
}

void closeSums(RowReceiver* rows)
{
    if (rows->openRow < 0)
        return;
    // A block that the end of the load cuts short is averaged over the rows it got: 3 rows of a
    // block of 4 count as 12 pixels.
    const int size = rows->layout.PixelBytes, count = rows->reduceBy * rows->rowsInSum;
    unsigned char* target = tvkRow(rows->bitmap, rows->openRow);
    uint32_t* sum = rows->sums.data();
    for (int x = 0; x < rows->bitmap->Width; ++x, target += size, sum += 4) {
        // Colours are weighted by their alpha, so that transparent pixels do not bleed into the mean.
        const uint32_t weight = size == 4 ? sum[3] : uint32_t(count);
        // One opaque pixel of red 255 among three with alpha 0 has the sum 65025 and the weight
        // 255, so the mean stays 255; its alpha becomes (255 + 2) / 4 = 64. A block without any
        // alpha turns black.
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

// The file rows of a block must arrive one after another, from either end, because only one row of
// sums is open and a new target row closes it.
void addToSums(RowReceiver* rows, const unsigned char* row, int y)
{
    const int target = y / rows->reduceBy, size = rows->layout.PixelBytes;
    // With 10 rows reduced by 4, rows 8 and 9 lie beyond the 2 rows of the bitmap.
    if (target >= rows->bitmap->Height)
        return;
    if (target != rows->openRow)
        closeSums(rows);
    rows->openRow = target;
    ++rows->rowsInSum;
    uint32_t* sum = rows->sums.data();
    for (int x = 0; x < rows->bitmap->Width; ++x, sum += 4)
        for (int i = 0; i < rows->reduceBy; ++i, row += size) {
            // Pixels without alpha have weight 1, which makes the sums plain ones; closeSums then
            // divides by the number of pixels.
            const uint32_t alpha = size == 4 ? row[3] : 1;
            for (int c = 0; c < 3; ++c)
                sum[c] += row[c] * alpha;
            sum[3] += size == 4 ? alpha : 0;
        }
    if (rows->rowsInSum == rows->reduceBy)
        closeSums(rows);
}

// Converts one stored row, or a part of it starting at firstColumn, and puts it into the bitmap.
void placeRow(RowReceiver* rows, int plane, int fileRow, const unsigned char* stored, int firstColumn,
              int pixels)
{
    const RowLayout& layout = rows->layout;
    const int width = rows->info.Width;
    const int y = rows->bottomUp ? rows->info.Height - 1 - fileRow : fileRow;
    // Mirrored, a tile of 64 columns at column 0 of 200 goes to column 200 - 0 - 64 = 136.
    const int column = rows->mirrored ? width - firstColumn - pixels : firstColumn;
    unsigned char* const scratch = rows->scratch.data();

    // The bitmap is too narrow for a full row here, so the row is converted in the scratch memory
    // and only its sums are kept.
    if (rows->reduceBy > 1) {
        layout.Convert(layout, rows->info, plane, stored, scratch, pixels);
        if (rows->mirrored)
            tvkMirrorRow(scratch, pixels, layout.PixelBytes);
        return addToSums(rows, scratch, y);
    }
    // Rows that the reader put in place are marked too, or clearMissingRows would wipe them.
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
        // A tile may start in the middle of a byte and share it with its neighbour, so its bits
        // are set one by one.
        for (int x = 0; x < pixels; ++x)
            tvkCleanAndSetBitAtBuffer(target, column + (rows->mirrored ? pixels - 1 - x : x),
                                      tvkGetBitAtBuffer(scratch, x));
        return;
    }
    unsigned char* const part = target + ptrdiff_t(column) * layout.PixelBytes;
    // Without merging, the conversion replaces whole pixels, and mirroring them once afterwards is
    // enough.
    if (!layout.Merges || !rows->mirrored) {
        layout.Convert(layout, rows->info, plane, stored, part, pixels);
        if (rows->mirrored)
            tvkMirrorRow(part, pixels, layout.PixelBytes);
        return;
    }
    // The planes that came before are mirrored already.
    tvkMirrorRow(part, pixels, layout.PixelBytes);
    // The part is back in the order of the file here, so the new plane meets the right pixels
    // before all of them are mirrored again.
    layout.Convert(layout, rows->info, plane, stored, part, pixels);
    tvkMirrorRow(part, pixels, layout.PixelBytes);
}

// A row of a plane counts as a part of a row.
short countRow(_ld_fileio* context)
{
    const RowReceiver& rows = *context->Rows;
    ++context->RowsDelivered;
    const TVK_LOAD_PARAMS& params = context->Params;
    // With 3 merged planes of 100 rows, 150 calls count as 50 rows of 100.
    const int done = context->RowsDelivered / (rows.layout.Merges ? rows.planes : 1), all = rows.info.Height;
    if (params.Progress && params.Progress(std::min(done, all), all, params.ProgressData))
        context->Stopped = true;
    return context->Stopped ? tvkStopped : tvkOk;
}

void clearMissingRows(const RowReceiver& rows)
{
    for (int y = 0; y < rows.bitmap->Height; ++y)
        if (!rows.seen[size_t(y)])
            memset(tvkRow(rows.bitmap, y), 0, size_t(rows.bitmap->BytesPerLine));
}

// A row with separate planes belongs to a single plane, whatever their number.
int planesInRow(const _ld_info& info)
{
    return info.Flags & FlagSeparatePlanes ? 1 : info.NumberOfPlanes;
}

int64_t describedRowBytes(const _ld_info& info)
{
    // A component count takes precedence: the length then follows from the pixels, and
    // BytesPerPlane is not used.
    if (info.ComponentsPerPixel > 0)
        return tvkStoredBytes(info, info.Width);
    // Some readers unpack the pixels themselves and give the length of the file's packed row.
    const int plane = info.Flags & FlagBytePerPixel && info.BitsPerPlane < 8
                          ? std::max(info.BytesPerPlane, info.Width)
                          : info.BytesPerPlane;
    return int64_t(plane) * planesInRow(info);
}

bool isPossible(const _ld_info& info)
{
    if (info.Width < 1 || info.Width > largestSide || info.Height < 1 || info.Height > largestSide)
        return false;
    if (info.NumberOfPlanes < 1 || info.BitsPerPlane < 1 || info.NumberOfPlanes * info.BitsPerPlane > 32)
        return false;
    const int64_t rowBytes = describedRowBytes(info);
    if (info.BytesPerPlane < 0 || rowBytes > tvkMemoryLimit / 2)
        return false;
    // Some formats leave out the last byte of a row when it is not full.
    return info.Flags & FlagTiled || info.BytesPerPlane == 0 ||
           rowBytes + info.NumberOfPlanes >= tvkStoredBytes(info, info.Width);
}

short startRows(_ld_fileio* context, _ld_info* info)
{
    std::unique_ptr<RowReceiver> rows(new RowReceiver);
    // Comes before anything is sized by the claims of the file; the calculations below rely on its
    // limits.
    if (const short refusal = tvkCheckRows(context, *info))
        return refusal;
    // The result needs no test, as tvkCheckRows has just found a layout for the same info.
    tvkFindRowLayout(*info, &rows->layout);
    // A length of 0 stands for rows without padding. The result goes back to the reader through
    // info.
    if (info->BytesPerPlane == 0)
        info->BytesPerPlane = int(tvkStoredBytes(*info, info->Width) / planesInRow(*info));
    fillInformation(context, *info);
    context->Started = true;
    // A context without a bitmap asks for the facts alone and leaves before any pixels are
    // allocated.
    if (!context->Bitmap)
        return tvkInfoOnly;

    // A reader may have tried another picture of the file before.
    ExitReadBlock(context, 0, 0, nullptr);
    // Must follow ExitReadBlock, which still finishes the earlier picture in this bitmap. The
    // Failure it may have set is cleared below.
    tvkFree(context->Bitmap);
    context->RowsDelivered = 0;
    context->Failure = tvkOk;

    rows->info = *info;
    rows->bitmap = context->Bitmap;
    rows->planes = std::max(info->NumberOfPlanes, info->ComponentsPerPixel);
    rows->inParts = rows->layout.Merges || info->Flags & FlagTiled;
    const bool turned = info->Origin & OriginColumns;
    rows->bottomUp = !turned && info->Origin & OriginBottom;
    rows->mirrored = !turned && info->Origin & OriginRight;
    // findReduction reads inParts, and allocateRows needs both inParts and reduceBy, so these
    // steps must keep their order.
    rows->reduceBy = findReduction(context, *rows);
    if (!allocateRows(context, rows.get()))
        return tvkNoMemory;
    // Only these types can still become palette pictures, in which an index has a meaning.
    if (rows->bitmap->Type & (tvkTypeBit | tvkTypeGrey))
        rows->bitmap->TransparentIndex = info->TransparentIndex;
    info->Buffer = rows->info.Buffer;
    // The context takes over the receiver as the last step; until then, each return or exception
    // frees it.
    context->Rows = rows.release();
    return tvkOk;
}

}  // namespace

// Runs before the buffer member is destroyed, so the memory goes back to its allocator without
// forbidden bytes.
RowReceiver::~RowReceiver()
{
    TVK_PERMIT(buffer.get(), buffer ? size_t(bufferSize) + spareBytes : 0);
}

int tvkStoredRowBytes(const _ld_info& info)
{
    return int(describedRowBytes(info));
}

int tvkStoredRowCount(const _ld_info& info)
{
    const int planes = std::max<int>(info.NumberOfPlanes, info.ComponentsPerPixel);
    // Three separate planes of 100 rows make 300 stored rows.
    return info.Height * (info.Flags & FlagSeparatePlanes ? planes : 1);
}

void LoadInfoInit(_ld_info* info)
{
    *info = {};
    info->RowsPerBlock = 1;
    info->NumberOfPlanes = 1;
    info->BitsPerPlane = 1;
    info->FileBitsPerPlane = 8;
    info->FileNumberOfPlanes = 1;
    // 0 is a valid index, so -1 says that there is none.
    info->TransparentIndex = -1;
}

short tvkCheckRows(_ld_fileio* context, const _ld_info& info)
{
    RowLayout layout;
    if (!isPossible(info) || !tvkFindRowLayout(info, &layout))
        return tvkNotRecognised;
    return tvkRefusesBombs(context) ? tvkCheckForBomb(context, info, context->Stream->Size) : short(tvkOk);
}

short InitializeReadBlock(_ld_fileio* context, _ld_info* info)
{
    const short answer = tvkCatch([&] { return startRows(context, info); });
    if (answer > tvkOk && context->Bitmap)
        tvkFree(context->Bitmap);
    return answer;
}

short ReadTiledBlock(_ld_fileio* context, int plane, int row, int count, int firstColumn, int pixels)
{
    if (context->Stopped)
        return tvkStopped;
    RowReceiver* const rows = context->Rows;
    const _ld_info& info = rows->info;
    if (plane < 0 || plane >= rows->planes)
        plane = 0;
    const int64_t used = tvkStoredBytes(info, pixels);
    const bool wholeRow = firstColumn == 0 && pixels == info.Width;
    // Whole rows lie as far apart as the reader described, padding included, while the rows of a
    // tile follow each other without gaps.
    const int64_t stride = wholeRow ? tvkStoredRowBytes(info) : used;
    // A tile may stick out on the right: of 64 pixels at column 192 of 200, only 8 are shown,
    // though its rows keep their full stride.
    const int shown = std::min(pixels, info.Width - firstColumn);
    // Readers pass -1 to go on with the row after the last one delivered.
    if (row < 0 || row >= info.Height)
        row = rows->nextRow;
    for (int i = 0; i < count; ++i) {
        // Rows that would lie beyond the buffer, or wholly beside the picture, are left out
        // without an error.
        if (firstColumn < 0 || shown <= 0 || i * stride + used > rows->bufferSize)
            return tvkOk;
        placeRow(rows, plane, row, info.Buffer + i * stride, firstColumn, shown);
        row = row + 1 < info.Height ? row + 1 : 0;
        rows->nextRow = row;
        // Only the part that reaches the right edge counts, so a row made of several tiles is
        // reported once.
        if (firstColumn + pixels >= info.Width)
            if (const short stop = countRow(context))
                return stop;
    }
    return tvkOk;
}

// Gives the reader the place for its next rows: the bitmap itself if they need no change at all,
// otherwise the buffer. The answer holds for one ReadBlock, which must go on with the next row, so
// ask again before each block.
unsigned char* tvkRowPlace(_ld_fileio* context, size_t* step)
{
    RowReceiver* const rows = context->Rows;
    const int rowBytes = tvkStoredRowBytes(rows->info);
    rows->inPlace = tvkIsCopy(rows->layout) && rowBytes <= rows->bitmap->BytesPerLine &&
                    rows->reduceBy == 1 && !rows->inParts && !rows->bottomUp && !rows->mirrored;
    *step = size_t(rows->inPlace ? rows->bitmap->BytesPerLine : rowBytes);
    return rows->inPlace ? tvkRow(rows->bitmap, rows->nextRow) : rows->info.Buffer;
}

// Offers the end of the bitmap's memory as room for all stored rows, or null if the layout or the
// memory does not allow it. The bitmap keeps its old memory when enlarging fails.
unsigned char* tvkRoomForStoredRows(_ld_fileio* context, int64_t size)
{
    const RowReceiver& rows = *context->Rows;
    TVK_BITMAP* const bitmap = rows.bitmap;
    if (rows.reduceBy > 1 || rows.inParts || rows.bottomUp)
        return nullptr;
    const int64_t pixels = int64_t(bitmap->BytesPerLine) * bitmap->Height;
    if (size > pixels) {
        unsigned char* const larger = tvkPixelsEnlarge(bitmap->Data, size + tvkPixelsSlack);
        if (!larger)
            return nullptr;
        bitmap->Data = larger;
    }
    // With 1000 bytes of pixels, 300 stored bytes start at offset 700; stored rows that needed the
    // enlargement start at 0.
    return bitmap->Data + std::max<int64_t>(pixels - size, 0);
}

short ReadBlock(_ld_fileio* context, int plane, int row, int count)
{
    const short result = ReadTiledBlock(context, plane, row, count, 0, context->Rows->info.Width);
    // Unless tvkRowPlace is asked again, the next rows come from the buffer.
    context->Rows->inPlace = false;
    return result;
}

short ReadUncompressedData(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info)
{
    const size_t rowBytes = size_t(tvkStoredRowBytes(*info));
    const int planes = std::max<int>(info->NumberOfPlanes, info->ComponentsPerPixel);
    // One pass if each row holds all planes, otherwise one for each plane.
    const int passes = tvkStoredRowCount(*info) / info->Height;
    // Some files end without the padding of the last row.
    const size_t used =
        passes == planes ? std::min(rowBytes, size_t(tvkStoredBytes(*info, info->Width))) : rowBytes;
    for (int plane = 0; plane < passes; ++plane)
        for (int y = 0; y < info->Height; ++y) {
            // Items of 1 byte make fread return a byte count. Rows of 3 pixels with 24 bits,
            // padded to 12 bytes, are accepted from 9 bytes on.
            if (fread(info->Buffer, 1, rowBytes, stream->File) < used)
                return tvkReadError;
            if (const short stop = ReadBlock(context, plane, -1, 1))
                return stop;
        }
    return tvkOk;
}

void ExitReadBlock(_ld_fileio* context, int paletteKind, int paletteBits, const void* palette)
{
    // Takes the receiver away from the context, so it is freed on each path and a second call
    // finds nothing to do.
    const std::unique_ptr<RowReceiver> rows(context->Rows);
    if (!rows)
        return;
    context->Rows = nullptr;
    // After a stop the bitmap stays as it is, without palette or colour conversion.
    if (context->Stopped)
        return;
    // Closing marks the last, perhaps incomplete, row as seen; in the other order it would be
    // cleared first.
    closeSums(rows.get());
    clearMissingRows(*rows);
    context->Failure = tvkCatch([&] {
        const short failure = tvkFinishPixels(context, rows->info, paletteKind, paletteBits,
                                              static_cast<const unsigned char*>(palette));
        return failure || !(rows->info.Origin & OriginColumns)
                   ? failure
                   : tvkTurnColumns(rows->bitmap, rows->info.Origin);
    });
    // Set last, because finishing may replace the whole bitmap, as widening one-bit pixels does.
    rows->bitmap->Xdpi = context->Info->Xdpi;
    rows->bitmap->Ydpi = context->Info->Ydpi;
}

// Reports 0 of 1 just to let the callback stop the load. Stopped stays set, and ReadTiledBlock
// then accepts no more rows.
int tvkCheck(_ld_fileio* context)
{
    const TVK_LOAD_PARAMS& params = context->Params;
    if (params.Progress && params.Progress(0, 1, params.ProgressData))
        context->Stopped = true;
    return context->Stopped;
}
