// Operations that frame a picture. The result is true colour. Colours are given as RGBA.
#pragma once

#include "libtvk/api/bitmap.h"

// Shades a band along the edges, so that the picture looks like a raised button.
short tvk3DButton(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char colour[4],
                  int size);
// Adds three frames around the picture, the outermost first, and a drop shadow if the radius is above 0.
short tvkButton(TVK_BITMAP* from, TVK_BITMAP* to, int width1, const unsigned char colour1[4], int width2,
                const unsigned char colour2[4], int width3, const unsigned char colour3[4], int shadowRadius,
                int shadowDepth);
// An aged instant print: nearly square, with a white frame. `power` is the strength of its vignette.
short tvkPolaroid(TVK_BITMAP* from, TVK_BITMAP* to, int sepia, int shadow, double power);
// Cuts the picture into count x count prints on a transparent background. Their tilts differ by up to
// maxAngle degrees, 45 at most.
short tvkPhotoSpread(TVK_BITMAP* from, TVK_BITMAP* to, int count, int maxAngle);

// Draws a frame inside the rectangle, in a picture of any type. The colour is added to a palette; if the
// palette is full, nothing is drawn.
void DrawFrame(TVK_BITMAP* bitmap, int x, int y, int width, int height, int thickness,
               const unsigned char colour[4]);
