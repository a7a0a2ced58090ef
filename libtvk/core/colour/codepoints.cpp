/*
 * Builds small ICC profiles from a set of primaries and one tone curve, and returns them as bytes.
 * Both public functions choose a gamut and a curve and hand them to createProfile, which frees the
 * curve, names the profile and serialises it through closeToBytes. They return an empty string
 * where the colours count as sRGB.
 */
#include "libtvk/core/colour/codepoints.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "libtvk/core/colour/iccdata.h"

namespace {

enum Primaries { Bt2020 = 9, CinemaP3 = 11, DisplayP3 = 12 };
enum Transfer { Gamma22 = 4, Gamma28 = 5, Linear = 8, PerceptualQuantizer = 16, HybridLogGamma = 18 };

struct Gamut {
    const char* name;
    cmsCIExyY white;
    cmsCIExyYTRIPLE primaries;
};

// Each triple is x, y and the luminance Y, which is 1 throughout.
const cmsCIExyY daylight = {0.3127, 0.3290, 1};
const cmsCIExyYTRIPLE p3 = {{0.680, 0.320, 1}, {0.265, 0.690, 1}, {0.150, 0.060, 1}};
const Gamut srgb = {"BT.709", daylight, {{0.640, 0.330, 1}, {0.300, 0.600, 1}, {0.150, 0.060, 1}}};
const Gamut bt2020 = {"BT.2020", daylight, {{0.708, 0.292, 1}, {0.170, 0.797, 1}, {0.131, 0.046, 1}}};
const Gamut cinemaP3 = {"DCI-P3", {0.314, 0.351, 1}, p3}, displayP3 = {"Display P3", daylight, p3};

// Returns a reference to one of the constants above, never a copy: profileOfCodePoints recognises
// the fallback by its address.
const Gamut& gamutOf(int primaries)
{
    return primaries == DisplayP3  ? displayP3
           : primaries == Bt2020   ? bt2020
           : primaries == CinemaP3 ? cinemaP3
                                   : srgb;
}

// These two give light in multiples of the reference white of BT.2408.
double lightOfPq(double signal)
{
    const double m1 = 2610. / 16384, m2 = 2523. / 32, c1 = 107. / 128, c2 = 2413. / 128, c3 = 2392. / 128;
    const double peakNits = 10000, whiteNits = 203, root = std::pow(signal, 1 / m2);
    // The max keeps the base of the power from going negative for the darkest signals. Signal 1
    // gives root 1 and (21/128) / (21/128) = 1, so 10000 / 203, about 49 times white.
    return std::pow(std::max(root - c1, 0.) / (c2 - c3 * root), 1 / m1) * peakNits / whiteNits;
}

double lightOfHlg(double signal)
{
    const double a = 0.17883277, b = 0.28466892, c = 0.55991073, systemGamma = 1.2, white = 0.26496;
    // The lower half of the signal is a square root curve, the upper half a logarithmic one.
    // Signal 0.75 gives a scene light of about 0.265, which is `white`, so the result is 1; signal
    // 1 gives about 4.9.
    const double scene = signal <= 0.5 ? signal * signal / 3 : (std::exp((signal - c) / a) + b) / 12;
    return std::pow(scene / white, systemGamma);
}

// HDR highlights go far above white: above the knee they are compressed into the remaining range.
cmsToneCurve* createHdrCurve(double (*lightOf)(double))
{
    const double knee = 0.5, room = 1 - knee;
    std::array<cmsUInt16Number, 256> table;
    for (size_t level = 0; level < table.size(); ++level) {
        const double light = lightOf(double(level) / 255);
        // Both branches meet at the knee with the same value and slope, so no edge is visible.
        // Light 1 becomes 1 - 0.5 * exp(-1), about 0.82, and even the brightest light stays within
        // 1, which the 16-bit table needs.
        const double shown = light <= knee ? light : 1 - room * std::exp((knee - light) / room);
        table[level] = cmsUInt16Number(std::lround(shown * 65535));
    }
    return cmsBuildTabulatedToneCurve16(nullptr, cmsUInt32Number(table.size()), table.data());
}

// Null for the sRGB curve, and for the video curves, which viewers treat as sRGB.
cmsToneCurve* createOwnCurve(int transfer)
{
    switch (transfer) {
        case Gamma22:
            return cmsBuildGamma(nullptr, 2.2);
        case Gamma28:
            return cmsBuildGamma(nullptr, 2.8);
        case Linear:
            return cmsBuildGamma(nullptr, 1);
        case PerceptualQuantizer:
            return createHdrCurve(lightOfPq);
        case HybridLogGamma:
            return createHdrCurve(lightOfHlg);
        default:
            return nullptr;
    }
}

cmsToneCurve* createSrgbCurve()
{
    const int withLinearToe = 4;
    // In the order of this curve type: exponent, scale and offset of the power part, slope of the
    // linear part, and the signal where the two parts meet.
    const double parameters[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    return cmsBuildParametricToneCurve(nullptr, withLinearToe, parameters);
}

void setName(cmsHPROFILE profile, const char* name)
{
    cmsMLU* const text = cmsMLUalloc(nullptr, 1);
    if (text && cmsMLUsetASCII(text, "en", "US", name))
        cmsWriteTag(profile, cmsSigProfileDescriptionTag, text);
    cmsMLUfree(text);
}

// Takes ownership of the curve.
std::string createProfile(const Gamut& gamut, cmsToneCurve* curve)
{
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&gamut.white, &gamut.primaries, curves);
    // The profile holds its own copies of the curve, so this one is freed whether or not the
    // profile was made.
    cmsFreeToneCurve(curve);
    if (profile)
        setName(profile, gamut.name);
    return closeToBytes(profile);
}

}  // namespace

std::string profileOfCodePoints(int primaries, int transfer)
{
    const Gamut& gamut = gamutOf(primaries);
    cmsToneCurve* curve = createOwnCurve(transfer);
    // Only the sRGB gamut with no curve of its own ends as an empty string. Primaries 12 with
    // transfer 13 give Display P3 with the sRGB curve; primaries 1 with transfer 8 give BT.709
    // with a linear curve.
    if (!curve && &gamut != &srgb)
        curve = createSrgbCurve();
    return curve ? createProfile(gamut, curve) : std::string();
}

std::string profileOfChromaticities(const Chromaticities& colours, double gamma)
{
    const double tolerance = 0.01;  // programs round in different ways
    // `i` is the place of an x, and its y follows: white is at 0, red at 2, green at 4 and blue at
    // 6.
    const auto at = [&](size_t i) { return cmsCIExyY{colours[i], colours[i + 1], 1}; };
    const auto isSame = [&](const cmsCIExyY& a, const cmsCIExyY& b) {
        return std::abs(a.x - b.x) < tolerance && std::abs(a.y - b.y) < tolerance;
    };
    const Gamut gamut = {"Embedded colours", at(0), {at(2), at(4), at(6)}};
    if (isSame(gamut.white, srgb.white) && isSame(gamut.primaries.Red, srgb.primaries.Red) &&
        isSame(gamut.primaries.Green, srgb.primaries.Green) &&
        isSame(gamut.primaries.Blue, srgb.primaries.Blue))
        return {};
    return createProfile(gamut, cmsBuildGamma(nullptr, gamma));
}
