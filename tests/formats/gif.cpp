#include "cases.h"

namespace {

void interlaced(TVK_SAVE_PARAMS& params)
{
    params.Interlaced = 1;
}

const CaseRows rows(
    {
        {"gif", tvkTypeBit, 3, 2},
        {"gif", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"gif", tvkTypePalette, 1, 1},
        {"gif", tvkTypePalette, 301, 211},
        {"gif", tvkTypePalette, 47, 33, 0, interlaced, 5},
    },
    {});

}  // namespace
