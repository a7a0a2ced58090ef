#include "cases.h"

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 95;
}

const CaseRows rows(
    {
        {"heic", tvkTypeRgb},
        {"heic", tvkTypeBgra, 30, 17, 0, {}, 256, tvkTypeRgba},
        {"heic", tvkTypeRgb, 47, 33, 70, lossy},
    },
    {});

}  // namespace
