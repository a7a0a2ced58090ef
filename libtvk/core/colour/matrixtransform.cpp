/*
 * Converts 8-bit RGB by table lookups and additions. MatrixTransform::create combines the input
 * curves and the change of primaries in one table and inverts the output curve in another; convert
 * adds three vectors per pixel and looks up the sums. After create the tables are only read.
 */
#include "libtvk/core/colour/matrixtransform.h"

#include <lcms2.h>

#include <array>
#include <cmath>

namespace {

typedef std::array<double, 3> Xyz;

struct Shape {
    Xyz primaries[3];
    const cmsToneCurve* curves[3];
};

bool readShape(cmsHPROFILE profile, Shape* shape)
{
    static const cmsTagSignature tags[3][2] = {{cmsSigRedColorantTag, cmsSigRedTRCTag},
                                               {cmsSigGreenColorantTag, cmsSigGreenTRCTag},
                                               {cmsSigBlueColorantTag, cmsSigBlueTRCTag}};
    for (int c = 0; c < 3; ++c) {
        const auto* const primary = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, tags[c][0]));
        // Curves belong to the profile, so a Shape is usable only while its profile is open.
        shape->curves[c] = static_cast<const cmsToneCurve*>(cmsReadTag(profile, tags[c][1]));
        if (!primary || !shape->curves[c])
            return false;
        shape->primaries[c] = {primary->X, primary->Y, primary->Z};
    }
    return true;
}

double determinant(const Xyz& a, const Xyz& b, const Xyz& c)
{
    return a[0] * (b[1] * c[2] - b[2] * c[1]) - a[1] * (b[0] * c[2] - b[2] * c[0]) +
           a[2] * (b[0] * c[1] - b[1] * c[0]);
}

// How much of one of the shape's primaries a colour holds, by Cramer's rule.
double shareOf(const Shape& shape, int primary, const Xyz& colour)
{
    const Xyz &own = shape.primaries[primary], &second = shape.primaries[(primary + 1) % 3],
              &third = shape.primaries[(primary + 2) % 3];
    // If the three primaries lie in one plane, the divisor is 0 and the result is infinite or not
    // a number; create checks for that.
    return determinant(colour, second, third) / determinant(own, second, third);
}

}  // namespace

std::unique_ptr<MatrixTransform> MatrixTransform::create(void* from, void* to)
{
    Shape input, output;
    if (!readShape(from, &input) || !readShape(to, &output))
        return nullptr;
    auto transform = std::make_unique<MatrixTransform>();
    const double mostLight = 1e9;  // sums stay finite
    for (int c = 0; c < 3; ++c)
        for (int level = 0; level < 256; ++level) {
            const double light = cmsEvalToneCurveFloat(input.curves[c], float(level) / 255) * double(white);
            for (int primary = 0; primary < 3; ++primary) {
                const double share = light * shareOf(output, primary, input.primaries[c]);
                // Written as a negation so that NaN, for which every comparison is false, is
                // rejected too.
                if (!(std::fabs(share) < mostLight))
                    return nullptr;
                transform->m_shares[c][level][primary] = float(share);
            }
        }
    // Each level covers the linear values up to halfway to the next level.
    int light = 0;
    for (int level = 0; level < 256; ++level) {
        // The green curve serves for all three channels; buildForRgb compares the outcome with
        // Little CMS. With a linear curve, level 0 ends at 128.5 and takes 0 to 128, and level 1
        // takes 129 to 385.
        const float end = cmsEvalToneCurveFloat(output.curves[1], (float(level) + 0.5f) / 255) * white;
        // The last level takes all that remains, so no entry is left unset even if the curve ends
        // below white.
        for (; light <= white && (level == 255 || float(light) <= end); ++light)
            transform->m_levels[light] = (unsigned char)level;
    }
    return transform;
}

void MatrixTransform::convert(unsigned char* row, int pixels, const RgbLayout& layout) const
{
    typedef int32_t Whole __attribute__((vector_size(16)));
    const auto [step, red, green, blue] = layout;
    const Light none = {}, most = none + float(white);
    for (int x = 0; x < pixels; ++x, row += step) {
        // The added half makes the later conversion, which cuts off fractions, round to the
        // nearest entry.
        Light light = m_shares[0][row[red]] + m_shares[1][row[green]] + m_shares[2][row[blue]] + 0.5f;
        // Colours outside the output gamut give sums below 0 or above white. Both limits must be
        // applied before the sums serve as indices into m_levels.
        light = light > none ? light : none;
        light = light < most ? light : most;
        const Whole index = __builtin_convertvector(light, Whole);
        row[red] = m_levels[index[0]];
        row[green] = m_levels[index[1]];
        row[blue] = m_levels[index[2]];
    }
}
