/*
 * Builds the colour matrices of a camera and converts its pixels to CIE L*a*b*. cam_xyz_coeff()
 * inverts the camera's response to get the matrix from camera colours to RGB. LabConverter
 * multiplies such a matrix, taken from RAW::camera_to_rgb, by the one from RGB to XYZ, so that
 * matrix must be complete before a converter is constructed. The conversion itself looks up its
 * cube roots in a table shared by all converters.
 */
#include "libtvk/raw/develop/colourspace.h"

#include <cmath>
#include <vector>

#include "libtvk/core/fast.h"

namespace {

const float* cubeRoots()
{
    // Built on the first call and constant from then on. The initialisation of a local static is
    // thread-safe, which matters because tiles are converted in parallel.
    static const std::vector<float> roots = [] {
        std::vector<float> table(0x10000);
        for (size_t i = 0; i < table.size(); ++i) {
            const float share = float(i / 65535.0);
            // The cube root is too steep near black, so CIE L*a*b* uses a straight line below this
            // threshold.
            table[i] = float(share > 0.008856 ? cbrt(share) : 7.787 * share + 16 / 116.0);
        }
        return table;
    }();
    return roots.data();
}

TVK_FAST void convert(const float (&matrix)[3][3], const float* __restrict roots,
                      const uint16_t* __restrict red, const uint16_t* __restrict green,
                      const uint16_t* __restrict blue, int* __restrict lightness, int* __restrict a,
                      int* __restrict b, int count)
{
    float m[3][3];
    memcpy(m, matrix, sizeof m);
    for (int i = 0; i < count; ++i) {
        const auto root = [&](const float* weights) {
            // Strong colours can leave the range after the matrix, so clipping keeps the index
            // inside the 65536 entries.
            return roots[clip16(
                int(0.5f + weights[0] * red[i] + weights[1] * green[i] + weights[2] * blue[i]))];
        };
        const float x = root(m[0]), y = root(m[1]), z = root(m[2]);
        // For white all three roots are 1, so the lightness is 64 * (116 - 16) = 6400, which means
        // 100, and both colour values are 0.
        lightness[i] = int(64 * (116 * y - 16));
        a[i] = int(64 * 500 * (x - y));
        b[i] = int(64 * 200 * (y - z));
    }
}

}  // namespace

LabConverter::LabConverter(const RAW& raw)
{
    const double white[3] = {0.950456, 1, 1.088754};
    // Dividing by the white point gives neutral pixels equal X, Y and Z, and so no colour.
    for (int i = 0; i < 3; ++i)
        for (int c = 0; c < 3; ++c)
            for (int k = 0; k < 3; ++k)
                m_cameraToXyz[i][c] += float(rgb_to_xyz[i][k] * raw.camera_to_rgb[k][c] / white[i]);
}

void LabConverter::cielab(const uint16_t* const rgb[3], int* const lab[3], int count) const
{
    convert(m_cameraToXyz, cubeRoots(), rgb[0], rgb[1], rgb[2], lab[0], lab[1], lab[2], count);
}

// out = in * inverse(transpose(in) * in), by Gauss-Jordan elimination.
void RAW::pseudoinverse(const double (*in)[3], double (*out)[3], int size)
{
    // The left half becomes transpose(in) * in and the right half starts as the identity; the
    // elimination turns the right half into the inverse.
    double rows[3][6] = {};
    for (int i = 0; i < 3; ++i) {
        rows[i][3 + i] = 1;
        for (int j = 0; j < 3; ++j)
            for (int k = 0; k < size; ++k)
                rows[i][j] += in[k][i] * in[k][j];
    }
    for (int i = 0; i < 3; ++i) {
        const double pivot = rows[i][i];
        // The product is symmetric and never negative definite, so without exchanging rows a pivot
        // of 0 can only mean that it has no inverse.
        require(pivot != 0, "The colours of the sensor are damaged");
        for (double& value : rows[i])
            value /= pivot;
        for (const int other : {(i + 1) % 3, (i + 2) % 3}) {
            const double factor = rows[other][i];
            for (int j = 0; j < 6; ++j)
                rows[other][j] -= factor * rows[i][j];
        }
    }
    // The result has one row per camera colour, which is why cam_xyz_coeff() swaps the indexes
    // when it copies it.
    for (int i = 0; i < size; ++i)
        for (int j = 0; j < 3; ++j)
            out[i][j] = rows[j][3] * in[i][0] + rows[j][4] * in[i][1] + rows[j][5] * in[i][2];
}

// Also sets scale_mul, to the balance of daylight.
void RAW::cam_xyz_coeff(float (*cameraToRgb)[4], const double (*xyzToCamera)[3])
{
    double rgbToCamera[4][3] = {}, inverse[4][3];
    for (int c = 0; c < colors; ++c) {
        double* const row = rgbToCamera[c];
        for (int j = 0; j < 3; ++j)
            for (int k = 0; k < 3; ++k)
                row[j] += xyzToCamera[c][k] * rgb_to_xyz[k][j];
        // This is the camera's response to RGB white. Dividing by it makes each row sum to 1, so
        // that neutral stays neutral, and the reciprocal goes to scale_mul: a sum of 0.5 gives 2.
        const double white = row[0] + row[1] + row[2];
        require(white != 0, "The colours of the sensor are damaged");
        for (int j = 0; j < 3; ++j)
            row[j] /= white;
        scale_mul[c] = float(1 / white);
    }
    pseudoinverse(rgbToCamera, inverse, colors);
    for (int i = 0; i < 3; ++i)
        for (int c = 0; c < colors; ++c)
            cameraToRgb[i][c] = float(inverse[c][i]);
}
