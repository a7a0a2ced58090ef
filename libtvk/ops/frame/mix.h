#pragma once

#include <cstdint>

// Products of two bytes, divided by 255.
inline uint32_t tvkDividedBy255(uint32_t product)
{
    return (product + 1 + (product >> 8)) >> 8;
}

// Four bytes at once, each (over * weight + under * (255 - weight)) / 255.
inline uint32_t tvkMix(uint32_t over, uint32_t under, uint32_t weight)
{
    // Two bytes at a time, with room for products between them. With 1 added to each sum, (sum + (sum >> 8))
    // >> 8 is an exact division by 255.
    const uint32_t even = 0x00ff00ff, one = 0x00010001;
    const uint32_t underEven = under & even, underOdd = under >> 8 & even;
    const uint32_t evenSums = ((over & even) - underEven) * weight + underEven * 255 + one;
    const uint32_t oddSums = ((over >> 8 & even) - underOdd) * weight + underOdd * 255 + one;
    return ((evenSums + (evenSums >> 8 & even)) >> 8 & even) | ((oddSums + (oddSums >> 8 & even)) & ~even);
}
