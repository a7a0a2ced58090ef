// Ready-made looks. They keep transparency and refuse one-bit pictures; those that add colour make grey and
// palette pictures true colour.
#pragma once

#include "libtvk/api/bitmap.h"

// Looks of old films, by their number.
const int tvkRetroLooks = 12;
short tvkEffect(TVK_BITMAP* bitmap, int look);
// Look 0 of those, nine tone curves, then the other eleven.
short tvkEffect2(TVK_BITMAP* bitmap, int look);
// Monochromes (0 to 4) and colour looks (10 to 14) with a strength in percent.
short tvkEffect3(TVK_BITMAP* bitmap, int look, int strength);

// Recolours by a picture of 512 x 512 cells, which holds the new colour for 64 levels of each channel.
const int tvkClutSide = 512;
enum tvkClutLayout {
    tvkClutHald,   // row by row: red runs fastest, then green
    tvkClutTiles,  // a square for each blue, with red across and green down
};
short tvkApplyClut(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* table, tvkClutLayout layout,
                   int percent);

// Darkens towards an ellipse, or without `add` undoes that. A radius of 1 touches the sides; a higher power
// leaves more of the middle alone. The offsets move the centre, in pixels.
short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, int xOffset, int yOffset, int add, double power,
                     double radius);
// The same, fading to a colour.
short tvkAddVignette(TVK_BITMAP* from, TVK_BITMAP* to, double power, double radius, int xOffset, int yOffset,
                     const unsigned char colour[3]);

// A blurred copy is blended over the picture. The opacity is in percent, the mode a tvkBlendMode.
short tvkBloom(TVK_BITMAP* from, TVK_BITMAP* to, int mode, int radius, int opacity);
short tvkVividBlur(TVK_BITMAP* from, TVK_BITMAP* to, int opacity, int radius);
short tvkSketch(TVK_BITMAP* from, TVK_BITMAP* to, int grey, int radius, int opacity);

// Four tinted copies: of the middle strip, or of the whole, which is posterised from 3 levels on.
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
// Each luminance gets its colour from tables for red, green and blue. Palette pictures stay such.
short tvkApplyLutOnGrey(TVK_BITMAP* from, TVK_BITMAP* to, const unsigned char tables[768]);
short tvkThermal3(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkTritone(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkSilver(TVK_BITMAP* from, TVK_BITMAP* to);

// Every third band of rows is darkened to that percentage.
short tvkTV(TVK_BITMAP* from, TVK_BITMAP* to, int lines, int percent);
// The distance of each channel from the mean of all three grows by the factor.
short tvkSaturate(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double factor);

// Drawings. An opaque picture comes out of tvkCharcoal as a grey one.
short tvkCharcoal(TVK_BITMAP* from, TVK_BITMAP* to);
short tvkContour(TVK_BITMAP* from, TVK_BITMAP* to, int levels);
// The gain strengthens the lines, and without noCurve the weak ones most. `step` is that of the posterised
// colours, `mix` their share: in tvkSketch2 from 0 to 1, in tvkSketch3 in percent. Contrast and brightness
// are neutral at 0. The texture has a quarter for each of four shades. It, the colour and the tint may be
// null.
short tvkSketch2(TVK_BITMAP* from, TVK_BITMAP* to, int gain, int noCurve, int step, const TVK_BITMAP* texture,
                 double mix, double contrast, double brightness, const unsigned char colour[3],
                 const unsigned char tint[3]);
enum tvkSketchStyle { tvkSketchOnBlack, tvkSketchOnWhite, tvkSketchColours, tvkSketchPoster, tvkSketchPaper };
short tvkSketch3(TVK_BITMAP* from, TVK_BITMAP* to, int style, int gain, int noCurve, int step,
                 double contrast, double brightness, const TVK_BITMAP* texture, int mix,
                 const unsigned char colour[3], const unsigned char tint[3]);
