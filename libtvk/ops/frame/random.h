// Random numbers for one call of an operation. They depend on the picture alone, so a picture gives the same
// result in every run and on every thread.
#pragma once

#include <cstdint>

#include "libtvk/api/bitmap.h"

// SplitMix64.
class Random {
public:
    explicit Random(uint64_t seed) : m_state(seed) {}
    explicit Random(const TVK_BITMAP& picture);  // seeded by its size and its middle row

    uint64_t bits()
    {
        uint64_t mixed = m_state += 0x9e3779b97f4a7c15;
        mixed = (mixed ^ mixed >> 30) * 0xbf58476d1ce4e5b9;
        mixed = (mixed ^ mixed >> 27) * 0x94d049bb133111eb;
        return mixed ^ mixed >> 31;
    }
    // From 0 to limit - 1; 0 for a limit of 0.
    int below(int limit) { return int((bits() >> 32) * uint64_t(limit) >> 32); }
    double unit() { return double(bits() >> 11) * 0x1p-53; }  // from 0 to below 1

private:
    uint64_t m_state;
};
