/*
 * Turns lengths into pixels: lengthInPixels goes through inches and the resolution, and leaves
 * rounding and clamping to wholePixels.
 */
#include "app/convert/actions/image/lengths.h"

#include <cmath>

int wholePixels(double value)
{
    const double most = 1e9;
    // Halves round up, so 2.5 gives 3 and -2.5 gives -2. NaN ends up as the upper limit.
    return int(floor(fmax(fmin(value, most), -most) + 0.5));  // fmin and fmax also handle NaN
}

int lengthInPixels(double value, int unit, int dpi)
{
    const int screenDpi = 72;
    const double inches = unit == unitInches ? value : unit == unitCentimetres ? value / 2.54 : value / 25.4;
    return wholePixels(inches * (dpi > 0 ? dpi : screenDpi));
}
