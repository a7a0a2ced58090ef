// Operations that move, repeat or regroup pixels. Random effects are repeatable: the same picture gives the
// same result. Sizes below 1, and radii and strengths below 0, return tvkUnsuitable.
#pragma once

#include "libtvk/api/bitmap.h"

// Shifts bands of rows and columns, or single ones, against each other. The gaps at the edges are black, or
// transparent if the picture supports that.
short tvkSlice(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkShear(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
// Replaces each pixel by a random one from the square around it, whose side is `amount`.
short tvkSpread(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount);
// Shifts the colour channels apart; at strength 100 each moves by 1/32 of the picture's size.
short tvkExplodeBand(TVK_BITMAP* from, TVK_BITMAP* to, int strength);

// tvkMosaic fills squares with their mean colour, tvkTile scatters squares on white, and tvkPointillize
// paints discs of radius `size`.
short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkTile(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size);
short tvkPointillize(TVK_BITMAP* from, TVK_BITMAP* to, int size);

// Black diagonal lines. tvkCrossHatching draws them on white, denser where the picture is darker;
// tvkCrossStiching draws them over the picture. Both change only true-colour pictures.
short tvkCrossHatching(TVK_BITMAP* from, TVK_BITMAP* to, int spacing);
short tvkCrossStiching(TVK_BITMAP* from, TVK_BITMAP* to, int size);

// Oil painting, with a radius of up to 127. tvkOil takes the most frequent value of each channel, tvkOil2 the
// mean colour of the most frequent brightness.
short tvkOil(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius);
short tvkOil2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius);

short tvkSwirl(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int degrees);
// A spherical lens in the centre; `strength` is its size in percent of the picture's.
short tvkLens(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int strength);
// Concentric ripples. `length` and `amount` are in 1/500 of the longer side; the phase is in degrees.
short tvkWaves(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double length, double phase,
               double amount);
// Displaces each pixel by `scale`, in a direction that varies over the picture.
short tvkMarble(TVK_BITMAP* from, TVK_BITMAP* to, double scale, double unused, double turbulence);

// Divides the picture into cells of one colour, about `scale` pixels wide. `edge` (0 to 1) is the thickness
// of their outlines, which are black or, with `fade`, faded.
enum tvkCellGrid { tvkGridRandom, tvkGridSquare, tvkGridHexagonal, tvkGridOctagonal, tvkGridTriangular };
short tvkCrystallize(TVK_BITMAP* from, TVK_BITMAP* to, int grid, int fade, double scale, double randomness,
                     double edge);

// Replaces one field of a video frame. Without flags rows 0, 2, 4 ... become the mean of their neighbours.
enum tvkDeinterlaceFlags { tvkDeinterlaceOddRows = 1, tvkDeinterlaceDuplicate = 2 };
short tvkDeinterlace(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], unsigned flags);
