// The writers of scientific formats, and of those of telephones and calculators.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/save.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"
#include "tests/support/samples.h"

namespace {

short save(const char* format, const std::string& path, const TVK_BITMAP& picture)
{
    // The defaults come first, since they would overwrite a format set before them.
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    return tvkSave(path.c_str(), &picture, &params);
}

TEST(ScienceWriters, WriteWhatIsReadBack)
{
    const struct {
        const char *format, *name;
        int type, colours;
    } cases[] = {{"fits", "a.fts", tvkTypeGrey, 256},    {"rad", "a.rad", tvkTypeRgb, 0},
                 {"arcib", "a.hdr", tvkTypeGrey, 256},   {"arcib", "a.hdr", tvkTypeBit, 2},
                 {"arcib", "a.hdr", tvkTypePalette, 16}, {"ngg", "a.ngg", tvkTypeBit, 2},
                 {"nol", "a.nol", tvkTypeBit, 2},        {"grob", "a.gro", tvkTypeBit, 2},
                 {"ti", "a.92i", tvkTypeBit, 2}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        Picture picture;
        paint(&picture, row.type, 47, 33, row.colours);
        Folder folder;
        ASSERT_EQ(save(row.format, folder.path(row.name), picture), tvkOk);
        EXPECT_EQ(difference(picture, Loaded(folder.path(row.name)).picture, 0), "");
        // Linux lets /dev/full be opened but fails its writes for lack of space, so the writer has
        // to notice errors after a successful opening.
        EXPECT_EQ(save(row.format, "/dev/full", picture), tvkDiskFull);
    }
}

TEST(ScienceWriters, WriteTheBytesThatOthersExpect)
{
    // Index 0 becomes a set bit in the files below: 0, 1, 1 is stored as 0x80 and 1, 1, 0 as 0x20.
    const Picture dots(tvkTypeBit, {{0, 1, 1}, {1, 1, 0}}), levels(tvkTypeGrey, {{0, 128, 255}, {1, 2, 3}});
    EXPECT_EQ(written("csv", levels), "0, 128, 255\n1, 2, 3\n");
    EXPECT_EQ(written("otb", dots), bytes({0, 3, 2, 1, 0x80, 0x20}));
    EXPECT_EQ(written("nlm", dots), "NLM " + bytes({1, 2, 0, 3, 2, 1, 0x80, 0x20}));
    // The 7 counts the bytes from the height to 0xDF. The last two are the sum of all before them
    // here, low byte first: 7 + 2 + 3 + 0x80 + 0x20 + 0xDF = 0x018B.
    EXPECT_EQ(written("ti", dots).substr(86), bytes({0, 7, 0, 2, 0, 3, 0x80, 0x20, 0xDF, 0x8B, 1}));
    EXPECT_EQ(written("fits", levels).size(), 2u * 2880);

    Picture fourLevels(tvkTypeGrey, {{0, 1, 2, 3}});
    fourLevels.ColorUsed = 4;
    // Numbers are stored low half byte first. After the prologue come the size 0x13 (19 half
    // bytes), the height 2 and the width 4. The height is doubled because four levels take two
    // planes: 3 marks pixels 0 and 1, 5 marks pixels 0 and 2, so black has both bits.
    EXPECT_EQ(written("grob", fourLevels),
              "HPHP48-E" + bytes({0x1E, 0x2B, 0x30, 1, 0, 2, 0, 0x40, 0, 0, 3, 5}));
}

TEST(ScienceWriters, WriteAGrobAsTheCalculatorDid)
{
    SKIP_WITHOUT_SAMPLES();
    const std::string path = samplePath("special/grob/screen.gro");
    EXPECT_EQ(written("grob", Loaded(path).picture).substr(8), readFile(path).substr(8));
}

TEST(ScienceWriters, RefuseSizesThatWouldWrap)
{
    // Each size is just past its field: 256 for a byte, 65536 for two bytes, 100 x 656 = 65600
    // bytes for ti, and 512 x 2048 = 0x100000 half bytes for the five digits of grob. As the
    // folder does not exist, tvkWrongSize also shows that the size is checked before the file is
    // opened.
    const struct {
        const char* format;
        int width, height;
    } cases[] = {{"otb", 256, 1},   {"nlm", 1, 256},  {"ngg", 65536, 1},
                 {"nol", 1, 65536}, {"ti", 800, 656}, {"grob", 2048, 2048}};
    for (const auto& row : cases) {
        Picture picture;
        paint(&picture, tvkTypeBit, row.width, row.height, 2);
        EXPECT_EQ(save(row.format, "/nowhere/file", picture), tvkWrongSize) << row.format;
    }
}

}  // namespace
