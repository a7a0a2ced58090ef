// Ordered dithering between the few levels of a channel.
#pragma once

#include <cstdint>

class DitheredLevels {
public:
    explicit DitheredLevels(int levels);  // from 2 to 256
    // The level that a value from 0 to 255 gets at this place of the picture.
    int at(int x, int y, int value) const { return (m_split[value] + m_rounding[y & 7][x & 7]) >> 6; }

private:
    uint16_t m_split[256];  // 64 times the level below, plus the way from there to the next one in 63 steps
    uint8_t m_rounding[8][8];
};
