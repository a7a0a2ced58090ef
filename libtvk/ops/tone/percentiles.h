// Finds the range of luminance that is left without the darkest and the lightest pixels.
#pragma once

#include <optional>

#include "libtvk/api/bitmap.h"

struct LevelRequest {
    // One end of the range. With both a level and a percentage, the lower of the two levels is used.
    struct End {
        std::optional<int> level;
        std::optional<double> percent;  // of the pixels, which lie beyond it
    };

    End black, white;
    // The range is widened until stretching it takes no more than this factor.
    std::optional<float> expansionLimit;
};

struct LevelRange {
    int low, high;
};

// For pictures of up to 8 bits a component, and no CMYK.
LevelRange histogramLevels(const TVK_BITMAP& picture, const LevelRequest& request);
