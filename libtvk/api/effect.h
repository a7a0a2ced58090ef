// Operations that add noise or a drop shadow.
#pragma once

#include "libtvk/api/bitmap.h"

// Adds noise to every colour channel. The amount is its spread. For Poisson noise it is a rate above 0, and a
// lower rate gives more noise.
enum tvkNoiseKind { tvkNoiseUniform, tvkNoiseGaussian, tvkNoiseLaplacian, tvkNoisePoisson };
short tvkNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int kind, double amount);
short tvkAddUniformNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddGaussianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddLaplacianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddPoissonNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);

// A soft shadow on white, offset by `depth` pixels to the lower right. The canvas grows by 5 * radius + 2 *
// depth; with keepSize the picture shrinks by that much instead. A picture with a side below 64 pixels is
// only copied, and the rectangle applies only to that copy.
short tvkDropShadow(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, int depth, int keepSize);
