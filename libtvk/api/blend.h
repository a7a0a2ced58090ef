// Operations that mix a picture with a layer, or by a mask. Opacities are in percent.
#pragma once

#include "libtvk/api/bitmap.h"

enum tvkBlendMode {
    tvkBlendMultiply,
    tvkBlendLighten,
    tvkBlendDarken,
    tvkBlendSoftLight,
    tvkBlendHardLight,
    tvkBlendDodge,
    tvkBlendBurn,
    tvkBlendScreen,
    tvkBlendSoftLight2,  // rounded in another way
    tvkBlendDifference,
    tvkBlendAdd,
    tvkBlendSubtract,
    tvkBlendNormal,  // by the layer's alpha; only a layer without it goes by the opacity
    tvkBlendLinearLight,
    tvkBlendVividLight,
    tvkBlendDoubleLighten,
    tvkBlendDivide,
    tvkBlendShade = 20,  // the lighter the layer, the more of the picture shows in place of white
    tvkBlendInk,         // the same in the middle tones; the others become black or white
};

// The layer is grey or true colour; it is stretched over the picture, or repeated. The picture becomes true
// colour and keeps its alpha.
short tvkCombine2(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode,
                  int stretch);
short tvkCombine(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode);

// Where the mask is dark the picture fades to the colour, or with useAlpha to nothing.
short tvkMask(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* mask, int opacity,
              const unsigned char colour[3], int stretch, int blur, int useAlpha);
// The greys that tvkMask makes of a mask that it stretches, for callers with many pictures of one size.
short tvkStretchMask(const TVK_BITMAP* mask, TVK_BITMAP* to, int width, int height);

// Where the mask is light the top shows. Both pictures are true colour.
short tvkCombineWithMask(TVK_BITMAP* base, const TVK_BITMAP* top, const TVK_BITMAP* mask, int percent);
// A mask that is white at the top and the bottom, or with `radial` all around, and fades to black between two
// shares of the way to the middle.
short tvkCreateBlurMap(TVK_BITMAP* map, int width, int height, int radial, double inner, double outer,
                       double power);
// Blurs the picture where the mask is light. The second argument is not used.
short tvkBlurCompose(TVK_BITMAP* bitmap, const TVK_BITMAP*, const TVK_BITMAP* mask, int radius);
