#include "tests/formats/cases.h"

namespace {

void lossless(TVK_SAVE_PARAMS& params)
{
    params.AvifSpeed = 8;
    params.AvifColorLossless = params.AvifAlphaLossless = 1;
}
void lossy(TVK_SAVE_PARAMS& params)
{
    params.AvifSpeed = 8;
    params.AvifFormat = 2;
    params.AvifColorMax = params.AvifAlphaMax = 10;
}

const CaseRows rows(
    {
        {"avif", tvkTypeRgb, 47, 33, 0, lossless},
        {"avif", tvkTypeArgb, 30, 17, 0, lossless, 256, tvkTypeRgba},
        {"avif", tvkTypeRgb, 47, 33, 80, lossy},
    },
    {});

}  // namespace
