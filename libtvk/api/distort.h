// Operations that move, repeat or regroup pixels. What they leave to chance depends on the picture alone.
// Sizes below 1, and radii and strengths below 0, are tvkUnsuitable.
#pragma once

#include "libtvk/api/bitmap.h"

// Bands of rows and columns, or single ones, slide against each other. They leave a black rim, which is
// transparent where the picture can be.
short tvkSlice(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkShear(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Each pixel comes from somewhere in a square of that side around it.
short tvkSpread(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// Moves the colour channels apart; at 100 each by a 32nd of the picture's size.
short tvkExplodeBand(TVK_BITMAP* from, TVK_BITMAP* to, int strength);

// Squares of their mean colour; squares scattered on white; discs of that radius.
short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkTile(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkPointillize(TVK_BITMAP* from, TVK_BITMAP* to, int size);

// Black diagonals: on white, and the more the darker the picture; or over the picture. Both leave all but
// true colour as it is.
short tvkCrossHatching(TVK_BITMAP* from, TVK_BITMAP* to, int spacing);
short tvkCrossStiching(TVK_BITMAP* from, TVK_BITMAP* to, int size);

// The most frequent value of each channel, or the mean colour of the most frequent brightness, within a
// radius of up to 127.
short tvkOil(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius);
short tvkOil2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius);

short tvkSwirl(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int degrees);
// A glass ball in the middle, whose size is in percent of the picture's.
short tvkLens(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
// Ripples around the middle. The longer side is 500 units of length and amount; the phase is in degrees.
short tvkWaves(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double length, double phase,
               double amount);
// Pushes each pixel by `scale` in a direction that wanders over the picture.
short tvkMarble(TVK_BITMAP* from, TVK_BITMAP* to, double scale, double unused, double turbulence);

// Cells of one colour, about `scale` pixels wide. Their edges, from 0 to 1 thick, are black or fade.
enum tvkCellGrid { tvkGridRandom, tvkGridSquare, tvkGridHexagonal, tvkGridOctagonal, tvkGridTriangular };
short tvkCrystallize(TVK_BITMAP* from, TVK_BITMAP* to, int grid, int fade, double scale, double randomness,
                     double edge);

// Replaces one field of a video frame. Without flags rows 0, 2, 4 ... become the mean of their neighbours.
enum tvkDeinterlaceFlags { tvkDeinterlaceOddRows = 1, tvkDeinterlaceDuplicate = 2 };
short tvkDeinterlace(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], unsigned flags);
