/*
 * Has TGA pictures of several types written and read back, some of them coded or from the bottom
 * up; the empty second list means that no files made by hand are read.
 */
#include "cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}
void bottomUp(TVK_SAVE_PARAMS& params)
{
    params.TgaBottomUp = 1;
}

const CaseRows rows(
    {
        {"tga", tvkTypeBit, 3, 2, 0, {}, 256, tvkTypeGrey},
        {"tga", tvkTypeGrey},
        {"tga", tvkTypePalette},
        {"tga", tvkTypeRgb, 1, 1},
        {"tga", tvkTypeRgba, 47, 33, 0, bottomUp},
        {"tga", tvkTypeGrey, 300, 2, 0, coded},
        {"tga", tvkTypePalette, 47, 33, 0, coded, 5},
        {"tga", tvkTypeRgb, 47, 33, 0, coded},
        {"tga", tvkTypeRgba, 47, 33, 0, coded},
    },
    {});

}  // namespace
