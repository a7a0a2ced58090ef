// Crops away rows and columns that contain only background.
#include <algorithm>
#include <cstring>
#include <vector>

#include "libtvk/api/geometry.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// A pixel is content when its value is above the limit. A value equal to the limit is still
// background.
struct Background {
    Colour colour;
    bool isTransparency;
    int limit;  // of alpha, or else of the squared distance to the colour
};

// The marks are exactly 0 or 1. The searches with memchr and the OR and count in pack depend on
// that. Alpha plays no part when the background is a colour.
TVK_FAST
void markContent(const Colour* __restrict pixels, int count, Background background, uint8_t* __restrict marks)
{
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + x, sizeof pixel);
        const int distance = tvkSquaredDistance(pixel, background.colour);
        marks[x] = (background.isTransparency ? int(pixel >> 24) : distance) > background.limit;
    }
}

// Without a given colour, the first pixel of stored row 0 is taken as background.
Background backgroundOf(const TVK_BITMAP& picture, const unsigned char* given, int tolerance)
{
    const Colour colour =
        given ? Colour{given[0], given[1], given[2], given[3]} : *ColourRows(picture).row(0);
    // One-bit pictures ignore the tolerance. A colour with any non-zero channel counts as white,
    // and the limit of 0 demands an exact match.
    if (picture.Type == tvkTypeBit) {
        const uint8_t level = colour.red || colour.green || colour.blue ? 255 : 0;
        return {{level, level, level, 255}, false, 0};
    }
    const int farthest = 442;  // from black to white, rounded up
    const int near = std::clamp(tolerance, 0, farthest);
    // Here the tolerance applies to alpha instead of colour: with 10, pixels with an alpha of up
    // to 10 are background, whatever their colour.
    if (colour.alpha == 0 && tvkIsTransparent(picture))
        return {colour, true, near};
    // With a tolerance of 10 the limit is 300 for greys. A grey 10 levels away has the distance 3
    // * 100 and is background, while one 11 levels away has 363 and is content.
    const int channels = picture.Type == tvkTypeGrey ? 3 : 1;  // a step of grey is a step in each of them
    return {colour, false, channels * near * near};
}

// Tells content from background in parts of stored rows.
class Content {
public:
    Content(const TVK_BITMAP& picture, const Background& background)
        : m_picture(picture),
          m_background(background),
          m_mover(picture.Type, tvkTypeRgba),
          m_bytes(picture),
          m_colours(size_t(picture.Width)),
          m_marks(size_t(picture.Width))
    {
        // Judging the 256 possible byte values once leaves a single table lookup for each pixel of
        // bit, grey and palette pictures.
        Colour meaning[256];
        tvkGetColours(picture, meaning);
        markContent(meaning, 256, background, m_markOfByte);
    }

    // For the columns from `start` up to `end`: 1 for content and 0 for background.
    const uint8_t* marks(int y, int start, int end)
    {
        // The result is relative to `start`: its element 0 belongs to column `start`. Both
        // branches write to the same buffer, so the next call overwrites the marks.
        if (m_picture.Type & tvkRgbTypes) {
            m_mover.move(tvkRow(&m_picture, y) + ptrdiff_t(start) * m_picture.BytePerPixel, &m_colours[0].red,
                         end - start);
            markContent(m_colours.data(), end - start, m_background, m_marks.data());
        } else {
            const uint8_t* const row = m_bytes.row(y);
            std::transform(row + start, row + end, m_marks.begin(),
                           [&](uint8_t byte) { return m_markOfByte[byte]; });
        }
        return m_marks.data();
    }

    // The first column with content, or `end`.
    int first(int y, int end)
    {
        const uint8_t* const row = marks(y, 0, end);
        // If `end` is 0 the search covers nothing and 0 is returned, so a left bound that has
        // reached the edge stays there.
        const auto* const found = static_cast<const uint8_t*>(memchr(row, 1, size_t(end)));
        return found ? int(found - row) : end;
    }

    // One past the last column with content, or `start`.
    int behindLast(int y, int start)
    {
        const uint8_t* const row = marks(y, start, m_picture.Width);
        const auto* const found =
            static_cast<const uint8_t*>(memrchr(row, 1, size_t(m_picture.Width - start)));
        // With `start` at 5 and the last mark at index 2, the content ends in column 7 and the
        // result is 8.
        return found ? start + int(found - row) + 1 : start;
    }

private:
    const TVK_BITMAP& m_picture;
    const Background m_background;
    const PixelMover m_mover;
    ByteRows m_bytes;
    std::vector<Colour> m_colours;
    std::vector<uint8_t> m_marks;
    uint8_t m_markOfByte[256];
};

// Finds the bounding box of the content and crops to it on the chosen sides. Rows are counted in
// display order and columns in stored order, as tvkCrop expects them.
short trim(TVK_BITMAP* from, TVK_BITMAP* to, Content& content, unsigned sides)
{
    const int width = from->Width, height = from->Height;
    const auto isBlank = [&](int y) { return content.first(tvkSeenRow(*from, y), width) == width; };
    // The empty range, with left at the width and right at 0, makes the first scan in each
    // direction cover a whole row.
    int top = 0, bottom = height, left = width, right = 0;
    while (top < height && isBlank(top))
        ++top;
    // A picture of nothing but background is copied whole, since its bounding box would be empty.
    if (top == height)
        return tvkCopy(from, to, nullptr);
    // Row `top` has content, so this loop stops there at the latest and needs no check of its own.
    while (isBlank(bottom - 1))
        --bottom;
    // Each row is scanned only outside the bounds found so far.
    for (int y = top; y < bottom; ++y) {
        left = content.first(tvkSeenRow(*from, y), left);
        right = content.behindLast(tvkSeenRow(*from, y), right);
    }

    // The columns of a mirrored picture are stored from right to left, so the side seen as right
    // is where the stored columns begin.
    const bool isMirrored = from->Origin & OriginRight;
    top = sides & tvkSideTop ? top : 0;
    bottom = sides & tvkSideBottom ? bottom : height;
    left = sides & (isMirrored ? tvkSideRight : tvkSideLeft) ? left : 0;
    right = sides & (isMirrored ? tvkSideLeft : tvkSideRight) ? right : width;
    const int rect[4] = {left, top, right - left, bottom - top};
    return tvkCrop(from, to, rect[2] == width && rect[3] == height ? nullptr : rect);
}

struct Columns {
    int first, count;
};

// Joins neighbouring kept columns, so that they can be copied together. The marks 0 1 1 0 1 give
// the runs {1, 2} and {4, 1}.
std::vector<Columns> markedColumns(const std::vector<uint8_t>& marks)
{
    std::vector<Columns> runs;
    for (auto start = std::find(marks.begin(), marks.end(), 1); start != marks.end();) {
        const auto end = std::find(start, marks.end(), 0);
        runs.push_back({int(start - marks.begin()), int(end - start)});
        start = std::find(end, marks.end(), 1);
    }
    return runs;
}

// Removes blank rows and columns inside the picture as well as at its edges. A column stays if at
// least one row has content in it.
short pack(TVK_BITMAP* from, TVK_BITMAP* to, Content& content)
{
    std::vector<int> rows;
    std::vector<uint8_t> isKept(size_t(from->Width));
    for (int y = 0; y < from->Height; ++y) {
        const uint8_t* const marks = content.marks(y, 0, from->Width);
        if (!memchr(marks, 1, isKept.size()))
            continue;
        rows.push_back(y);
        // The marks must be used before the next row is requested, because Content reuses their
        // buffer.
        std::transform(isKept.begin(), isKept.end(), marks, isKept.begin(), std::bit_or<uint8_t>());
    }
    const int width = int(std::count(isKept.begin(), isKept.end(), 1)), height = int(rows.size());
    // This covers two cases: a picture without content, which would shrink to nothing, and one
    // with nothing to remove.
    if (rows.empty() || (width == from->Width && height == from->Height))
        return tvkCopy(from, to, nullptr);

    const std::vector<Columns> runs = markedColumns(isKept);
    OwnedBitmap result;
    if (!tvkAllockLike(&result, from, width, height))
        return tvkNoMemory;
    for (int y = 0; y < height; ++y) {
        int x = 0;
        for (const Columns& run : runs) {
            // The runs are placed side by side. {1, 2} and {4, 1} go to columns 0 and 2 of the
            // result, and their counts add up to its width.
            tvkCopyPixels(from, run.first, rows[size_t(y)], &result, x, y, run.count);
            x += run.count;
        }
    }
    return result.handOver(from, to);
}

short withContent(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char* colour, int tolerance,
                  const std::function<short(TVK_BITMAP*, TVK_BITMAP*, Content&)>& cut)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        // The background is derived from `source`, the picture that is scanned, and not from
        // `from`. Content keeps a reference to it, so `source` must outlive the cut.
        Content content(*source, backgroundOf(*source, colour, tolerance));
        return cut(source, target, content);
    });
}

}  // namespace

short tvkAutoCropEx(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance,
                    unsigned sides)
{
    return withContent(from, to, colour, tolerance,
                       [&](TVK_BITMAP* source, TVK_BITMAP* target, Content& content) {
                           return trim(source, target, content, sides);
                       });
}

short tvkAutoCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance)
{
    return tvkAutoCropEx(from, to, colour, tolerance, tvkAllSides);
}

// One-bit pictures lose just their outer margins. Blank rows and columns between content stay.
short tvkZealousCrop(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char colour[4], int tolerance)
{
    return from->Type == tvkTypeBit ? tvkAutoCrop(from, to, colour, tolerance)
                                    : withContent(from, to, colour, tolerance, pack);
}
