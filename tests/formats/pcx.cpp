/*
 * Lists PCX and DCX pictures for the shared writer cases, with Compression left at its default or
 * set to 1 by coded.
 */
#include "cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}

const CaseRows rows(
    {
        {"pcx", tvkTypeBit, 3, 2},
        {"pcx", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"pcx", tvkTypePalette, 47, 33, 0, {}, 5},
        {"pcx", tvkTypeRgb, 1, 1},
        {"pcx", tvkTypePalette, 47, 33, 0, coded},
        {"pcx", tvkTypeRgb, 47, 33, 0, coded},
        {"dcx", tvkTypePalette, 47, 33, 0, coded, 16},
    },
    {});

}  // namespace
