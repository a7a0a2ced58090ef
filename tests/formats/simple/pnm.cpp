/*
 * Gives pictures to write and files made by hand to the shared tests of formats, and adds two
 * tests of its own. The expected pixels show the reader's arithmetic: samples are scaled from the
 * file's own maximum to 255 and rounded down. The two tests at the end load whole files from
 * memory and look at what is told about them, not at pixels.
 */
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

void asText(TVK_SAVE_PARAMS& params)
{
    params.PnmAscii = 1;
}

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255};

// Some rows worked out: with a maximum of 100, 50 gives 50 * 255 / 100 = 127, and 101 stops at
// white. With 1023, the bytes 1 and 255 are 511, which gives 127. In the P7 file 0xE1 is 111 000
// 01 in bits, so red is 255, green 0 and blue 1 * 255 / 3 = 85.
const CaseRows rows(
    {
        {"pnm", tvkTypeBit, 3, 2},
        {"pnm", tvkTypeGrey},
        {"pnm", tvkTypeRgb, 1, 1},
        {"pbm", tvkTypeBit, 47, 33, 0, asText},
        {"pgm", tvkTypeGrey, 47, 33, 0, asText, 16},
        {"ppm", tvkTypeBgr, 47, 33, 0, asText, 256, tvkTypeRgb},
    },
    {
        {"pnm",
         "bits without blanks",
         "P1 3 #\n2 101\n0 1#\n0",
         tvkTypeBit,
         3,
         2,
         {black, white, black, white, black, white}},
        {"pnm",
         "too bright, no end of line",
         "P2 2 1 100 50 101",
         tvkTypeGrey,
         2,
         1,
         {{127, 127, 127, 255}, white}},
        {"pnm",
         "levels up to 15",
         "P5\n3 1\n15\n" + bytes({15, 7, 0}),
         tvkTypeGrey,
         3,
         1,
         {white, {119, 119, 119, 255}, black}},
        {"pnm",
         "samples of 16 bits",
         "P6 1 1 65535 " + bytes({1, 255, 2, 0, 3, 0}),
         tvkTypeRgb,
         1,
         1,
         {{1, 2, 3, 255}}},
        {"pnm",
         "samples of 10 bits",
         "P5 2 1 1023 " + bytes({3, 255, 1, 255}),
         tvkTypeGrey,
         2,
         1,
         {white, {127, 127, 127, 255}}},
        {"pnm",
         "two pictures",
         "P4 1 1 \x80P4 1 1 \x80",
         tvkTypeBit,
         1,
         1,
         {black},
         false,
         tvkPictureHoldsMore},
        {"p7",
         "thumbnail",
         "P7 332\n#END_OF_COMMENTS\n2 1 255\n" + bytes({0xE1, 0x1C}),
         tvkTypePalette,
         2,
         1,
         {{255, 0, 85, 255}, {0, 255, 0, 255}}},
    });

TEST(Pnm, TellsTheDepthAndTheFirstComment)
{
    // The six bytes are one pixel, as samples take two bytes once the maximum is above 255; 4095
    // is 2^12 - 1, hence 12 bits.
    const MemoryFile file("P6 #one\n1 1 #two\n4095 " + std::string(6, '\0'));
    TVK_FILEINFO info;
    ASSERT_EQ(tvkFileInformation(file.path().c_str(), -1, tvkLoadComments, &info), tvkOk);
    EXPECT_STREQ(info.Comment, "one\n");
    EXPECT_EQ(info.BitsPerComponent, 12);
    EXPECT_EQ(info.ComponentsPerPixel, 3);
    tvkFileInformationFree(&info);
}

// Such files often hold numbers that are no levels.
TEST(Pnm, KeepsDeepSamplesOfWhichLittleIsSeen)
{
    // Samples are first + x * step with x up to 63: the dark picture reaches 9450 and still passes
    // as a picture, while the distances end at 5540 and are flagged.
    const struct {
        const char* what;
        int first, step;
        uint32_t flags;
    } table[] = {{"a picture", 20000, 400, 0},
                 {"a dark picture", 0, 150, 0},
                 {"numbers of things", 0, 1, tvkPictureHoldsMore},
                 {"distances", 500, 80, tvkPictureHoldsMore},
                 {"the same from white on", 65000, 5, tvkPictureHoldsMore}};
    const int width = 64;
    for (const auto& row : table) {
        std::string content = "P5 64 1 65535 ";
        for (int x = 0; x < width; ++x)
            content += be16(row.first + x * row.step);
        Picture picture;
        TVK_FILEINFO info;
        ASSERT_EQ(tvkLoad(MemoryFile(content).path().c_str(), &picture, nullptr, &info), tvkOk);
        EXPECT_EQ(info.PictureFlags, row.flags) << row.what;
        tvkFileInformationFree(&info);
    }
}

}  // namespace
