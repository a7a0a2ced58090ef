// From the camera's colours to CIE L*a*b*, where demosaicing compares its guesses.
#pragma once

#include "libtvk/raw/raw.h"

// From linear sRGB, with a D65 white point.
inline constexpr double rgb_to_xyz[3][3] = {
    {0.412453, 0.357580, 0.180423}, {0.212671, 0.715160, 0.072169}, {0.019334, 0.119193, 0.950227}};

// For cameras of three colours.
class LabConverter {
public:
    explicit LabConverter(const RAW& raw);

    // Converts `count` pixels with planar channels. The results are in 1/64.
    void cielab(const uint16_t* const rgb[3], int* const lab[3], int count) const;

private:
    float m_cameraToXyz[3][3] = {};
};
