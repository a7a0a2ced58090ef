// Changes of brightness and contrast.
#include "libtvk/api/tone.h"
#include "tests/operations/cases.h"

namespace {

const Run brighten = [](auto... pictures) { return tvkGamma(pictures..., 2.2); };

const OperationRows rows(
    {{"gamma", brighten, TakesRectangle | Pointwise, tvkTypeBit}},
    {{"gamma leaves alpha", brighten, Picture(tvkTypeArgb, {{128, 0, 128, 255}}),
      Picture(tvkTypeArgb, {{128, 0, 186, 255}})},
     {"gamma of few levels", brighten, Picture(tvkTypeGrey, {{0, 5, 15}}).used(16),
      Picture(tvkTypeGrey, {{0, 9, 15}}).used(16)},
     {"gamma keeps a transparent grey", brighten, Picture(tvkTypeGrey, {{128, 255}}).transparent(128),
      Picture(tvkTypeRgba, {{186, 186, 186, 0, 255, 255, 255, 255}})},
     {"gamma of a palette", brighten, Picture(tvkTypePalette, {{1, 0}}).colours({{0, 0, 0}, {128, 0, 255}}),
      Picture(tvkTypePalette, {{1, 0}}).colours({{0, 0, 0}, {186, 0, 255}})}});

}  // namespace
