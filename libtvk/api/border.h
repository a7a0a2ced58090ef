// Operations that frame a picture. It becomes true colour. Colours are red, green, blue and alpha.
#pragma once

#include "libtvk/api/bitmap.h"

// Shades a band inside the edges, as of a raised button.
short tvk3DButton(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4],
                  int size);
// Three frames around the picture, the outermost first, and with a radius above 0 a drop shadow.
short tvkButton(TVK_BITMAP* from, TVK_BITMAP* to, int width1, const unsigned char colour1[4], int width2,
                const unsigned char colour2[4], int width3, const unsigned char colour3[4], int shadowRadius,
                int shadowDepth);
// An aged instant print: nearly square, with a white frame. The power is that of its vignette.
short tvkPolaroid(TVK_BITMAP* from, TVK_BITMAP* to, int sepia, int shadow, double power);
// Cuts the picture into count x count prints on a transparent ground. Their tilts differ by up to maxAngle
// degrees, 45 at most.
short tvkPhotoSpread(TVK_BITMAP* from, TVK_BITMAP* to, int count, int maxAngle);

// Inside the rectangle, in a picture of any type. A palette gets the colour; if it is full, nothing is drawn.
void DrawFrame(TVK_BITMAP* bitmap, int x, int y, int width, int height, int thickness,
               const unsigned char colour[4]);
