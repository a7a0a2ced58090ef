// The arithmetic of the blend modes, for one channel.
#pragma once

#include <cstdlib>

#include "libtvk/api/blend.h"
#include "libtvk/ops/frame/recolour.h"

// p is the picture's level, q the layer's.
inline int tvkBlendedLevel(int mode, int p, int q)
{
    // Modes without a case of their own share the default formula. There a layer level of 255
    // leaves p as it is, and a level of 0 gives 255.
    switch (mode) {
        case tvkBlendMultiply:
            return p * q / 255;
        case tvkBlendLighten:
            return std::max(p, q);
        case tvkBlendDarken:
            return std::min(p, q);
        case tvkBlendSoftLight:
            // A middle layer level changes nothing: with p = 100 and q = 128 the inner quotient is
            // 155, and 100 * 255 / 255 is 100 again.
            return p * (p + 2 * (255 - p) * q / 255) / 255;
        case tvkBlendHardLight:
            // The halves meet at q = 128, where 2 * 128 * p >> 8 is exactly p.
            return q <= 128 ? std::min(2 * q * p >> 8, 255) : 255 - ((511 - 2 * q) * (255 - p) >> 8);
        case tvkBlendDodge:
            // The divisor is at least 1, even for a white layer. With p = 100 and q = 128 this is
            // 25600 / 128 = 200.
            return std::min(tvkQuotient(p * 256, 256 - q), 255);
        case tvkBlendBurn:
            return std::max(255 - tvkQuotient(256 * (255 - p), q + 1), 0);
        case tvkBlendScreen:
            return 255 - (255 - p) * (255 - q) / 255;
        case tvkBlendSoftLight2:
            return p * ((255 - p) * q / 255 - (255 - p) * (255 - q) / 255 + 255) / 255;
        case tvkBlendDifference:
            return std::abs(p - q);
        case tvkBlendAdd:
            return std::min(p + q, 255);
        case tvkBlendSubtract:
            return std::max(p - q, 0);
        case tvkBlendLinearLight:
            return tvkLimitToByte(2 * p + q - 255);
        case tvkBlendVividLight:
            // These two levels would make one of the divisors below zero.
            if (q == 0 || q == 255)
                return q;
            return tvkLimitToByte(q > 128 ? p * 255 / (510 - 2 * q) : 255 - (255 - p) * 255 / (2 * q));
        case tvkBlendDoubleLighten:
            return tvkLimitToByte(2 * p - 255 >= q ? 2 * p - 255 : std::max(2 * p, q));
        case tvkBlendDivide:
            return q == 0 ? 255 : std::min(p * 255 / q, 255);
        default:
            return (p * q + 255 * (255 - q)) / 255;
    }
}

// The weight is the opacity from 0 to 255.
inline int tvkWeighedLevel(int old, int blended, int weight)
{
    // The difference may be negative, but the sum is not, as the weight stays below 256. Going
    // from 100 to 200 with a weight of 128 gives (25600 + 12800) >> 8 = 150.
    return (old * 256 + (blended - old) * weight) >> 8;
}
