#include "cases.h"

// x265 loses a small block with every picture that it codes.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libx265";
}

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 95;
}

const CaseRows rows(
    {
        {"heic", tvkTypeRgb},
        {"heic", tvkTypeBgra, 30, 17, 70, lossy, 256, tvkTypeRgba},
    },
    {});

}  // namespace
