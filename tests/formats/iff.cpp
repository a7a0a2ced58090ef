/*
 * Lists IFF pictures in one bit, grey, palette and RGB for the shared tests, the last two rows
 * with Compression set.
 */
#include "cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}

const CaseRows rows(
    {
        {"iff", tvkTypeBit, 3, 2},
        {"iff", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"iff", tvkTypePalette, 47, 33, 0, {}, 5},
        {"iff", tvkTypeRgb, 1, 1},
        {"iff", tvkTypePalette, 47, 33, 0, coded},
        {"iff", tvkTypeRgb, 47, 33, 0, coded},
    },
    {});

}  // namespace
