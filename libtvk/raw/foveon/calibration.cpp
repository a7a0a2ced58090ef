/*
 * Turns the named matrices of the camera's store into the numbers for developing a Foveon picture:
 * geometry, dark drift, gains, colour matrix and noise curves. readFoveonCalibration runs the
 * steps as a chain that ends at the first failure. The balance has to come first, because the
 * noise curves divide by its neutral and take in its gain. Optional matrices may be missing:
 * Camf::foveon_fixed then changes nothing, and the defaults stand. The picture size needs the
 * geometry alone, so it can be found even when the rest is unusable.
 */
#include "libtvk/raw/foveon/calibration.h"

#include <cmath>

#include "libtvk/raw/foveon/camf.h"

namespace {

typedef FoveonCalibration::Area Area;

// Only the presence of an entry by this name counts, not its text.
bool includes(const Camf& camf, std::string_view name)
{
    return camf.foveon_camf_param("IncludeBlocks", name).has_value();
}

// Both ends are inclusive, so callers with an exclusive end pass it less 1.
bool isRange(int first, int last, int size)
{
    return first >= 0 && first <= last && last < size;
}

bool readGeometry(const Camf& camf, const RAW& raw, FoveonCalibration& result)
{
    Area& picture = result.picture;
    if (!camf.foveon_fixed(result.shieldColumns, "DarkShieldColRange") ||
        !camf.foveon_fixed(picture, "ActiveImageArea"))
        return false;
    camf.foveon_fixed(result.keptCorner, "KeepImageArea");
    for (const int* const strip : result.shieldColumns)
        if (!isRange(strip[0], strip[1], raw.width))
            return false;
    // Bounding the numbers from the file first keeps the subtractions below from overflowing. The
    // left edge is checked by isRange.
    for (const int number :
         {result.keptCorner[0], result.keptCorner[1], picture.top, picture.right, picture.bottom})
        if (number < 0 || number > 0xFFFF)
            return false;
    // Converts the top from a row of the sensor to a stored row: 30 becomes 20 if the first 10
    // rows were not kept.
    picture.top -= result.keptCorner[1];
    picture.bottom -= 2;
    const int fewestRows = 22, fewestColumns = 5;  // the minimum that the filters need
    return raw.height >= fewestRows && raw.width >= fewestColumns &&
           isRange(picture.left, picture.right - 1, raw.width) &&
           isRange(picture.top, picture.bottom - 1, raw.height);
}

// If the file does not store the drift, it is measured in the dark areas above and below the picture.
bool readDrift(const Camf& camf, RAW& raw, FoveonCalibration& result)
{
    if (includes(camf, "DarkDrift") && camf.foveon_fixed(result.drift, "DarkDrift"))
        return true;
    // Declared outside the loop, so without a DarkShieldBottom matrix the top area is measured for
    // both ends. Unlike those of the picture, its right and bottom are inclusive. The gradients
    // stay 0 when the drift is measured.
    Area dark = {};
    for (const int end : {0, 1}) {
        camf.foveon_fixed(dark, end ? "DarkShieldBottom" : "DarkShieldTop");
        if (!isRange(dark.left, dark.right, raw.width) || !isRange(dark.top, dark.bottom, raw.height))
            return false;
        for (int c = 0; c < 3; ++c) {
            double sum = 0;
            for (int row = dark.top; row <= dark.bottom; ++row)
                for (int col = dark.left; col <= dark.right; ++col)
                    sum += int16_t(raw.image_row(row)[col][c]);
            result.drift[end][c].offset =
                float(sum / (dark.bottom - dark.top + 1) / (dark.right - dark.left + 1));
        }
    }
    return true;
}

bool readGains(const Camf& camf, FoveonCalibration& result)
{
    const Camf::Matrix grid = camf.foveon_camf_matrix("SpatialGain");
    if (grid.elements.empty() || grid.size[0] != 3 || grid.size[1] < 2 || grid.size[2] < 2)
        return false;
    result.gainColumns = int(grid.size[1]);
    result.gainRows = int(grid.size[2]);
    result.gains.resize(grid.elements.size() / 3);
    // The three colours are innermost: element 7 is colour 1 of gain 2. A grid of 3 x 10 x 8 has
    // 240 elements and gives 80 gains.
    for (size_t i = 0; i < grid.elements.size(); ++i)
        result.gains[i / 3][i % 3] = RAW::int_to_float(grid.elements[i]);
    return true;
}

// The sensor's response to D65, up to a factor.
void findNeutral(const float (&toXyz)[3][3], float* neutral)
{
    const double white[3] = {0.3127, 0.329, 0.3583};
    // Wrapping the indices gives each cofactor its sign. The sum is a row of the inverse matrix
    // times white, without the division by the determinant, as only the proportions matter.
    const auto at = [&](int row, int col) { return toXyz[row % 3][col % 3]; };
    for (int c = 0; c < 3; ++c) {
        double sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += (at(i + 1, c + 1) * at(i + 2, c + 2) - at(i + 1, c + 2) * at(i + 2, c + 1)) * white[i];
        neutral[c] = float(sum);
    }
}

// The matrix keeps grey grey, and adds a little saturation. Returns its gain, or nothing if the calibration
// is unusable.
std::optional<double> readBalance(const Camf& camf, const RAW& raw, FoveonCalibration& result)
{
    float illuminant[3][3], correction[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, toXyz[3][3] = {};
    if (!camf.foveon_fixed(illuminant, camf.foveon_camf_param("WhiteBalanceIlluminants", raw.model2)))
        return {};
    camf.foveon_fixed(correction, camf.foveon_camf_param("WhiteBalanceCorrections", raw.model2));
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            for (int c = 0; c < 3; ++c)
                toXyz[i][j] += correction[i][c] * illuminant[c][j];

    auto& neutral = result.neutral;
    findNeutral(toXyz, neutral);
    if (const std::string name = raw.model2 + "RGBNeutral"; includes(camf, name))
        camf.foveon_fixed(neutral, name);
    // Scales the largest share to 1: 0.2, 0.5, 0.4 become 0.4, 1, 0.8. The negated comparison also
    // rejects NaN, and the second test rejects shares that vanish in the division.
    const float peak = std::max({0.f, neutral[0], neutral[1], neutral[2]});
    for (float& share : neutral)
        if (!(share > 0 && (share /= peak) > 0))
            return {};

    float toRgb[3][3] = {}, totals[3] = {};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            for (int c = 0; c < 3; ++c)
                toRgb[i][j] += raw.camera_to_rgb[i][c] * toXyz[c][j] * neutral[j];
            totals[i] += toRgb[i][j];
        }
        // The totals are divisors below, so zero, subnormal, infinite and NaN ones are refused.
        if (!std::isnormal(totals[i]))
            return {};
    }
    const double gain = (6.0 * totals[0] + 11.0 * totals[1] + 3.0 * totals[2]) / 20;
    // Dividing by its total and multiplying by the gain makes each row of toRgb sum to the gain.
    // The saturation weights sum to (32 - 1 - 1) / 30 = 1, so the rows of the output matrix keep
    // that sum and equal inputs give equal outputs.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            for (int c = 0; c < 3; ++c)
                result.toOutput[i][j] += float((i == c ? 32 : -1) * (toRgb[c][j] * gain / totals[c]) / 30);
    return gain;
}

void foveon_make_curves(NoiseCurve* curves, const float* steps, const float* neutral, float filter)
{
    // The three curves share the largest scale as their limit. Steps of 2, 3, 4 with a neutral of
    // 0.5, 1, 0.8 give scales of 4, 3, 5 and a limit of 5.
    const double scales[3] = {steps[0] / neutral[0], steps[1] / neutral[1], steps[2] / neutral[2]};
    for (int c = 0; c < 3; ++c)
        curves[c] = NoiseCurve::foveon_make_curve(std::max({0.0, scales[0], scales[1], scales[2]}), scales[c],
                                                  filter);
}

bool readNoise(const Camf& camf, double gain, FoveonCalibration& result)
{
    float colourSteps[3], chromaSteps[3];
    if (!camf.foveon_fixed(colourSteps, includes(camf, "ColorDQ") ? "ColorDQ" : "ColorDQCamRGB") ||
        !camf.foveon_fixed(chromaSteps, "ChromaDQ"))
        return false;
    if (includes(camf, "ColumnFilter"))
        camf.foveon_fixed(result.columnFilter, "ColumnFilter");
    double noise = gain;
    for (int c = 0; c < 3; ++c) {
        chromaSteps[c] /= 3;
        noise += chromaSteps[c] / result.neutral[c];
    }
    foveon_make_curves(result.colourNoise, colourSteps, result.neutral, result.columnFilter);
    foveon_make_curves(result.chromaNoise, chromaSteps, result.neutral, result.columnFilter);
    result.lumaNoise = NoiseCurve::foveon_make_curve(noise, noise, result.columnFilter);
    result.hueNoise = NoiseCurve::foveon_make_curve(2 * noise, 2 * noise, result.columnFilter);
    // Also false for NaN. The curves built before this check are then empty, since their size is
    // clamped to 0.
    return result.columnFilter >= 0;
}

}  // namespace

// The curve starts out close to the difference itself, levels off towards scale and fades to 0 at
// 4 * pi * limit, where the cosine reaches -1. The table ends there, which matches the 0 that
// foveon_apply_curve returns beyond it. With limit and scale 10 and filter 0.8 it has 157 entries,
// and a difference of 10 gives 7.
NoiseCurve NoiseCurve::foveon_make_curve(double limit, double scale, double filter)
{
    if (filter == 0)
        filter = 0.8;
    NoiseCurve curve;
    if (!(scale > 0))
        return curve;
    curve.m_values.resize(size_t(std::clamp(boundedInt(4 * M_PI * limit / filter), 0, 0x10000)));
    for (size_t i = 0; i < curve.m_values.size(); ++i) {
        const double x = double(i) * filter;
        curve.m_values[i] = boundedInt(tanh(x / scale) * (cos(x / limit / 4) + 1) / 2 * scale + 0.5);
    }
    return curve;
}

std::optional<FoveonCalibration> readFoveonCalibration(RAW& raw)
{
    const Camf camf = Camf::foveon_load_camf(raw);
    FoveonCalibration result;
    const std::optional<double> gain = readBalance(camf, raw, result);
    if (!gain || !readNoise(camf, *gain, result) || !readGeometry(camf, raw, result) ||
        !readDrift(camf, raw, result) || !readGains(camf, result) ||
        !camf.foveon_fixed(result.polynomial, "PostPolyMatrix") ||
        !camf.foveon_fixed(result.saturation, "SaturationLevel"))
        return {};
    // Not required: without this matrix the list is empty.
    result.badPixels = camf.foveon_camf_matrix("BadPixels").elements;
    return result;
}

std::optional<RAW::Size> readFoveonPictureSize(RAW& raw)
{
    FoveonCalibration camera;
    if (!readGeometry(Camf::foveon_load_camf(raw), raw, camera))
        return {};
    return camera.picture.size();
}
