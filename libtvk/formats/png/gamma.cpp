// The colour space of files that give it in numbers: gamma in gAMA, the primary colours in cHRM. A profile or
// the chunk sRGB counts before both, and code points in cICP before all.
#include "libtvk/core/colour/codepoints.h"
#include "libtvk/core/colour/srgbcurve.h"
#include "libtvk/formats/png/parts.h"

namespace {

// Null when there are none, or when they name no colour space.
const png_byte* codePointsOf(const PngDecoder& decoder)
{
    const png_byte unspecified = 2;
    png_unknown_chunkp chunks = nullptr;
    const int count = png_get_unknown_chunks(decoder.png, decoder.info, &chunks);
    for (const png_unknown_chunk* chunk = chunks; chunk < chunks + count; ++chunk)
        if (!memcmp(chunk->name, pngCodePoints, 4) && chunk->size == 4 && chunk->data[0] != unspecified &&
            chunk->data[1] != unspecified)
            return chunk->data;
    return nullptr;
}

// The exponent that turns levels into light. 0 when the file gives none, or a better description.
double exponentOf(const PngDecoder& decoder)
{
    double gamma = 0;
    if (!png_get_valid(decoder.png, decoder.info, PNG_INFO_iCCP | PNG_INFO_sRGB) && !codePointsOf(decoder))
        png_get_gAMA(decoder.png, decoder.info, &gamma);
    return gamma > 0 ? 1 / gamma : 0;
}

}  // namespace

std::string pngProfileOfNumbers(const PngDecoder& decoder)
{
    const double exponent = exponentOf(decoder);
    const bool hasColours = png_get_color_type(decoder.png, decoder.info) & PNG_COLOR_MASK_COLOR;
    if (const png_byte* const codes = codePointsOf(decoder); codes && hasColours)
        return profileOfCodePoints(codes[0], codes[1]);
    Chromaticities all;
    if (exponent == 0 || !hasColours ||
        !png_get_cHRM(decoder.png, decoder.info, &all[0], &all[1], &all[2], &all[3], &all[4], &all[5],
                      &all[6], &all[7]))
        return {};
    return profileOfChromaticities(all, exponent);
}

PngBytes pngSrgbLevels(const PngDecoder& decoder)
{
    const double usual = 2.2, tolerance = 0.05;  // many programs write this for sRGB, more or less rounded
    const double exponent = exponentOf(decoder);
    const int depth = png_get_bit_depth(decoder.png, decoder.info);
    const bool isBlackAndWhite =
        depth == 1 && png_get_color_type(decoder.png, decoder.info) == PNG_COLOR_TYPE_GRAY;
    if (exponent == 0 || std::abs(usual / exponent - 1) < tolerance || isBlackAndWhite ||
        !pngProfileOfNumbers(decoder).empty())
        return {};
    PngBytes levels(depth == 16 ? 65536 : 256);
    const double highest = double(levels.size() - 1);
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = (unsigned char)(srgbLevel(std::pow(double(i) / highest, exponent)) * 255 + 0.5);
    return levels;
}
