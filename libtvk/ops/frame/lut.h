// A change of tones is a look-up table, applied by tvkApplyLut or tvkApplyLutMore:
//
//     return tvkApplyLut(from, to, rect, tvkLutOf([&](int level) { return level + amount; }).data());
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "libtvk/api/tone.h"

typedef std::array<uint8_t, 256> Lut;

// Tabulates the function for each level. Results are truncated and clamped to a byte.
template <class Function>
Lut tvkLutOf(const Function& function)
{
    Lut lut;
    for (int level = 0; level < 256; ++level) {
        const auto value = function(level);
        lut[size_t(level)] = value >= 255 ? 255 : value > 0 ? uint8_t(value) : 0;
    }
    return lut;
}

// As tvkApplyLutMore.
short tvkApplyLuts(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Lut& red, const Lut& green,
                   const Lut& blue);

// Copies `lut` into the caller's table if `fresh`; otherwise applies it to the table's current contents.
inline void tvkStoreLut(const Lut& lut, unsigned char table[256], bool fresh)
{
    for (size_t level = 0; level < lut.size(); ++level)
        table[level] = lut[fresh ? level : table[level]];
}
