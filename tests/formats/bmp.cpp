/*
 * Adds the writer rows for bmp to the shared table while globals are constructed, with coded and
 * os2 as save options.
 */
#include "cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}
void os2(TVK_SAVE_PARAMS& params)
{
    params.Os2Header = 1;
}

// Lines are padded to multiples of 4 bytes: 47 pixels of 3 bytes make 141, stored as 144.
const CaseRows rows(
    {
        {"bmp", tvkTypeBit, 3, 2},
        {"bmp", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"bmp", tvkTypePalette, 47, 33, 0, {}, 16},
        {"bmp", tvkTypeRgb, 1, 1},
        {"bmp", tvkTypeRgba},
        {"bmp", tvkTypePalette, 47, 33, 0, coded},
        {"bmp", tvkTypePalette, 300, 3, 0, coded, 5},
        {"bmp", tvkTypePalette, 47, 33, 0, os2},
        {"bmp", tvkTypeRgb, 47, 33, 0, os2},
    },
    {});

}  // namespace
