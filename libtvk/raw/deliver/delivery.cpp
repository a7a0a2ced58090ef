/*
 * Turns developed pixels or finished 8-bit pictures into upright rows and hands them on in blocks.
 * The entry points wrap their pixels in a PixelSource, which copies a run of pixels from a start
 * index and a step. deliver first announces the size with InitializeReadBlock, then has the source
 * fill the row buffer and calls ReadBlock for up to 32 rows at a time. Turning and mirroring come
 * down to the start index and two steps, so the sources know nothing of orientation. A status
 * other than zero from either call ends the delivery and is returned.
 */
#include "libtvk/raw/deliver/delivery.h"

namespace {

// These are bits that combine: 3 mirrors both ways, which is half a turn, and 6 is a quarter turn
// clockwise.
enum Orientation { MirrorsColumn = 1, MirrorsRow = 2, SwapsSides = 4 };

const int blockRows = 32;

RAW::Size upright(RAW::Size size, int orientation)
{
    return orientation & SwapsSides ? RAW::Size{size.height, size.width} : size;
}

// Where the first pixel of the file lies.
int16_t originOf(int orientation)
{
    // With swapped sides a mirrored stored row ends up at the right and a mirrored column at the
    // bottom, so the two bits change roles. Orientation 6 thus gives OriginColumns with
    // OriginRight.
    const bool swaps = orientation & SwapsSides;
    return int16_t((swaps ? OriginColumns : 0) |
                   (orientation & (swaps ? MirrorsRow : MirrorsColumn) ? OriginRight : 0) |
                   (orientation & (swaps ? MirrorsColumn : MirrorsRow) ? OriginBottom : 0));
}

// fullSize comes in stored orientation and is turned here, whereas rowsSize must already be
// upright.
_ld_info describe(const RAW& raw, RAW::Size fullSize, RAW::Size rowsSize, int channels)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = rowsSize.width;
    info.Height = rowsSize.height;
    info.BitsPerPlane = int16_t(8 * channels);
    info.RowsPerBlock = blockRows;
    fullSize = upright(fullSize, raw.orientation);
    info.FileWidth = fullSize.width;
    info.FileHeight = fullSize.height;
    info.FileBitsPerPlane = 16;
    info.FileNumberOfPlanes = raw.colors == 1 ? 1 : 3;
    info.FileBytesPerPlane = info.FileWidth * info.FileNumberOfPlanes;
    tvkSetText(info.Description, (raw.make + " " + raw.model).c_str());
    return info;
}

// True for a picture of half the sides. Rounding may take some pixels off others.
bool isReduced(RAW::Size size, RAW::Size fullSize)
{
    // Half the sides make a quarter of the area, so a limit at half the area leaves room for
    // cropped edges. 3000 x 2000 of 6000 x 4000 is reduced, 5980 x 3980 is not.
    return 2 * int64_t(size.width) * size.height < int64_t(fullSize.width) * fullSize.height;
}

// Writes `count` pixels; the first has the index `first` in the stored picture, and the next ones lie `step`
// apart.
typedef std::function<void(ptrdiff_t first, ptrdiff_t step, int count, unsigned char* to)> PixelSource;

short deliver(const RAW& raw, RAW::Size fullSize, RAW::Size stored, int channels, int orientation,
              const PixelSource& source)
{
    _ld_fileio* const context = raw.load_context;
    _ld_info info = describe(raw, fullSize, upright(stored, orientation), channels);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // Follows the file's own orientation, not the parameter, which says how the stored pixels have
    // to be turned. It is set after InitializeReadBlock, with the rest of the information in
    // place.
    context->Info->Origin = originOf(raw.orientation);  // the rows come upright
    if (isReduced(stored, fullSize) && !(context->PictureFlags & tvkPicturePreview))
        context->PictureFlags |= tvkPictureHoldsMore;

    const bool rowsBack = orientation & MirrorsRow, columnsBack = orientation & MirrorsColumn;
    // Index of the stored pixel that comes first in the upright picture. With orientation 6, a
    // picture of 3 x 2 starts at 3 and has steps of -3 to the right and 1 down, so its rows read
    // 3, 0, then 4, 1, then 5, 2.
    const ptrdiff_t corner =
        ptrdiff_t(rowsBack ? stored.height - 1 : 0) * stored.width + (columnsBack ? stored.width - 1 : 0);
    ptrdiff_t down = rowsBack ? -stored.width : stored.width, right = columnsBack ? -1 : 1;
    if (orientation & SwapsSides)
        std::swap(down, right);
    // Stored columns are read in short pieces, which stay in the cache for all rows of the block.
    const int piece = orientation & SwapsSides ? 64 : info.Width;
    for (int top = 0; top < info.Height; top += blockRows) {
        const int rows = std::min(blockRows, info.Height - top);
        size_t step;
        unsigned char* const place = tvkRowPlace(context, &step);
        for (int left = 0; left < info.Width; left += piece)
            for (int y = 0; y < rows; ++y)
                source(corner + (top + y) * down + left * right, right, std::min(piece, info.Width - left),
                       place + y * step + left * channels);
        if (const short stop = ReadBlock(context, -1, -1, rows))
            return stop;
    }
    return tvkOk;
}

// The number of channels is a template argument so that the compiler knows the length of the inner
// loop.
template <int channels, class Value, class Convert>
void convertPixels(const Value* from, ptrdiff_t index, ptrdiff_t step, int count, unsigned char* to,
                   const Convert convert)
{
    for (int i = 0; i < count; ++i, index += step)
        for (int c = 0; c < channels; ++c)
            *to++ = convert(from[index + c]);
}

// For source pixels of `perPixel` values each.
template <class Value, class Convert>
PixelSource sourceOf(const Value* values, int perPixel, int channels, Convert convert)
{
    // Captures the pointer, not the pixels, which must therefore outlive the source. Indices and
    // steps arrive in pixels and are scaled to values here.
    return [=](ptrdiff_t first, ptrdiff_t step, int count, unsigned char* to) {
        const auto run = channels == 1 ? convertPixels<1, Value, Convert> : convertPixels<3, Value, Convert>;
        run(values, first * perPixel, step * perPixel, count, to, convert);
    };
}

}  // namespace

short deliverFacts(const RAW& raw, std::optional<RAW::Size> size)
{
    const RAW::Size stored = size.value_or(raw.developed_size());
    // The first size is turned by describe, the second has to be turned here.
    _ld_info info = describe(raw, stored, upright(stored, raw.orientation), raw.colors == 1 ? 1 : 3);
    return InitializeReadBlock(raw.load_context, &info);
}

short deliverBytes(const RAW& raw, RAW::Size fullSize, const BytePicture& picture, int orientation)
{
    return deliver(
        raw, fullSize, {picture.width, picture.height}, picture.channels, orientation,
        sourceOf(picture.bytes, picture.channels, picture.channels, [](unsigned char byte) { return byte; }));
}

short deliverDeveloped(const RAW& raw, RAW::Size fullSize)
{
    // The upper bytes of the curve are worked out once, so that each value costs one lookup. The
    // converter keeps a pointer into this vector, which lives until deliver returns.
    std::vector<unsigned char> bytes(std::size(raw.curve));
    std::transform(std::begin(raw.curve), std::end(raw.curve), bytes.begin(),
                   [](uint16_t level) { return level >> 8; });
    const auto toByte = [table = bytes.data()](uint16_t value) { return table[value]; };
    // The image holds four values for each pixel whatever the number of colours, hence the 4 as
    // distance.
    return deliver(raw, fullSize, {raw.width, raw.height}, raw.colors, raw.orientation,
                   sourceOf(raw.image->data(), 4, raw.colors, toByte));
}
