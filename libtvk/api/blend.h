// Operations that blend a picture with a layer or through a mask. Opacities are in percent.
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
    tvkBlendSoftLight2,  // soft light with different rounding
    tvkBlendDifference,
    tvkBlendAdd,
    tvkBlendSubtract,
    tvkBlendNormal,  // uses the layer's alpha; the opacity applies only to a layer without alpha
    tvkBlendLinearLight,
    tvkBlendVividLight,
    tvkBlendDoubleLighten,
    tvkBlendDivide,
    tvkBlendShade = 20,  // the lighter the layer, the more of the picture shows in place of white
    tvkBlendInk,         // like Shade in the midtones; other tones become black or white
};

// Blends a grey or true-colour layer over the picture. The layer is stretched to fit, or tiled. The picture
// becomes true colour and keeps its alpha.
short tvkCombine2(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode,
                  int stretch);
short tvkCombine(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* layer, int opacity, int mode);

// Where the mask is dark, the picture fades to `colour`, or with useAlpha becomes transparent.
short tvkMask(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* mask, int opacity,
              const unsigned char colour[3], int stretch, int blur, int useAlpha);
// The stretched grey mask that tvkMask would compute, so that callers can reuse it for pictures of one size.
short tvkStretchMask(const TVK_BITMAP* mask, TVK_BITMAP* to, int width, int height);

// Shows `top` over `base` where the mask is light. Both pictures must be true colour.
short tvkCombineWithMask(TVK_BITMAP* base, const TVK_BITMAP* top, const TVK_BITMAP* mask, int percent);
// Creates a gradient mask that is white at the top and the bottom (with `radial`: all around) and fades to
// black towards the middle. `inner` and `outer` bound the gradient, as fractions of the way to the middle.
short tvkCreateBlurMap(TVK_BITMAP* map, int width, int height, int radial, double inner, double outer,
                       double power);
// Blurs the picture where the mask is light. The second argument is not used.
short tvkBlurCompose(TVK_BITMAP* bitmap, const TVK_BITMAP*, const TVK_BITMAP* mask, int radius);
