// Drawings: lines along the edges of the picture, over paper or posterised colours.
#include <cmath>
#include <optional>

#include "libtvk/api/blend.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/look.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/lut.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const Rgb black = {0, 0, 0}, white = {255, 255, 255};

// Calls change(level, others' levels...) for each channel.
template <class Change, class... Colours>
Rgb eachChannel(const Change& change, const Colours&... colours)
{
    return {change(colours.red...), change(colours.green...), change(colours.blue...)};
}

// As seen through a filter of that colour, which may be null.
Rgb filtered(const Rgb& colour, const unsigned char filter[3])
{
    if (!filter)
        return colour;
    // A filter level of 255 changes nothing and 0 blanks the channel. A level of 200 through 128
    // gives 100.
    return eachChannel([](int level, int by) { return level * by / 255; }, colour,
                       Rgb{filter[0], filter[1], filter[2]});
}

// In thousandths of a level.
int lumaOf(const Rgb& colour)
{
    // The weights add up to 1000, so a grey of 200 gives 200000 and white 255000.
    return 299 * colour.red + 587 * colour.green + 114 * colour.blue;
}

// Rounds the luma up to the next step and keeps the chroma. The result may be outside the range 0 to 255.
Rgb posterised(const Rgb& colour, int step)
{
    const int luma = lumaOf(colour);
    // The chroma is the distance of blue and red from the luma, scaled as in YUV; the last line
    // turns it back into colour around the new luma.
    const int u = int((colour.blue - luma / 1000) * 0.565), v = int((colour.red - luma / 1000) * 0.713);
    // With a step of 64, a grey of 100 lies at 1.57 steps, goes up to 2 and becomes 127500, thus
    // level 127. Black stays black, because 0 needs no rounding up.
    const int stepped = int(std::ceil(luma / 1000.0 / 255 * 256 / step) * 1000 * 255 / 256 * step);
    return {(stepped + 1403 * v) / 1000, (stepped - 344 * u - 714 * v) / 1000, (stepped + 1770 * u) / 1000};
}

// Greys that keep their alpha.
short toLuminance(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // Pixels::Colours is used here instead of Pixels::Rgb for the sake of the alpha.
    return tvkRecolour(from, to, nullptr, Pixels::Colours, [](Rgb old) {
        const int level = old.luminance();
        return Rgb{level, level, level};
    });
}

// Sobel's measure of the edges, from 0 to 2040.
class Edges {
public:
    explicit Edges(const TVK_BITMAP& picture) : m_stride(picture.Width + 2)
    {
        GreyRows rows(picture);
        m_greys.reserve(size_t(m_stride) * size_t(picture.Height + 2));
        // Goes one row beyond the picture at either end and repeats the outermost rows and pixels
        // there. That way at() needs no special case at the border, and the border itself does not
        // count as an edge. The picture needs at least one row and one column.
        for (int y = -1; y <= picture.Height; ++y) {
            const uint8_t* const row = rows.row(tvkSeenRow(picture, std::clamp(y, 0, picture.Height - 1)));
            m_greys.push_back(row[0]);
            m_greys.insert(m_greys.end(), row, row + picture.Width);
            m_greys.push_back(row[picture.Width - 1]);
        }
    }

    int at(int x, int y) const
    {
        // The rim shifts everything by one, so these point to the left neighbours of the pixel,
        // and index 1 is its own column. A sharp vertical border from black to white gives 1020
        // across and 0 down.
        const uint8_t *const above = m_greys.data() + y * m_stride + x, *const level = above + m_stride,
                             *const below = level + m_stride;
        const int across = above[2] + 2 * level[2] + below[2] - above[0] - 2 * level[0] - below[0];
        const int down = below[0] + 2 * below[1] + below[2] - above[0] - 2 * above[1] - above[2];
        return std::abs(across) + std::abs(down);
    }

private:
    const ptrdiff_t m_stride;
    std::vector<uint8_t> m_greys;  // with a rim of one pixel
};

// What a pencil gets to know about a pixel; the edge is the raw measure from Edges.
struct Spot {
    Rgb colour;
    int edge, x, y;
};

// Each colour that pencil(spot) returns is clamped to bytes and mapped through `tones`.
template <class Pencil>
short draw(TVK_BITMAP* from, TVK_BITMAP* to, const Lut& tones, const Pencil& pencil)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    // Pencils may return levels below 0 or above 255, and this limit keeps them within the table.
    const auto toned = [&](int level) -> int { return tones[size_t(tvkLimitToByte(level))]; };
    return tvkChange(from, to, nullptr, Pixels::Rgb, [&](TVK_BITMAP& picture, const Area& area) {
        // Takes its own copy of the greys before the first row changes. The rows are overwritten
        // in place, and edges read from them later would mix old and new pixels.
        const Edges edges(picture);
        tvkEachRow(picture, area, [&](uint32_t* row, int y) {
            for (int x = 0; x < area.width; ++x)
                row[x] =
                    tvkWithRgb(row[x], eachChannel(toned, pencil({tvkRgbOf(row[x]), edges.at(x, y), x, y})));
        });
    });
}

Lut tonesOf(double contrast, double brightness)
{
    // Contrast spreads the levels around the middle, then brightness scales them. With 0.5 and
    // 0.1, level 100 goes to 86.25 and then to 94.875. With 0 and 0 nothing changes.
    return tvkLutOf([&](int level) { return (level + (level - 127.5) * contrast) * (1 + brightness); });
}

// The measure arrives multiplied by a gain, in 64 bits so that the product does not overflow
// before it is limited.
int lineStrength(int64_t amplified, bool noCurve)
{
    const int level = int(std::clamp<int64_t>(amplified, 0, 255));
    const double share = level / 255.0;
    // The curve lifts weak lines and holds back strong ones: 50 becomes 65, the peak is 143 at
    // level 191, and 255 comes out as 127.
    return noCurve ? level : int(((0.5 - share) * share + share) * 255);
}

// A texture mapped onto the picture. Black if there is no texture, and outside it.
class Paper {
public:
    Paper(const TVK_BITMAP* texture, const TVK_BITMAP& picture)
        : m_pictureWidth(picture.Width), m_pictureHeight(picture.Height)
    {
        // The texture is converted to RGB because at() reads three bytes per pixel. This can fail,
        // so callers must check result() before they draw.
        if (texture)
            m_result = Steps(texture)
                           .in(Pixels::Shallow)
                           .then(tvkConvert, tvkToRgb, tvkDitherNone)
                           .handOver(&m_texture);
    }

    short result() const { return m_result; }

    Rgb whole(const Spot& spot) const
    {
        return at(across(spot, m_texture.Width), down(spot, m_texture.Height));
    }

    // The texture's four quarters are hatchings from light to dark; the lightest spots get none. Without
    // `shrinks`, quarters larger than the picture are not scaled down.
    std::optional<Rgb> hatching(const Spot& spot, bool shrinks) const
    {
        // Black gives quarter 3 and a grey of 100 gives quarter 1. From a grey of 179 the number
        // is negative, which means no hatching.
        const int quarter = 3 - (lumaOf(spot.colour) / 200 + 127) / 255;
        // The callers put white in place of an empty result, so without a texture the whole ground
        // is white.
        if (!m_texture.Data || quarter < 0)
            return {};
        const int width = m_texture.Width / 2, height = m_texture.Height / 2;
        // Odd quarters are on the right, and 2 and 3 at the bottom. If a quarter is 400 high and
        // the picture 300, row 40 reads row 53 of the quarter when shrinking and row 40 otherwise.
        // Smaller quarters are stretched in both cases.
        return at(quarter % 2 * width + across(spot, shrinks ? width : std::min(width, m_pictureWidth)),
                  quarter / 2 * height + down(spot, shrinks ? height : std::min(height, m_pictureHeight)));
    }

private:
    int across(const Spot& spot, int64_t width) const { return int((spot.x + 1) * width / m_pictureWidth); }
    // A row 50 of 100 falls on row 150 of a texture 300 high. The 64-bit height keeps the product
    // from overflowing.
    int down(const Spot& spot, int64_t height) const { return int(spot.y * height / m_pictureHeight); }

    Rgb at(int x, int y) const
    {
        if (x >= m_texture.Width || y >= m_texture.Height)
            return black;
        const uint8_t* const pixel = tvkRow(&m_texture, tvkSeenRow(m_texture, y)) + 3 * ptrdiff_t(x);
        return {pixel[0], pixel[1], pixel[2]};
    }

    const int m_pictureWidth, m_pictureHeight;
    OwnedBitmap m_texture;
    short m_result = tvkOk;
};

// From a step of 256 up, all lumas fall on the same step.
int limitedStep(int step)
{
    // The lower limit also keeps posterised() from dividing by 0, and the upper one keeps its
    // stepped luma, at most 65280000 here, within an int.
    return std::clamp(step, 2, 65536);
}

}  // namespace

short tvkCharcoal(TVK_BITMAP* from, TVK_BITMAP* to)
{
    Steps picture(from);
    picture.in(Pixels::Colours);
    // A transparent picture keeps its colour format, and with it the alpha; others become plain
    // grey.
    if (tvkIsTransparent(*from))
        picture.then(toLuminance);
    else
        picture.then(tvkConvert, tvkToGrey, tvkDitherNone);
    // The edges come out bright on dark, so the negative turns them into dark lines on white.
    return picture.then(tvkEdge2).then(tvkNegate, nullptr).handOver(to);
}

short tvkSketch(TVK_BITMAP* from, TVK_BITMAP* to, int grey, int radius, int opacity)
{
    Steps picture(from), negative(from);
    // Dodging with a blurred negative brightens even areas to white, since there the negative is
    // the exact complement of the picture. Where a pixel is darker than its surroundings, a line
    // remains.
    negative.then(toLuminance).then(tvkNegate, nullptr).then(tvkStackBlur, radius);
    // Affects the picture below only; the negative is grey in either case.
    if (grey)
        picture.then(toLuminance);
    return picture.blend(negative, opacity, tvkBlendDodge).handOver(to);
}

short tvkSketch2(TVK_BITMAP* from, TVK_BITMAP* to, int gain, int noCurve, int step, const TVK_BITMAP* texture,
                 double mix, double contrast, double brightness, const unsigned char colour[3],
                 const unsigned char tint[3])
{
    const Paper paper(texture, *from);
    if (paper.result())
        return paper.result();
    // The weight of the drawing. With a mix of 0.25, a drawn level of 200 over a poster level of
    // 100 gives 175. A mix above 1 counts as 1 and leaves just the poster.
    const auto mixed = [rest = 1 - std::min(mix, 1.0)](int drawn, int poster) {
        return int((drawn - poster) * rest + poster);
    };
    return draw(from, to, tonesOf(contrast, brightness), [&](const Spot& spot) {
        const int line = lineStrength(int64_t(spot.edge) * gain, noCurve);
        // The line is subtracted from the ground and may go below 0, which draw() limits in the
        // end.
        Rgb drawn = eachChannel([&](int ground) { return ground - line; },
                                paper.hatching(spot, true).value_or(white));
        // Without a mix the poster would have no weight, so it is not computed.
        if (mix > 0)
            drawn = eachChannel(mixed, drawn, filtered(posterised(spot.colour, limitedStep(step)), colour));
        if (!tint)
            return drawn;
        const int red = drawn.red * tint[0] / 255;  // green and blue are derived from the tinted red
        return Rgb{red, red * tint[1] / 255, red * tint[2] / 255};
    });
}

short tvkSketch3(TVK_BITMAP* from, TVK_BITMAP* to, int style, int gain, int noCurve, int step,
                 double contrast, double brightness, const TVK_BITMAP* texture, int mix,
                 const unsigned char colour[3], const unsigned char tint[3])
{
    const Paper paper(texture, *from);
    if (paper.result())
        return paper.result();
    // Here the mix is a percentage, unlike the fraction in tvkSketch2.
    const int rest = 100 - std::clamp(mix, 0, 100);
    return draw(from, to, tonesOf(contrast, brightness), [&](const Spot& spot) {
        // A gain of 25 leaves the edge as measured; an edge of 40 with a gain of 50 gives 80.
        const int line = lineStrength(int64_t(spot.edge) * gain / 25, noCurve);
        switch (style) {
            case tvkSketchOnBlack:
                return filtered({line, line, line}, colour);
            case tvkSketchOnWhite:
                return filtered({255 - line, 255 - line, 255 - line}, colour);
            case tvkSketchColours:
                // The colour shows only where there is a line; even areas are black.
                return filtered(eachChannel([&](int level) { return level * line / 255; }, spot.colour),
                                colour);
            case tvkSketchPaper: {
                const int luma = lumaOf(spot.colour) / 1000;
                // Dark areas are solid black, light ones bare white, and the texture shows in the
                // tones from 51 to 124. There is no poster in this style, so a higher mix simply
                // darkens: with 30, white under a line of 50 gives 205 * 70 / 100 = 143.
                const Rgb ground = luma < 51 ? black : luma >= 125 ? white : paper.whole(spot);
                return filtered(eachChannel([&](int level) { return (level - line) * rest / 100; }, ground),
                                tint);
            }
            // Any other style, a poster mixed with the hatched drawing.
            default: {
                const Rgb poster = filtered(posterised(spot.colour, limitedStep(step)), colour);
                const auto mixed = [&](int level, int ground) {
                    // The drawing has the weight rest and the poster the remainder. With a mix of
                    // 30, a poster level of 100 and a drawn level of 255 - 55 = 200 give 170.
                    return (100 * level + (ground - line - level) * rest) / 100;
                };
                return filtered(eachChannel(mixed, poster, paper.hatching(spot, false).value_or(white)),
                                tint);
            }
        }
    });
}

short tvkContour(TVK_BITMAP* from, TVK_BITMAP* to, int levels)
{
    if (from->Type == tvkTypeBit)
        return tvkUnsuitable;
    // Four levels give a step of 64. Limiting the levels to 256 keeps the step at 1 or more, so
    // that posterised() does not divide by 0.
    const auto posterise = [step = 256 / std::clamp(levels, 1, 256)](TVK_BITMAP* source, TVK_BITMAP* target) {
        return tvkRecolour(source, target, nullptr, Pixels::Rgb,
                           [=](Rgb old) { return eachChannel(tvkLimitToByte, posterised(old, step)); });
    };
    const auto outline = [](TVK_BITMAP* source, TVK_BITMAP* target) {
        return draw(source, target, tonesOf(0, 0), [](const Spot& spot) {
            // Edges of 638 and more are black. An edge of 100 gives a light of 215, which turns a
            // level of 200 into 168.
            const int light = std::max(255 - 4 * spot.edge / 10, 0);
            return eachChannel([&](int level) { return level * light / 255; }, spot.colour);
        });
    };
    // The outline comes second, so that its lines follow the borders between the posterised
    // colours.
    return Steps(from).then(posterise).then(outline).handOver(to);
}
