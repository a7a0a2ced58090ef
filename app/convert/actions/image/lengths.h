// Conversion of the user's units of length to pixels.
#pragma once

enum LengthUnit { unitPixels, unitPercent, unitInches, unitCentimetres, unitMillimetres };

// Rounds to whole pixels; the unit is unitInches or one of those after it. Pictures without a resolution
// count as 72 dpi.
int lengthInPixels(double value, int unit, int dpi);

// Rounds and clamps to the possible sizes of a picture, since scripts can hold any value.
int wholePixels(double value);
