// Operations that give a picture another look: distortions, textures, noise, frames.
#pragma once

#include "libtvk/api/bitmap.h"

// Noise in every colour channel. The amount is its spread; for Poisson noise a rate above 0, where less is
// more noise.
enum tvkNoiseKind { tvkNoiseUniform, tvkNoiseGaussian, tvkNoiseLaplacian, tvkNoisePoisson };
short tvkNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int kind, double amount);
short tvkAddUniformNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddGaussianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddLaplacianNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);
short tvkAddPoissonNoise(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double amount);

// A soft shadow on white, `depth` pixels to the lower right. The canvas grows by 5 * radius + 2 * depth, or
// with keepSize the picture shrinks by that. One with a side below 64 pixels is only copied, and only that
// copy takes the rectangle.
short tvkDropShadow(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius, int depth, int keepSize);
