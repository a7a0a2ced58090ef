// Operations on tones and colours. They leave alpha unchanged and reject one-bit pictures.
#pragma once

#include "libtvk/api/bitmap.h"

// Maps each level through the lookup table. For palette pictures the palette is changed, so the rectangle is
// ignored.
short tvkApplyLut(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char table[256]);
// The same with three consecutive tables for red, green and blue. Grey pictures use the red one.
short tvkApplyLutMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char tables[768]);

// Also accepts one-bit pictures.
short tvkNegate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Stretches the levels so that `low` becomes black and `high` white.
short tvkLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int low, int high);
// Brightness is added to the levels. Contrast ranges from -127 to 127. A gamma above 1 lightens the midtones.
short tvkBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma);
short tvkAdjust(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int brightness, int contrast,
                double gamma);
// Fades towards white, or with a negative amount towards black; 255 is all the way.
short tvkContraBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkLog(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Lightens or darkens the midtones; the amount is -100 to 100.
short tvkExposure(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// Raises or lowers the contrast of the shadows and of the highlights; both amounts are -100 to 100.
short tvkAdjustShadowHighlight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int shadow,
                               int highlight);
// Inverts the levels above the threshold.
short tvkSolarize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int threshold);
// Middle grey becomes black, both ends white.
short tvkSolarize2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// 2 to 256 levels in each channel.
short tvkPosterize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int levels);

// Automatic corrections. They measure the whole picture, even with a rectangle, and leave a constant channel
// unchanged. The first three stretch each channel to the full range: tvkNormalize clips nothing,
// tvkAutoLevels 0.1 % and tvkWhiteBalance the fraction `clip` (up to 0.5) at each end.
short tvkNormalize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkAutoLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkWhiteBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double clip);
// These stretch all channels equally, based on the luminance.
short tvkAutoLevels2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkAutoContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Histogram equalisation.
short tvkEqualize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEqualizeOnLuminance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Both ignore the darkest `black` and the lightest `white` percent of the pixels. The first stretches the
// remaining range, by at most `expansion` percent (0: no limit). The second moves its centre towards
// `target`, from 0 to 1.
short tvkNormaliseHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double expansion);
short tvkAlignHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double target);

// Scales each channel by 1 + amount / 255. Grey pictures use the amount for red.
short tvkBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int amounts[3]);
struct TVK_BALANCE {
    int Shadows[3], Midtones[3], Highlights[3];  // red, green, blue
};
short tvkBalanceEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_BALANCE* balance);
// Applies a different S-curve to each channel.
short tvkCrossProcessing(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue);
// From -100, cooler, to 100, warmer. Grey and palette pictures become RGB.
short tvkTemperature(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// The new red, green and blue are, by mode: R B G, B G R, G B R, G R B, B R G.
short tvkSwapColors(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int mode);
// Extracts red, green, blue or alpha (0 to 3) as a grey picture. A grey picture is left unchanged, unless
// alpha is requested and it has transparency.
short tvkExtractChannel(TVK_BITMAP* from, TVK_BITMAP* to, int channel);

// These four leave grey pixels grey. All amounts are in percent; the hue is in percent of a full turn.
short tvkAdjustHLS(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness,
                   int saturation);
// Separate amounts for red, yellow, green, cyan, blue and magenta. Hue (here in degrees) and lightness affect
// palette pictures only.
short tvkAdjustHLS2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int hue[6],
                    const int lightness[6], const int saturation[6]);
// A power below 1 makes colours paler, one above 1 stronger.
short tvkGammasat(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double power);
short tvkDesaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);

// Monochrome tints. Grey pictures become RGB; so do palette pictures, except in tvkColorize. The hue is in
// degrees, the other amounts are -100 to 100.
short tvkColorize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness,
                  int saturation);
short tvkSepia(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkOldMovies(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);  // a magenta tint
// Mixes a grey from the channels, with weights in percent, and adds a percentage of white or of a tint colour
// (which may be null).
short tvkChannelMixer(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                      int constant);
short tvkDesaturate2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                     int tint, const unsigned char tintColour[3]);

// Lookup tables, for combining several adjustments into one pass. Without `fresh`, the adjustment is applied
// on top of the table's contents. Arrays of 768 entries hold three tables: red, green and blue.
void computeAdjustLut(unsigned char table[256], int brightness, int contrast, int fresh, double gamma);
void computeAdjustLutAll(unsigned char tables[768], int brightness, int contrast, int fresh, double gamma);
void tvkGetAdjustLut(unsigned char table[256], int brightness, int contrast, double gamma);
void tvkContraBrightnessLut(unsigned char table[256], int amount);
void tvkGetExposureLut(int amount, unsigned char tables[768], int fresh);
void computeBalanceLut(const TVK_BALANCE* balance, unsigned char tables[768], int fresh);
// A linear ramp of `count` entries from 0 to levels - 1.
void tvkSetLut(unsigned char* table, int count, int levels);
// A smooth curve through `count` pairs of input and output level, sorted by input. It is flat outside them.
void computeCurveLut(const int* points, int count, unsigned char table[256], int fresh);
void computeCurveLutAll(const int* points, int count, unsigned char tables[768], int fresh);
// The same into a fresh table, with values truncated instead of rounded.
void computeLut(const int* points, int count, unsigned char table[256]);

// Replaces colours within the tolerance. With a tolerance of 0, and in palettes, the match must be exact.
short tvkReplaceColorEx(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3],
                        int tolerance);
short tvkReplaceColor(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3]);
// Corrects red eyes inside the ellipse that fills the rectangle.
short tvkRedEyes(TVK_BITMAP* bitmap, const int rect[4]);
// Hue from 0 to 360 degrees, lightness and saturation from 0 to 1.
void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation);
