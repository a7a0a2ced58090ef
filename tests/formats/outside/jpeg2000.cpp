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

// Made with opj_compress.
const std::string twoComponents = bytes(
    "\377O\377Q\0\54\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\2\7\1\1\7\1"
    "\1\377R\0\14\0\0\0\1\0\0\4\4\0\1\377\134\0\4\100\100\377d\0\5\0\1x\377\220\0\12\0\0\0\0\0\23\0\1"
    "\377\223\307\324\2\10\200\377\331");

const CaseRows rows(
    {
        {"jp2", tvkTypeRgb},
        {"jp2", tvkTypeAbgr, 3, 2, 0, {}, 256, tvkTypeRgba},
        {"jp2", tvkTypeGrey, 1, 1},
        {"jp2", tvkTypeGrey, 47, 33, 6, lossy},
        {"jp2", tvkTypeBgr, 47, 33, 30, ratio, 256, tvkTypeRgb},
    },
    {{"jp2",
      "grey whose second component is not read",
      twoComponents,
      tvkTypeGrey,
      1,
      1,
      {{80, 80, 80, 255}},
      false,
      tvkPictureHoldsMore}});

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
