/*
 * Gives the shared case tables JPEG 2000 rows to write: with default settings, with Quality 50,
 * and with Quality 0 and a ratio of 2.
 */
#include "cases.h"

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 50;
}
void ratio(TVK_SAVE_PARAMS& params)
{
    params.Quality = 0;
    params.Jp2kRatio = 2;
}

const CaseRows rows(
    {
        {"jp2", tvkTypeRgb},
        {"jp2", tvkTypeAbgr, 3, 2, 0, {}, 256, tvkTypeRgba},
        {"jp2", tvkTypeGrey, 1, 1},
        {"jp2", tvkTypeGrey, 47, 33, 6, lossy},
        {"jp2", tvkTypeBgr, 47, 33, 30, ratio, 256, tvkTypeRgb},
    },
    {});

}  // namespace
