#include "libtvk/core/bitmap/colourmodels.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "libtvk/core/colour/colourtransform.h"
#include "libtvk/core/colour/srgbcurve.h"
#include "libtvk/core/fast.h"
#include "libtvk/core/threads.h"

namespace {

// Converts four-byte pixels to three-byte pixels in place; the output never overtakes the input.
template <class ConvertRow>
void shrinkToRgb(TVK_BITMAP* bitmap, const ConvertRow& convertRow)
{
    const size_t used = size_t(bitmap->Width) * 3;
    tvkRowsInParallel(bitmap->Height, bitmap->BytesPerLine, [&](int first, int end) {
        std::vector<unsigned char> rgb(used);
        for (int y = first; y < end; ++y) {
            convertRow(tvkRow(bitmap, y), rgb.data());
            memcpy(tvkRow(bitmap, y), rgb.data(), used);
        }
    });
    const size_t pack = bitmap->Pack, rowBytes = (used + pack - 1) / pack * pack;
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = bitmap->Data + size_t(y) * rowBytes;
        memmove(row, tvkRow(bitmap, y), used);
        memset(row + used, 0, rowBytes - used);
    }
    bitmap->BytesPerLine = int(rowBytes);
    bitmap->Type = tvkTypeRgb;
    bitmap->BytePerPixel = bitmap->ComponentsPerPixel = 3;
}

TVK_FAST
void plainCmykRow(const unsigned char* cmyk, unsigned char* rgb, int pixels, unsigned char inversion)
{
    for (int x = 0; x < pixels; ++x) {
        const unsigned light = cmyk[4 * x + 3] ^ inversion;
        for (int c = 0; c < 3; ++c)
            rgb[3 * x + c] = (unsigned char)((cmyk[4 * x + c] ^ inversion) * light / 255);
    }
}

TVK_FAST
void onWhiteRow(const unsigned char* rgba, unsigned char* rgb, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        for (int c = 0; c < 3; ++c)
            rgb[3 * x + c] = (unsigned char)(255 - (255 - rgba[4 * x + c]) * rgba[4 * x + 3] / 255);
}

// CIE L*a*b* (D50 white) to sRGB. Done here, because the lookup tables of Little CMS miss pure white.
class LabConverter {
public:
    LabConverter()
    {
        for (int i = 0; i <= steps; ++i)
            m_levels[i] = (unsigned char)(srgbLevel(double(i) / steps) * 255 + 0.5);
    }

    // a and b with an offset of 128.
    void convert(unsigned char* pixel) const
    {
        const float y = (float(pixel[0]) * 100 / 255 + 16) / 116;
        const float light[3] = {0.96422f * cube(y + float(pixel[1] - 128) / 500), cube(y),
                                0.82521f * cube(y - float(pixel[2] - 128) / 200)};
        static const float toRgb[3][3] = {{3.1338561f, -1.6168667f, -0.4906146f},
                                          {-0.9787684f, 1.9161415f, 0.0334540f},
                                          {0.0719453f, -0.2289914f, 1.4052427f}};
        for (int c = 0; c < 3; ++c) {
            const float sum = toRgb[c][0] * light[0] + toRgb[c][1] * light[1] + toRgb[c][2] * light[2];
            pixel[c] = m_levels[int(std::clamp(sum, 0.0f, 1.0f) * steps + 0.5f)];
        }
    }

private:
    static const int steps = 8192;
    unsigned char m_levels[steps + 1];

    static float cube(float value)
    {
        return value > 6.0f / 29 ? value * value * value : (value - 4.0f / 29) * 3 * 36 / 841;
    }
};

}  // namespace

void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const _tvk_metadatentry* metadata,
                  const char* otherProfile, int intent)
{
    const int width = bitmap->Width;
    std::string inks(embeddedProfile(metadata));
    if (otherProfile && iccModelOf(inks) != IccModel::Cmyk)
        inks = namedProfile(otherProfile);
    if (iccModelOf(inks) == IccModel::Cmyk)
        if (const auto transform = ColourTransform::between(inks, srgbProfile(), {intent, false, inverted}))
            return shrinkToRgb(bitmap, [&](const unsigned char* cmyk, unsigned char* rgb) {
                transform->convertCmyk(cmyk, rgb, width);
            });
    // RGB is the complement of the inks; inverted CMYK is complemented already.
    const unsigned char inversion = inverted ? 0 : 255;
    shrinkToRgb(bitmap, [&](const unsigned char* cmyk, unsigned char* rgb) {
        plainCmykRow(cmyk, rgb, width, inversion);
    });
}

void tvkLabToRgb(TVK_BITMAP* bitmap, bool isSigned)
{
    const LabConverter converter;
    const int offset = isSigned ? 128 : 0;
    tvkRowsInParallel(bitmap->Height, bitmap->BytesPerLine, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            unsigned char* pixel = tvkRow(bitmap, y);
            for (int x = 0; x < bitmap->Width; ++x, pixel += bitmap->BytePerPixel) {
                pixel[1] ^= offset;
                pixel[2] ^= offset;
                converter.convert(pixel);
            }
        }
    });
}

void tvkDropAlpha(TVK_BITMAP* bitmap)
{
    shrinkToRgb(bitmap,
                [&](const unsigned char* rgba, unsigned char* rgb) { onWhiteRow(rgba, rgb, bitmap->Width); });
}
