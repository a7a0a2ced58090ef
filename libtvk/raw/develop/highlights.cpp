// Highlights in which some channels are clipped and others are not, which would give them a false colour.
#include <cmath>
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

// ---- Blending ----

typedef std::array<float, 4> Vector;
typedef std::array<Vector, 4> Matrix;

// To brightness and chroma, and back to `colors` times the channels.
const Matrix toChroma3 = {{{1, 1, 1}, {1.7320508f, -1.7320508f, 0}, {-1, -1, 2}}};
const Matrix fromChroma3 = {{{1, 0.8660254f, -0.5f}, {1, -0.8660254f, -0.5f}, {1, 0, 1}}};
const Matrix bothWays4 = {{{1, 1, 1, 1}, {1, -1, 1, -1}, {1, 1, -1, -1}, {1, -1, -1, 1}}};

Vector times(const Matrix& matrix, const Vector& vector)
{
    Vector result = {};
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            result[i] += matrix[i][j] * vector[j];
    return result;
}

float squaredChroma(const Vector& colour)
{
    return colour[1] * colour[1] + colour[2] * colour[2] + colour[3] * colour[3];
}

// Keeps the brightness, and takes as much chroma as the clipped pixel has.
void blend(RawPixel& pixel, int colours, int clip)
{
    Vector full = {}, clipped = {};
    for (int c = 0; c < colours; ++c) {
        full[c] = pixel[c];
        clipped[c] = float(std::min<int>(pixel[c], clip));
    }
    const Matrix& forward = colours == 3 ? toChroma3 : bothWays4;
    Vector colour = times(forward, full);
    if (squaredChroma(colour) == 0)
        return;
    const float ratio = sqrtf(squaredChroma(times(forward, clipped)) / squaredChroma(colour));
    for (int c = 1; c < 4; ++c)
        colour[c] *= ratio;
    const Vector channels = times(colours == 3 ? fromChroma3 : bothWays4, colour);
    for (int c = 0; c < colours; ++c)
        pixel[c] = uint16_t(std::clamp(channels[c] / colours, 0.f, 65535.f));
}

// ---- Rebuilding ----

// The ratio of a channel to the strongest one, per square of pixels; 0 where unknown.
class RatioMap {
public:
    RatioMap(RAW& raw, int channel, int strongest)
        : m_raw(raw),
          m_channel(channel),
          m_strongest(strongest),
          m_half(int(32000 * raw.scale_mul[channel])),
          m_side(4 >> raw.shrink),
          m_rows(raw.height / m_side),
          m_columns(raw.width / m_side),
          m_ratios(size_t(m_rows + 2) * (m_columns + 2))
    {
    }

    // Measures the squares in which the channel is bright in all pixels, but not clipped.
    void measure()
    {
        m_raw.share_rows(0, m_rows, [&](int row) {
            for (int col = 0; col < m_columns; ++col) {
                int sum = 0, strongestSum = 0;
                bool usable = true;
                for (int i = 0; i < m_side * m_side && usable; ++i) {
                    const RawPixel& pixel = pixelOf(row, col, i);
                    usable = pixel[m_channel] >= m_half && pixel[m_channel] < 2 * m_half &&
                             pixel[m_strongest] > 24000;
                    sum += pixel[m_channel];
                    strongestSum += pixel[m_strongest];
                }
                if (usable)
                    at(row, col) = float(sum) / float(strongestSum);
            }
        });
    }

    // Spreads the known ratios by one square; `whiteness` draws them towards 1. False when nothing was added.
    bool grow(float whiteness)
    {
        std::vector<std::pair<float*, float>> added;
        for (int row = 0; row < m_rows; ++row) {
            for (int col = 0; col < m_columns; ++col) {
                if (at(row, col) != 0)
                    continue;
                float sum = 0;
                int weights = 0;
                for (int i = 0; i < 9; ++i) {
                    const float ratio = at(row - 1 + i / 3, col - 1 + i % 3);
                    const int weight = i & 1 ? 2 : 1;  // the corners count half
                    sum += ratio * weight;
                    weights += ratio > 0 ? weight : 0;
                }
                if (weights > 3)
                    added.emplace_back(&at(row, col), (sum + whiteness) / (weights + whiteness));
            }
            m_raw.poll();
        }
        for (const auto& [place, ratio] : added)
            *place = ratio;
        return !added.empty();
    }

    // Changes the channel only where it is clipped, and never lowers it.
    void apply()
    {
        m_raw.share_rows(0, m_rows * m_side, [&](int y) {
            RawPixel* const pixels = m_raw.image_row(y);
            for (int x = 0; x < m_columns * m_side; ++x) {
                uint16_t& value = pixels[x][m_channel];
                if (value < 2 * m_half)
                    continue;
                const float ratio = at(y / m_side, x / m_side);
                value = std::max(value, clip16(int(pixels[x][m_strongest] * (ratio != 0 ? ratio : 1))));
            }
        });
    }

private:
    // The map has a border of zeros.
    float& at(int row, int col) { return m_ratios[size_t(row + 1) * (m_columns + 2) + col + 1]; }
    const RawPixel& pixelOf(int row, int col, int i)
    {
        return m_raw.image_row(row * m_side + i / m_side)[col * m_side + i % m_side];
    }

    RAW& m_raw;
    const int m_channel, m_strongest;
    const int m_half;  // half the level at which the channel counts as clipped
    const int m_side, m_rows, m_columns;
    std::vector<float> m_ratios;
};

}  // namespace

void RAW::blend_highlights()
{
    if (colors < 3)
        return;
    const int clip = int(65535 * *std::min_element(scale_mul, scale_mul + colors));
    share_rows(0, height, [&](int row) {
        const int last = colors - 1;
        for (RawPixel *pixel = image_row(row), *end = pixel + width; pixel < end; ++pixel)
            if (std::max({(*pixel)[0], (*pixel)[1], (*pixel)[2], (*pixel)[last]}) > clip)
                blend(*pixel, colors, clip);
    });
}

void RAW::recover_highlights()
{
    const float whiteness = ldexpf(1, 4 - highlight_mode);
    const int strongest = int(std::max_element(scale_mul, scale_mul + colors) - scale_mul);
    for (int c = 0; c < colors; ++c) {
        if (c == strongest || 32000 * scale_mul[c] < 1)
            continue;
        RatioMap map(*this, c, strongest);
        map.measure();
        for (int sweeps = int(32 / whiteness); sweeps > 0 && map.grow(whiteness);)
            --sweeps;
        map.apply();
    }
}
