/*
 * Draws pieces one after another into a bitmap that takes its type from the first of them and
 * starts out white. A piece of that type which is neither scaled, clipped nor mixed is copied in
 * rows. Otherwise the piece and the canvas become RGBA and are combined pixel by pixel. The canvas
 * stays RGBA until finish, which must therefore come after the last draw.
 */
#include "libtvk/formats/pict/canvas.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "libtvk/api/pixeltype.h"

namespace {

const int largestSide = 15999;

// Gives 0, meaning no canvas, for lengths that are too small, too large or not a number. The range
// is tested before rounding, so the result fits an int.
int sideOf(double length)
{
    return length >= 0.5 && length <= largestSide ? int(std::lround(length)) : 0;
}

// The value of white bytes in such a picture, or -1 when its palette lacks white.
int whiteOf(const TVK_BITMAP& picture)
{
    if (picture.Type != tvkTypePalette)
        return 255;
    const unsigned char* const map = picture.ColorMap;
    // The map holds all reds, then all greens, then all blues, 256 of each. If the least of the
    // three is 255, the colour is white.
    for (int i = 0; i < picture.ColorUsed; ++i)
        if (std::min({map[i], map[256 + i], map[512 + i]}) == 255)
            return i;
    return -1;
}

// Bytes of palette pictures are only indices, so they may be copied only between equal palettes.
bool haveSamePixels(const TVK_BITMAP& one, const TVK_BITMAP& other)
{
    return one.Type == other.Type &&
           (one.Type != tvkTypePalette || !memcmp(one.ColorMap, other.ColorMap, tvkColorMapSize));
}

uint8_t mixed(int mode, uint8_t over, uint8_t under)
{
    // These two come first because their low bits look like other modes: 37 would pass for an
    // inverted PictOr.
    if (mode == PictLighter)
        return std::max(over, under);
    if (mode == PictDarker)
        return std::min(over, under);
    const uint8_t given = mode & PictInverted ? uint8_t(~over) : over;
    switch (mode & 3) {
        // Black is 0 and white 255. Under PictOr black covers, under PictXor it inverts what is
        // there, and under PictBic it erases to white; white changes nothing in all three.
        case PictOr:
            return under & given;
        case PictXor:
            return uint8_t(under ^ ~given);
        case PictBic:
            return uint8_t(under | ~given);
        default:
            return given;
    }
}

void mixPixel(int mode, const uint8_t* over, uint8_t* under)
{
    const int pixelBytes = 4;
    if (mode == PictCopy) {
        memcpy(under, over, pixelBytes);
    } else if (mode == PictTransparent) {
        // Pure white leaves the canvas as it is.
        if (std::min({over[0], over[1], over[2]}) < 255)
            memcpy(under, over, pixelBytes);
    } else {
        // Alpha is left out, so the canvas keeps its own.
        for (int c = 0; c < 3; ++c)
            under[c] = mixed(mode, over[c], under[c]);
    }
}

}  // namespace

bool tvkIsPictModeKnown(int mode)
{
    mode &= ~PictDither;
    return mode < 8 || mode == PictTransparent || mode == PictLighter || mode == PictDarker;
}

// In pixels of the canvas and of the piece. It may reach beyond both.
struct PictCanvas::Place {
    int left, top, width, height;
    int fromLeft, fromTop, fromWidth, fromHeight;

    bool isScaled() const { return width != fromWidth || height != fromHeight; }
};

PictCanvas::PictCanvas(const PictBox& frame, double scaleX, double scaleY)
    : m_frame(frame),
      m_scaleX(scaleX),
      m_scaleY(scaleY),
      m_width(sideOf(frame.width() * scaleX)),
      m_height(sideOf(frame.height() * scaleY))
{
}

short PictCanvas::begin(TVK_BITMAP* piece)
{
    // The canvas has to start white, which a palette without white can't express.
    if (whiteOf(*piece) < 0)
        if (const short failure = tvkConvert(piece, nullptr, tvkToRgb, tvkDitherNone))
            return failure;
    if (!tvkAllockLike(&m_picture, piece, m_width, m_height))
        return tvkNoMemory;
    memset(m_picture.Data, whiteOf(*piece), size_t(m_picture.BytesPerLine) * m_height);
    return tvkOk;
}

void PictCanvas::copy(const TVK_BITMAP& piece, const Place& place)
{
    // The place is cut to the canvas and to the pixels that exist. With a left of 10 and a
    // fromLeft of -3, column 0 of the piece falls on column 13 of the canvas.
    const int left = std::max({0, place.left, place.left - place.fromLeft});
    const int right =
        std::min({m_width, place.left + place.width, place.left - place.fromLeft + piece.Width});
    const int top = std::max({0, place.top, place.top - place.fromTop});
    const int bottom =
        std::min({m_height, place.top + place.height, place.top - place.fromTop + piece.Height});
    for (int y = top; y < bottom && left < right; ++y)
        tvkCopyPixels(&piece, left - place.left + place.fromLeft, y - place.top + place.fromTop, &m_picture,
                      left, y, right - left);
}

// Both bitmaps must be RGBA here, and the place must not be empty, as its size is a divisor.
void PictCanvas::mix(const TVK_BITMAP& piece, const Place& place, int mode, const PictRegion& region)
{
    const PictOutline outline(region);
    const int pixelBytes = 4;
    const double stepX = double(place.fromWidth) / place.width,
                 stepY = double(place.fromHeight) / place.height;
    const int right = std::min(m_width, place.left + place.width),
              bottom = std::min(m_height, place.top + place.height);
    for (int y = std::max(place.top, 0); y < bottom; ++y) {
        // Takes the piece's pixel under the middle of the canvas pixel: at half size, rows 0 and 1
        // come from rows 1 and 3.
        const int fromY = place.fromTop + int((y - place.top + 0.5) * stepY);
        if (fromY < 0 || fromY >= piece.Height)
            continue;
        // The region is in units of the frame, so the middle of the pixel is converted back.
        const double frameY = m_frame.top + (y + 0.5) / m_scaleY;
        for (int x = std::max(place.left, 0); x < right; ++x) {
            const int fromX = place.fromLeft + int((x - place.left + 0.5) * stepX);
            if (fromX >= 0 && fromX < piece.Width &&
                outline.contains(m_frame.left + (x + 0.5) / m_scaleX, frameY))
                mixPixel(mode, tvkRow(&piece, fromY) + fromX * pixelBytes,
                         tvkRow(&m_picture, y) + x * pixelBytes);
        }
    }
}

short PictCanvas::draw(TVK_BITMAP* piece, const PictBox& from, const PictBox& to, int mode,
                       const PictRegion& region)
{
    // Edges are rounded, not sizes, so that bands that touch in the frame also touch here: at a
    // scale of 1.5, bands from 0 to 5 and 5 to 10 get rows 0 to 8 and 8 to 15.
    const auto column = [&](double x) { return int(std::lround((x - m_frame.left) * m_scaleX)); };
    const auto row = [&](double y) { return int(std::lround((y - m_frame.top) * m_scaleY)); };
    const Place place = {column(to.left),
                         row(to.top),
                         column(to.right) - column(to.left),
                         row(to.bottom) - row(to.top),
                         int(from.left),
                         int(from.top),
                         int(from.width()),
                         int(from.height())};
    if (std::min({place.width, place.height, place.fromWidth, place.fromHeight}) < 1)
        return tvkOk;
    if (!m_picture.Data)
        if (const short failure = begin(piece))
            return failure;
    // Must be noted before the conversion below, after which the piece is RGBA in any case.
    m_hasAlpha |= bool(piece->Type & tvkAlphaTypes);
    m_isResampled |= place.isScaled();
    mode &= ~PictDither;
    if (mode == PictCopy && !place.isScaled() && region.covers(to) && haveSamePixels(*piece, m_picture)) {
        copy(*piece, place);
        return tvkOk;
    }
    for (TVK_BITMAP* const bitmap : {piece, static_cast<TVK_BITMAP*>(&m_picture)})
        if (bitmap->Type != tvkTypeRgba)
            if (const short failure = tvkConvert(bitmap, nullptr, tvkToRgba, tvkDitherNone))
                return failure;
    mix(*piece, place, tvkIsPictModeKnown(mode) ? mode : PictCopy, region);
    return tvkOk;
}

short PictCanvas::finish()
{
    // Alpha that came only from the conversion in draw is dropped again.
    return m_picture.Type == tvkTypeRgba && !m_hasAlpha
               ? tvkConvert(&m_picture, nullptr, tvkToRgb, tvkDitherNone)
               : short(tvkOk);
}
