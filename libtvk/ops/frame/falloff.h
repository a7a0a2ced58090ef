// A weight that falls from 255 to 0 as the position goes from 0 to 1. The higher the power, the later it
// falls.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

class Falloff {
public:
    explicit Falloff(double power)  // above 0
    {
        for (int i = 0; i <= steps; ++i)
            m_weights[i] = uint8_t((1 - std::pow(double(i) / steps, power)) * 255);
    }

    // The position is clamped to the range 0 to 1.
    uint8_t at(double way) const { return m_weights[int(std::max(0.0, std::min(way, 1.0)) * steps)]; }

private:
    static const int steps = 10000;
    uint8_t m_weights[steps + 1];
};

// Normalised offset from the middle of a side: -1 at its start, about 1 at its end.
inline double tvkFromMiddle(double place, int length)
{
    return (place - length / 2) / std::max(length / 2, 1);
}
