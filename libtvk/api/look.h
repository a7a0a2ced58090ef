// Ready-made looks. They keep transparency and reject one-bit pictures. Those that add colour convert grey
// and palette pictures to true colour.
#pragma once

#include "libtvk/api/bitmap.h"

// Retro film looks, selected by number.
const int tvkRetroLooks = 12;
short tvkEffect(TVK_BITMAP* bitmap, int look);
// Look 0 is tvkEffect's first, 1 to 9 are tone curves, and tvkEffect's other eleven follow.
short tvkEffect2(TVK_BITMAP* bitmap, int look);
// Monochromes (0 to 4) and colour looks (10 to 14) with a strength in percent.
short tvkEffect3(TVK_BITMAP* bitmap, int look, int strength);

// Applies a 3D colour lookup table, given as a picture of 512 x 512 pixels with 64 levels for each channel.
const int tvkClutSide = 512;
enum tvkClutLayout {
    tvkClutHald,   // row by row: red runs fastest, then green
    tvkClutTiles,  // one tile for each level of blue, with red across and green down
};
short tvkApplyClut(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* table, tvkClutLayout layout,
                   int percent);

// Darkens the picture towards the edge of an ellipse; without `add` it removes such a vignette. A radius of 1
// touches the sides, and a higher power leaves more of the centre unchanged. The offsets move the centre, in
// pixels.
short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, int xOffset, int yOffset, int add, double power,
                     double radius);
// The same, fading to a colour.
short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, double power, double radius, int xOffset, int yOffset,
                     const unsigned char colour[3]);

// A blurred copy is blended over the picture. The opacity is in percent, the mode a tvkBlendMode.
short tvkBloom(TVK_BITMAP* from, TVK_BITMAP* to, int mode, int radius, int opacity);
short tvkVividBlur(TVK_BITMAP* from, TVK_BITMAP* to, int opacity, int radius);
short tvkSketch(TVK_BITMAP* from, TVK_BITMAP* to, int grey, int radius, int opacity);

// Four tinted copies: of the middle strip (tvkPhotoBar) or of the whole picture (tvkPop, which also
// posterises it if `levels` is 3 or more).
short tvkPhotoBar(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkPop(TVK_BITMAP* from, TVK_BITMAP* to, int levels);
// A poster in four inks.
short tvkHope(TVK_BITMAP* from, TVK_BITMAP* to);

// False colours.
short tvkMars(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkThermal(TVK_BITMAP* from, TVK_BITMAP* to, int radius);
short tvkThermal2(TVK_BITMAP* bitmap, int radius);
short tvkNightVision(TVK_BITMAP* from, TVK_BITMAP* to, int noise, double vignettePower,
                     double vignetteRadius);
// Gradient map: each luminance is looked up in tables for red, green and blue. Palette pictures keep their
// type.
short tvkApplyLutOnGrey(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char tables[768]);
short tvkThermal3(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkTritone(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkSilver(TVK_BITMAP* from, TVK_BITMAP* to);

// Scan lines: every third band of rows is darkened to `percent`.
short tvkTV(TVK_BITMAP* from, TVK_BITMAP* to, int lines, int percent);
// Multiplies each channel's distance from the mean of all three by the factor.
short tvkSaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double factor);

// Drawing effects. tvkCharcoal turns an opaque picture into a grey one.
short tvkCharcoal(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkContour(TVK_BITMAP* from, TVK_BITMAP* to, int levels);
// `gain` strengthens the lines; unless noCurve is set, weak lines gain most. `step` is the posterisation step
// of the colours, and `mix` their share: 0 to 1 in tvkSketch2, percent in tvkSketch3. Contrast and brightness
// are neutral at 0. Each quarter of the texture holds one of four shades. The texture, the colour and the
// tint may be null.
short tvkSketch2(TVK_BITMAP* from, TVK_BITMAP* to, int gain, int noCurve, int step, const TVK_BITMAP* texture,
                 double mix, double contrast, double brightness, const unsigned char colour[3],
                 const unsigned char tint[3]);
enum tvkSketchStyle { tvkSketchOnBlack, tvkSketchOnWhite, tvkSketchColours, tvkSketchPoster, tvkSketchPaper };
short tvkSketch3(TVK_BITMAP* from, TVK_BITMAP* to, int style, int gain, int noCurve, int step,
                 double contrast, double brightness, const TVK_BITMAP* texture, int mix,
                 const unsigned char colour[3], const unsigned char tint[3]);
