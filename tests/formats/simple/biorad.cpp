/*
 * Builds small biorad files in memory and checks that their samples become the right grey levels,
 * both for a single picture and for one chosen from a stack.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

std::string file(int width, int height, int pictures, int byteFormat, const std::string& samples)
{
    // The header takes 76 bytes and the samples follow at once. A byteFormat of 0 goes with
    // samples of two bytes.
    return le16(width) + le16(height) + le16(pictures) + std::string(8, '\0') + le16(byteFormat) +
           std::string(38, '\0') + le16(12345) + std::string(20, '\0') + samples;
}

const Colour dark = {1, 1, 1, 255}, light = {200, 200, 200, 255};

// Only the high byte of a word counts, without rounding: 0x1FF gives 1 and 0xC800 gives 200.
const CaseRows rows({{"biorad", tvkTypeGrey}, {"biorad", tvkTypeGrey, 3, 2, 0, {}, 16}},
                    {{"biorad",
                      "words",
                      file(2, 1, 2, 0, le16(0x1FF) + le16(0xC800) + le32(0)),
                      tvkTypeGrey,
                      2,
                      1,
                      {dark, light}}});

TEST(Biorad, ReadsEachPictureOfAStack)
{
    const MemoryFile file(::file(1, 1, 3, 0, le16(0) + le16(0) + le16(0xC800)));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("biorad"));
    // Counted from 0, so 2 is the last of three.
    params.ImageWanted = 2;
    Picture picture;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, &params, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 3);
    EXPECT_EQ(colourAt(picture, 0, 0), light);
    tvkFileInformationFree(&info);
}

}  // namespace
