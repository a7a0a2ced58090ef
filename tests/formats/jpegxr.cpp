#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

void lossy(TVK_SAVE_PARAMS& params)
{
    params.Quality = 90;
    params.JxrColorFormat = 1;
    params.JxrFilter = 2;  // more than jxrlib can do with narrow pictures of fewer colours
}

// The file was made with jxrlib's own encoder.
const CaseRows rows(
    {
        {"jxr", tvkTypeArgb, 3, 2, 90, lossy, 256, tvkTypeRgba},
    },
    {
        {"jxr",
         "blue, green, red",
         bytes("\111\111\274\1\40\0\0\0\44\303\335\157\3\116\376\113\261\205\75\167\166\215\311\14\0\0\0"
               "\0\0\0\0\0\10\0\1\274\1\0\20\0\0\0\10\0\0\0\2\274\4\0\1\0\0\0\0\0\0\0\200\274\4\0\1\0\0"
               "\0\1\0\0\0\201\274\4\0\1\0\0\0\1\0\0\0\202\274\13\0\1\0\0\0\0\0\300\102\203\274\13\0\1\0"
               "\0\0\0\0\300\102\300\274\4\0\1\0\0\0\206\0\0\0\301\274\4\0\1\0\0\0\122\0\0\0\0\0\0\0\127"
               "\115\120\110\117\124\117\0\21\104\300\161\0\0\0\0\140\0\300\0\0\14\0\0\0\300\0\0\0\0\1\0"
               "\0\0\12\0\45\377\377\0\0\1\1\174\202\105\10\334\0\0\0\1\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
               "\0\0\0\0\0\0\0\0\0\0\1\3\107\40"),
         tvkTypeRgb,
         1,
         1,
         {{10, 20, 200, 255}}},
    });

// Not in the tables: the damage test starts a program for each damaged file.
TEST(JpegXr, KnowsOtherKindsOfPixels)
{
    Picture grey, colours;
    paint(&grey, tvkTypeGrey, 47, 33);
    paint(&colours, tvkTypeRgb, 47, 33);
    const struct {
        std::string file;
        Picture expected;
    } table[] = {
        {saved({"jxr", tvkTypeGrey}), grey},
        {saved({"jxr", tvkTypeRgb}), colours},
        {bytes("\111\111\274\1\40\0\0\0\44\303\335\157\3\116\376\113\261\205\75\167\166\215\311\5\0\0\0"
               "\0\0\0\0\0\10\0\1\274\1\0\20\0\0\0\10\0\0\0\2\274\4\0\1\0\0\0\0\0\0\0\200\274\4\0\1\0\0"
               "\0\2\0\0\0\201\274\4\0\1\0\0\0\2\0\0\0\202\274\13\0\1\0\0\0\0\0\300\102\203\274\13\0\1\0"
               "\0\0\0\0\300\102\300\274\4\0\1\0\0\0\206\0\0\0\301\274\4\0\1\0\0\0\73\0\0\0\0\0\0\0\127"
               "\115\120\110\117\124\117\0\21\104\300\0\0\1\0\1\0\200\40\10\0\0\1\0\0\0\6\0\22\377\377\0"
               "\0\1\1\0\200\0\0\1\2\10\102\0\0\0\0\0\0\0\0\1\3\43\207\163\147\332\304"),
         {tvkTypeBit, {{0, 1}, {0, 0}}}},
    };
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("jxr"));
    for (const auto& row : table) {
        Picture found;
        ASSERT_EQ(tvkLoad(MemoryFile(row.file).path().c_str(), &found, &params, nullptr), tvkOk);
        EXPECT_EQ(found.Type, row.expected.Type);
        EXPECT_EQ(difference(row.expected, found, 0), "");
    }
}

}  // namespace
