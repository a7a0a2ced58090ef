// Distortions by a formula that says where each pixel comes from.
#include <cmath>

#include "libtvk/api/distort.h"
#include "libtvk/ops/distort/displace.h"
#include "libtvk/ops/distort/perlin.h"

namespace {

const double radiansPerDegree = M_PI / 180;

// Bilinear sampling of an area. Coordinates outside it are clamped to the edge.
class BilinearSampler {
public:
    // Only a reference to the picture is kept, so it must outlive the sampler; the area is copied.
    BilinearSampler(const TVK_BITMAP& picture, const Area& area) : m_picture(picture), m_area(area) {}

    // Valid until the next call.
    const unsigned char* at(double x, double y)
    {
        const Place place = tvkNearestPlace(m_area, x, y);
        // Left of or above the area the difference is negative; 0 stops the blend from
        // extrapolating.
        const double across = std::max(x - place.x, 0.0), down = std::max(y - place.y, 0.0);
        // In the last column the right neighbour is the pixel itself. This avoids reading outside
        // the area, and an across above 1 does no harm, since it multiplies a difference of 0. The
        // last row is treated alike.
        const int size = m_picture.BytePerPixel, right = place.x + 1 < m_area.width ? size : 0;
        const unsigned char* const upper = tvkPixelAt(m_picture, m_area, place);
        const unsigned char* const lower = upper + (place.y + 1 < m_area.height ? m_picture.BytesPerLine : 0);
        for (int i = 0; i < size; ++i) {
            // Between 100 and 200, an across of 0.25 gives 125 above; with 225 below and a down of
            // 0.5 the result is 175.
            const double above = upper[i] + (upper[i + right] - upper[i]) * across;
            const double below = lower[i] + (lower[i + right] - lower[i]) * across;
            m_pixel[i] = (unsigned char)(above + (below - above) * down);
        }
        return m_pixel;
    }

private:
    const TVK_BITMAP& m_picture;
    const Area m_area;
    unsigned char m_pixel[4] = {};
};

// Works backwards: each result pixel is turned about the middle to find the place it is read from.
void swirl(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, double angle)
{
    const double middleX = area.width * 0.5, middleY = area.height * 0.5, radius = std::max(middleX, middleY);
    // Integer ratios: the swirl stays round until one side is twice the other.
    const double scaleX = std::max(area.height / area.width, 1),
                 scaleY = std::max(area.width / area.height, 1);
    BilinearSampler sampler(source, area);
    tvkGather(result, area, [&](int x, int y) -> const unsigned char* {
        const double u = (x - middleX) * scaleX, v = (y - middleY) * scaleY, square = u * u + v * v;
        // Pixels on or beyond the circle are copied, so nearness below is above 0.
        if (square >= radius * radius)
            return tvkPixelAt(source, area, {x, y});
        // The turn is the full angle in the middle and fades to 0 at the radius, so the swirl
        // joins its surroundings without a step. Halfway out, nearness is 0.5 and 90 degrees
        // become 22.5.
        const double nearness = 1 - std::sqrt(square) / radius, turn = nearness * nearness * angle;
        const double sine = std::sin(turn), cosine = std::cos(turn);
        // The rotation takes place in scaled units, so the scale is undone before the middle is
        // added back.
        return sampler.at((u * cosine - v * sine) / scaleX + middleX,
                          (u * sine + v * cosine) / scaleY + middleY);
    });
}

// The middle of the picture is wrapped around a ball: longitude gives the column, latitude the row.
void bulge(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, double share)
{
    const double middleX = area.width * 0.5, middleY = area.height * 0.5;
    BilinearSampler sampler(source, area);
    // Computed at x == 0 and kept for the rest of the row, so tvkGather has to visit each row from
    // its left end. With a share of 0 halfChord stays 0 and every pixel is copied.
    double halfChord = 0, row = 0;
    tvkGather(result, area, [&](int x, int y) -> const unsigned char* {
        if (x == 0 && share > 0) {
            // Rows above or below the ball are clamped to -1 or 1, which makes halfChord 0 and
            // leaves them unchanged.
            const double height = std::clamp((y - middleY) / (middleY * share), -1.0, 1.0);
            halfChord = std::sqrt(1 - height * height) * middleX * share;
            // The arcsine over pi runs from -0.5 to 0.5, so the ball's rim maps to itself and only
            // the inside is stretched.
            row = middleY + std::asin(height) / M_PI * area.height * share;
        }
        // This also keeps the quotient below within -1 to 1 and prevents a division by a halfChord
        // of 0.
        if (std::abs(x - middleX) >= halfChord)
            return tvkPixelAt(source, area, {x, y});
        // With a width of 200, a share of 1 and the middle row, x = 150 gives asin(0.5) / pi =
        // 1/6, so column 133.3 is read: the middle is enlarged.
        return sampler.at(middleX + std::asin((x - middleX) / halfChord) / M_PI * area.width * share, row);
    });
}

}  // namespace

short tvkSwirl(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int degrees)
{
    // The pack stands for the source, the result and the area that tvkRedraw passes.
    return tvkRedraw(from, to, rect, Pixels::Colours,
                     [&](auto&... pictures) { swirl(pictures..., degrees * radiansPerDegree); });
}

short tvkLens(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength)
{
    if (strength < 0)
        return tvkUnsuitable;
    // Strength 100 makes the ball touch the sides of the area, 50 makes it half as wide and high.
    return tvkRedraw(from, to, rect, Pixels::Colours,
                     [&](auto&... pictures) { bulge(pictures..., strength / 100.0); });
}

short tvkWaves(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double length, double phase,
               double amount)
{
    // The negated comparison also rejects NaN, and the sum is not finite if either term is not.
    if (!(length > 0) || !std::isfinite(phase + amount))
        return tvkUnsuitable;
    return tvkRedraw(
        from, to, rect, Pixels::Bytes, [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
            // Wave units per pixel. Along the shorter side they are scaled by the aspect ratio.
            const double longer = std::max(area.width, area.height);
            // For 1000 by 500 pixels scaleX is 0.5 and scaleY is 2. As longer is a double, no step
            // is an integer division.
            const double scaleX = 500 * longer / area.width / area.width;
            const double scaleY = 500 * longer / area.height / area.height;
            const double frequency = 2 * M_PI / length, start = phase * radiansPerDegree;
            // Turns the amount from wave units back into pixels: in that example 10 becomes 20
            // across and 5 down.
            const double swingX = amount / scaleX, swingY = amount / scaleY;
            tvkGather(result, area, [&](int x, int y) {
                const double u = (x - area.width * 0.5) * scaleX, v = (y - area.height * 0.5) * scaleY;
                const double wave = std::sin(std::sqrt(u * u + v * v) * frequency + start);
                return tvkPixelAt(source, area, tvkNearestPlace(area, x + wave * swingX, y + wave * swingY));
            });
        });
}

short tvkMarble(TVK_BITMAP* from, TVK_BITMAP* to, double scale, double, double turbulence)
{
    // Written so that NaN fails too; the lower limit keeps x / scale from growing without bound.
    if (from->Type == tvkTypeBit || !(scale >= 0.01))
        return tvkUnsuitable;
    // Offsets on a circle with radius scale, which the noise picks from. With turbulence 1 the
    // table goes round once: entry 0 is (0, scale), entry 64 about (-scale, 0).
    float shiftX[256], shiftY[256];
    for (int i = 0; i < 256; ++i) {
        const double angle = i * 2 * M_PI / 256 * turbulence;
        shiftX[i] = float(-std::sin(angle) * scale);
        shiftY[i] = float(std::cos(angle) * scale);
    }
    return tvkRedraw(from, to, nullptr, Pixels::Bytes,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
                         const NoiseTables tables = noiseInit(Random(source));
                         tvkGather(result, area, [&](int x, int y) {
                             const float noise = noise2(tables, float(x / scale), float(y / scale));
                             // Noise 0 gives entry 127. Noise may slightly exceed 1, and 1.2 would
                             // give 279, so the clamp keeps the index inside the tables.
                             const int i = std::clamp(int((noise + 1) * 127), 0, 255);
                             return tvkPixelAt(source, area,
                                               tvkNearestPlace(area, x + shiftX[i], y + shiftY[i]));
                         });
                     });
}
