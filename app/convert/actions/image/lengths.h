// Sizes as people give them.
#pragma once

enum LengthUnit { unitPixels, unitPercent, unitInches, unitCentimetres, unitMillimetres };

// Whole pixels, rounded; the units are unitInches and those behind it. Pictures without a resolution count as
// 72 dots per inch.
int lengthInPixels(double value, int unit, int dpi);

// Rounded, and within what a picture can have: the values come from scripts too.
int wholePixels(double value);
