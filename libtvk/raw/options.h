// The raw options of a load, normalised for both our own pipeline and LibRaw's.
#pragma once

#include "libtvk/api/load.h"

// Derives the raw options from the caller's load parameters once, in the constructor; the fields
// are const afterwards. Numbers out of range are replaced without an error: a highlight mode of 12
// becomes 9.
struct RawOptions {
    explicit RawOptions(const TVK_LOAD_PARAMS& params)
        : halfSize(params.Flags & tvkLoadReduced || !params.CRAWHighResolution),
          usesLibRaw(params.CameraRawUseLibRaw || params.Flags & tvkLoadRawOtherDecoder),
          highlightMode(params.CameraRawHighlight < 0   ? 0
                        : params.CameraRawHighlight > 9 ? 9
                                                        : params.CameraRawHighlight),
          gammaPower(params.CameraRawSrgb ? 1 / 2.4 : 0.45),
          gammaSlope(params.CameraRawSrgb ? 12.92 : 4.5),
          brightness(factor(params.CameraRawBrightness)),
          redScaling(factor(params.CameraRawRedScaling)),
          blueScaling(factor(params.CameraRawBlueScaling))
    {
    }

    const bool halfSize, usesLibRaw;
    const int highlightMode;
    const double gammaPower, gammaSlope;
    const float brightness, redScaling, blueScaling;

private:
    // Anything not strictly between 0 and 1000 gives the neutral factor 1: 0, -2 and 1000 do, and
    // so does NaN, which fails the comparison.
    static float factor(float given) { return given > 0 && given < 1000 ? given : 1; }
};
