// A range of input levels, bent by a gamma and laid on a range of output levels.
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
        const double trifle = 1e-9;  // keeps whole levels that the arithmetic left just short
        return int(std::clamp(outLow + (double(outHigh) - outLow) * share + trifle, 0.0, 255.0));
    }
};
