/*
 * Checks bitmaps in both directions. The first rows give pictures to write with various settings,
 * the others give files put together byte by byte with the pixels they must show. Two tests follow
 * that save a picture, load it again and allow for what the file cannot hold: fine steps of colour
 * in one, transparency in the other.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

typedef std::string Bytes;

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}
void os2(TVK_SAVE_PARAMS& params)
{
    params.Os2Header = 1;
}

// With a header of 40 bytes. The table holds colours or masks.
Bytes file(int width, int height, int bits, uint32_t compression, const Bytes& table, const Bytes& pixels)
{
    // These fields add up to the 40 bytes that the first one states. A negative height wraps
    // around in the cast, and the reader must take it to mean that the top row comes first.
    const Bytes header = le32(40) + le32(uint32_t(width)) + le32(uint32_t(height)) + le16(1) + le16(bits) +
                         le32(compression) + Bytes(12, '\0') + le32(uint32_t(table.size() / 4)) + le32(0);
    // The pixels start after 14 + 40 bytes and the table, so two colours of four bytes put them at
    // 62. The size of the file stays 0, which the reader has to accept.
    return "BM" + le32(0) + le32(0) + le32(uint32_t(54 + table.size())) + header + table + pixels;
}

Bytes withPixelsAt(uint32_t place, Bytes file)
{
    // The place of the pixels is the field at byte 10, after the two letters and two numbers of
    // four bytes.
    return file.replace(10, 4, le32(place));
}

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, red = {255, 0, 0, 255};
const Bytes blackAndRed = le32(0) + le32(0xFF0000);

// Rows run from the bottom up. One red pixel is drawn, then the jump leads from x = 1 to x = 2 in
// the row above. Of the nine red pixels there only one fits, and the other eight must not spill
// over. Pixels jumped over get colour 0, black.
const Bytes jump = bytes({1, 1, /* right and up */ 0, 2, 1, 1, /* beyond the end */ 9, 1, 0, 1});
// Red and green have ten bits, blue has six. In 0x3FF00200 red is full, green is 0 and blue is 32
// of 63, which gives 129.
const Bytes wideMasks = le32(0x3FF00000) + le32(0xFFC00) + le32(0x3F0);
// Spells DXT1 as bytes in a file. The zeros in the texture below move its block to byte 74, though
// the header says 54. The byte 0x24 holds the numbers 0, 1 and 2 from its low bits up, and number
// 2 is two thirds red, 170.
const uint32_t dxt1 = 0x31545844;
// Two colours of a texture, then the numbers of the pixels: both, and a mixture of them.
const Bytes texture = Bytes(74 - 54, '\0') + le16(0xF800) + le16(0) + bytes({0x24, 0, 0, 0});

const CaseRows rows(
    {
        {"bmp", tvkTypeBit, 3, 2},
        {"bmp", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"bmp", tvkTypePalette, 47, 33, 0, {}, 16},
        {"bmp", tvkTypeRgb, 1, 1},
        {"bmp", tvkTypeRgba},
        {"bmp", tvkTypePalette, 47, 33, 0, coded},
        {"bmp", tvkTypePalette, 300, 3, 0, coded, 5},
        {"bmp", tvkTypePalette, 47, 33, 0, os2},
        {"bmp", tvkTypeRgb, 47, 33, 0, os2},
    },
    {
        {"bmp",
         "runs with a jump",
         file(3, 2, 8, 1, blackAndRed, jump),
         tvkTypePalette,
         3,
         2,
         {black, black, red, red, black, black}},
        {"bmp",
         "top row first, no padding at the end",
         file(1, -2, 24, 0, {}, bytes({0, 0, 255, 0, 255, 255, 255})),
         tvkTypeRgb,
         1,
         2,
         {red, white}},
        {"bmp",
         "pixels that claim to lie where the palette is",
         withPixelsAt(54, file(2, 1, 8, 0, blackAndRed, bytes({0, 1, 0, 0}))),
         tvkTypePalette,
         2,
         1,
         {black, red}},
        {"bmp",
         "pixels without a place",
         withPixelsAt(0, file(1, 1, 24, 0, {}, bytes({0, 0, 255, 0}))),
         tvkTypeRgb,
         1,
         1,
         {red}},
        {"bmp",
         "colours of ten and six bits",
         file(1, 1, 32, 3, wideMasks, le32(0x3FF00200)),
         tvkTypeRgba,
         1,
         1,
         {{255, 0, 129, 255}}},
        {"bmp",
         "a spare byte that is no alpha",
         file(1, 1, 32, 3, le32(0xFF000000) + le32(0xFF0000) + le32(0xFF00), le32(0xFF000007)),
         tvkTypeRgba,
         1,
         1,
         {red}},
        {"bmp",
         "texture",
         file(3, 1, 32, dxt1, {}, texture),
         tvkTypeRgba,
         3,
         1,
         {red, black, {170, 0, 0, 255}}},
        {"bmp",
         "texture that claims 16 bits",
         file(3, 1, 16, dxt1, {}, texture),
         tvkTypeRgba,
         3,
         1,
         {red, black, {170, 0, 0, 255}}},
    });

TEST(Bmp, WritesWordsOfSixteenBits)
{
    Picture picture, found;
    paint(&picture, tvkTypeRgb, 5, 3);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("bmp565"));
    const MemoryFile file;
    ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, nullptr, nullptr), tvkOk);
    // Five bits leave steps of about 8, so a level can come back up to 7 away.
    EXPECT_EQ(difference(picture, found, 7), "");
}

TEST(Bmp, LaysTransparentPixelsOverWhiteInFilesWithoutAlpha)
{
    // Both pixels are black, one wholly clear and one with an alpha of 200. Over white they become
    // 255 and 255 - 200 = 55.
    const Picture picture(tvkTypeRgba, {{0, 0, 0, 0, 0, 0, 0, 200}});
    for (const char* const format : {"bmp565", "bmp"}) {
        SCOPED_TRACE(format);
        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        params.Format = int16_t(tvkFormatGetIndex(format));
        os2(params);
        const MemoryFile file;
        uint32_t lost = 0;
        ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params, &lost), tvkOk);
        // The loss must be reported although the save succeeds, and nothing else may be reported
        // with it.
        EXPECT_EQ(lost, uint32_t(tvkPartTransparency));
        Picture found;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, nullptr, nullptr), tvkOk);
        // Green is compared because it has six bits in a word of 16, so its steps of about 4 suit
        // the tolerance.
        for (const auto& [x, level] : {std::pair(0, 255), {1, 55}})
            EXPECT_NEAR(colourAt(found, x, 0)[1], level, 4) << x;
    }
}

}  // namespace
