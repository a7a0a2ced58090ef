// The levels of one channel: maps an input range through a gamma curve to an output range.
#pragma once

#include <algorithm>
#include <cmath>

struct ChannelLevels {
    int inLow = 0, inHigh = 255, outLow = 0, outHigh = 255;
    double gamma = 1;

    int map(int level) const
    {
        double share = level > inLow ? 1 : 0;
        if (inLow != inHigh)
            share = std::clamp((double(level) - inLow) / (double(inHigh) - inLow), 0.0, 1.0);
        if (gamma > 0.01)
            share = std::pow(share, 1 / gamma);
        const double trifle = 1e-9;  // keeps rounding errors from truncating a whole level down
        return int(std::clamp(outLow + (double(outHigh) - outLow) * share + trifle, 0.0, 255.0));
    }
};
