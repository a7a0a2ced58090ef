// The calibration data needed to develop pictures from the older Foveon sensors.
#pragma once

#include <vector>

#include "libtvk/raw/raw.h"

// The part of a difference that counts as noise: all of a small one, nothing of a large one.
class NoiseCurve {
public:
    NoiseCurve() = default;
    static NoiseCurve foveon_make_curve(double limit, double scale, double filter);

    int foveon_apply_curve(int64_t difference) const
    {
        const uint64_t size = uint64_t(std::abs(difference));
        return size >= m_values.size() ? 0 : difference < 0 ? -m_values[size] : m_values[size];
    }

private:
    std::vector<int> m_values;
};

struct FoveonCalibration {
    struct Area {
        int left, top, right, bottom;

        RAW::Size size() const { return {right - left, bottom - top}; }
    };
    struct Drift {
        float gradient, offset;  // of the black along a row
    };

    int shieldColumns[2][2] = {};  // first and last of two dark strips
    float columnFilter = 0;        // undoes the lag from one pixel to the next
    Drift drift[2][3] = {};        // of the first and the last row
    float polynomial[3][3][3] = {};
    int saturation[3] = {};
    int gainRows = 0, gainColumns = 0;
    std::vector<std::array<float, 3>> gains;
    std::vector<uint32_t> badPixels;
    int keptCorner[2] = {};  // left and top of the stored pixels on the sensor
    Area picture = {};       // right and bottom are exclusive

    float neutral[3] = {};
    float toOutput[3][3] = {};
    NoiseCurve colourNoise[3], chromaNoise[3], lumaNoise, hueNoise;
};

// For the decoded picture and its white balance. None when a part is missing or does not fit the picture.
std::optional<FoveonCalibration> readFoveonCalibration(RAW& raw);
// The size of the developed picture, after trimming.
std::optional<RAW::Size> readFoveonPictureSize(RAW& raw);

// Truncates and clamps: values computed from the file can be arbitrarily large.
inline int boundedInt(double value)
{
    const int bound = 1 << 20;
    return value >= bound ? bound : value > -bound ? int(value) : -bound;
}
