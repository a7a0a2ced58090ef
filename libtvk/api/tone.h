// Operations on tones and colours. They leave alpha alone and refuse one-bit
// pictures.
#pragma once

#include "libtvk/api/bitmap.h"

// Each level becomes its entry of the table. Of palette pictures the colour map changes, whatever the
// rectangle.
short tvkApplyLut(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char table[256]);
// The same with tables for red, green and blue, one after another. Greys go through that for red.
short tvkApplyLutMore(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char tables[768]);

// Takes one-bit pictures too.
short tvkNegate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The levels that become black and white.
short tvkLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int low, int high);
// Brightness is added to the levels; contrast reaches from -127 to 127; a gamma above 1 makes the middle
// tones lighter.
short tvkBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma);
short tvkAdjust(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int brightness, int contrast,
                double gamma);
// Fades towards white, or with a negative amount towards black; 255 is all the way.
short tvkContraBrightness(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
short tvkLog(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Bends the middle tones, by -100 to 100.
short tvkExposure(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// More contrast in the dark and in the light parts, or less: -100 to 100.
short tvkAdjustShadowHighlight(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int shadow,
                               int highlight);
// Inverts the levels above the threshold.
short tvkSolarize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int threshold);
// Middle grey becomes black, both ends white.
short tvkSolarize2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// 2 to 256 levels in each channel.
short tvkPosterize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int levels);

// These take their measure from the whole picture, whatever the rectangle. A channel of one level stays.
// Each channel is stretched to the full range: all of it, without its outer thousandths, or without a share
// of up to 0.5 at each end.
short tvkNormalize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkAutoLevels(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkWhiteBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double clip);
// All channels alike, by the luminance.
short tvkAutoLevels2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkAutoContrast(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Makes all levels about equally frequent.
short tvkEqualize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkEqualizeOnLuminance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// The range that is left without the darkest and the lightest percents of the pixels is stretched, by at most
// `expansion` percent unless that is 0, or its middle is moved towards a target from 0 to 1.
short tvkNormaliseHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double expansion);
short tvkAlignHistogram(TVK_BITMAP* from, TVK_BITMAP* to, double black, double white, double target);

// Each channel grows by its amount's 255ths. Greys go by that for red.
short tvkBalance(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int amounts[3]);
struct TVK_BALANCE {
    int Shadows[3], Midtones[3], Highlights[3];  // red, green, blue
};
short tvkBalanceEx(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const TVK_BALANCE* balance);
// An S-curve of its own for each channel.
short tvkCrossProcessing(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue);
// From -100, cooler, to 100, warmer. Grey and palette pictures become RGB.
short tvkTemperature(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// The new red, green and blue are, by mode: R B G, B G R, G B R, G R B, B R G.
short tvkSwapColors(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int mode);
// Red, green, blue or alpha (0 to 3) as a grey picture. A grey picture stays, unless it has transparency and
// that is asked for.
short tvkExtractChannel(TVK_BITMAP* from, TVK_BITMAP* to, int channel);

// In these four, what is grey stays grey. All amounts are percent, the hue's of a full turn.
short tvkAdjustHLS(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness,
                   int saturation);
// For red, yellow, green, cyan, blue and magenta. Hue, here in degrees, and lightness change in palettes
// only.
short tvkAdjustHLS2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const int hue[6],
                    const int lightness[6], const int saturation[6]);
// A power below 1 makes colours paler, one above 1 stronger.
short tvkGammasat(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double power);
short tvkDesaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);

// Pictures of one hue. Grey pictures become RGB, and except in tvkColorize palette pictures too.
// The hue in degrees, the others from -100 to 100.
short tvkColorize(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int hue, int lightness,
                  int saturation);
short tvkSepia(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
short tvkOldMovies(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);  // a magenta tint
// A grey that is mixed of percents of the channels, with percents of white or of a colour (may be null)
// added.
short tvkChannelMixer(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                      int constant);
short tvkDesaturate2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int red, int green, int blue,
                     int tint, const unsigned char tintColour[3]);

// Tables for joining several changes into one pass. Without `fresh` a change is put on top of what the table
// holds; 768 entries are tables for red, green and blue.
void computeAdjustLut(unsigned char table[256], int brightness, int contrast, int fresh, double gamma);
void computeAdjustLutAll(unsigned char tables[768], int brightness, int contrast, int fresh, double gamma);
void tvkGetAdjustLut(unsigned char table[256], int brightness, int contrast, double gamma);
void tvkContraBrightnessLut(unsigned char table[256], int amount);
void tvkGetExposureLut(int amount, unsigned char tables[768], int fresh);
void computeBalanceLut(const TVK_BALANCE* balance, unsigned char tables[768], int fresh);
// `count` entries that rise evenly from 0 to levels - 1.
void tvkSetLut(unsigned char* table, int count, int levels);
// A smooth curve through `count` pairs of input and output level, by rising input. It is flat beyond them.
void computeCurveLut(const int* points, int count, unsigned char table[256], int fresh);
void computeCurveLutAll(const int* points, int count, unsigned char tables[768], int fresh);
// A fresh one whose values are cut off in place of rounded.
void computeLut(const int* points, int count, unsigned char table[256]);

// Colours nearer than the tolerance count as the same; 0 and palette pictures ask for exactly this one.
short tvkReplaceColorEx(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3],
                        int tolerance);
short tvkReplaceColor(TVK_BITMAP* bitmap, const unsigned char from[3], const unsigned char to[3]);
// In an ellipse that fills the rectangle.
short tvkRedEyes(TVK_BITMAP* bitmap, const int rect[4]);
// Hue from 0 to 360 degrees, lightness and saturation from 0 to 1.
void tvkRgbToHls(int red, int green, int blue, double* hue, double* lightness, double* saturation);
