#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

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

TEST(Jpeg2000, LowestQualityStillShowsThePicture)
{
    const MemoryFile file(saved({"jp2", tvkTypeRgb, 47, 33, 0, [](auto& params) { params.Quality = 1; }}));
    Picture found;
    load(file.path(), "jp2", &found);
    EXPECT_GT(colourAt(found, 44, 16)[0] - colourAt(found, 2, 16)[0], 150);  // red rises to the right
}

TEST(Jpeg2000, AFileOfOneResolutionIsNotReduced)
{
    std::string content = saved({"jp2", tvkTypeGrey});
    const size_t halvings = content.find("\xFF\x52") + 9;  // in the marker of the coding style
    content[halvings] = 0;
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadReduced;
    params.WantedWidth = params.WantedHeight = 8;
    Picture found;
    ASSERT_EQ(tvkLoad(MemoryFile(content).path().c_str(), &found, &params, nullptr), tvkOk);
    EXPECT_EQ(found.Width, 47);
}

}  // namespace
