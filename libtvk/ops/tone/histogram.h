// How many pixels a picture has of each level. For pictures of up to 8 bits a component, and no CMYK.
#pragma once

#include <array>
#include <cstdint>

#include "libtvk/api/bitmap.h"

struct Histogram {
    std::array<int64_t, 256> counts = {};

    int64_t total() const;
    // The level at which the cumulative count reaches `pixels`, counting from black or from white.
    int levelFromBlack(int64_t pixels) const;
    int levelFromWhite(int64_t pixels) const;
};

Histogram tvkLuminanceHistogram(const TVK_BITMAP& picture);
// The red, green and blue histograms. Pictures that are not true colour give the luminance histogram for all
// three.
std::array<Histogram, 3> tvkChannelHistograms(const TVK_BITMAP& picture);
