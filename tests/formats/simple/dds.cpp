/*
 * Checks textures, mostly from files built byte by byte. One helper writes the plain header, and a
 * second adds the longer one that names the pixels by number. The rows pair such files with the
 * pixels they must show, and the tests after them cover the faces of a cube, kinds of pixels that
 * must be declined, and the filling up of sizes when writing.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

typedef std::string Bytes;

// The rows fill this by position, so the order of the fields matters. What a row leaves out stays
// 0: without an alpha mask the pixels must come out opaque.
struct Masks {
    uint32_t red = 0, green = 0, blue = 0, alpha = 0;
    uint32_t flags = 0;  // what they mean
};

// With a name of four letters or, without one, masks.
Bytes file(int width, int height, const Bytes& name, int bits, const Masks& masks, const Bytes& pixels,
           int levels = 1, uint32_t faces = 0)
{
    // After the four letters come 124 bytes of header, so the pixels start at byte 128. Height
    // stands before width. A name must have exactly four letters, or all later fields shift.
    return "DDS " + le32(124) + le32(0x20007) + le32(uint32_t(height)) + le32(uint32_t(width)) + le32(0) +
           le32(0) + le32(uint32_t(levels)) + Bytes(44, '\0') + le32(32) + le32(masks.flags) +
           (name.empty() ? le32(0) : name) + le32(uint32_t(bits)) + le32(masks.red) + le32(masks.green) +
           le32(masks.blue) + le32(masks.alpha) + le32(0x1000) + le32(faces) + Bytes(12, '\0') + pixels;
}

Bytes numbered(int format, const Bytes& pixels)
{
    // The name DX10 announces 20 more bytes before the pixels: the number of the format and four
    // fields, left at 0 here.
    return file(2, 1, "DX10", 0, {}, le32(uint32_t(format)) + Bytes(16, '\0') + pixels);
}

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, clear = {85, 85, 85, 0};
// Each pixel takes three bits, from the low end up. The 8 is binary 001000, so the first pixel
// takes value 0, which is 255, and the second takes value 1, which is 0.
const Bytes alphas = bytes({255, 0, 8, 0, 0, 0, 0, 0});                 // 255 and 0
// The numbers in 0x0D are 1, 3 and 0 from the low bits up. As the first colour is not greater than
// the second, number 3 is transparent in DXT1. DXT3 and DXT5 mix it instead, two thirds of the way
// to white, 170, and take alpha from their own block.
const Bytes colours = le16(0) + le16(0xFFFF) + bytes({0x0D, 0, 0, 0});  // white, clear in DXT1, black ...

// Narrow channels are stretched to the full range: four bits of 1 give 17, and 15 gives 255. In
// the byte 0x1F the low half is grey and the high half alpha, hence white with an alpha of 17. The
// array holds two pictures, so its row expects the first one and the flag for more.
const CaseRows rows(
    {
        {"dds", tvkTypeRgba, 64, 32, 40},
        {"dds", tvkTypeRgb, 1, 1, 8, {}, 256, tvkTypeRgba},
    },
    {
        {"dds",
         "DXT1 with a transparent colour",
         file(3, 1, "DXT1", 0, {}, colours),
         tvkTypeRgba,
         3,
         1,
         {white, {170, 170, 170, 0}, black}},
        {"dds",
         "DXT3",
         file(2, 1, "DXT2", 0, {}, bytes({0x1F, 0, 0, 0, 0, 0, 0, 0}) + colours),
         tvkTypeRgba,
         2,
         1,
         {white, {170, 170, 170, 17}}},
        {"dds", "DXT5", numbered(77, alphas + colours), tvkTypeRgba, 2, 1, {white, {170, 170, 170, 0}}},
        {"dds", "one channel", numbered(80, alphas), tvkTypeGrey, 2, 1, {white, black}},
        {"dds",
         "two channels",
         numbered(83, alphas + bytes({0, 255, 0, 0, 0, 0, 0, 0})),
         tvkTypeRgb,
         2,
         1,
         {{255, 0, 0, 255}, black}},
        {"dds",
         "numbered pixels",
         numbered(28, bytes({1, 2, 3, 4, 5, 6, 7, 8})),
         tvkTypeRgba,
         2,
         1,
         {{1, 2, 3, 4}, {5, 6, 7, 8}}},
        {"dds",
         "unused fourth byte",
         file(1, 1, "", 32, {0xFF0000, 0xFF00, 0xFF}, bytes({3, 2, 1, 0})),
         tvkTypeRgba,
         1,
         1,
         {{1, 2, 3, 255}}},
        {"dds",
         "words with alpha",
         file(2, 1, "", 16, {0x7C00, 0x3E0, 0x1F, 0x8000}, le16(0xFC00) + le16(0x1F)),
         tvkTypeRgba,
         2,
         1,
         {{255, 0, 0, 255}, {0, 0, 255, 0}}},
        {"dds",
         "grey and alpha in one byte",
         file(2, 1, "", 8, {0x0F, 0, 0, 0xF0, 0x20001}, bytes({0xF0, 0x1F})),
         tvkTypeRgba,
         2,
         1,
         {black, {255, 255, 255, 17}}},
        {"dds",
         "an array",
         file(1, 1, "DX10", 0, {}, le32(80) + le32(3) + le32(0) + le32(2) + le32(0) + alphas + alphas),
         tvkTypeGrey,
         1,
         1,
         {white},
         false,
         tvkPictureHoldsMore},
        {"dds", "grey", file(2, 1, "", 8, {255}, bytes({0, 255})), tvkTypeGrey, 2, 1, {black, white}},
    });

TEST(Dds, ReadsEachFaceOfACube)
{
    // Faces of 2 x 2 pixels, each with a smaller copy.
    const auto face = [](int level) { return Bytes(4, char(level)) + '\x7F'; };
    // A face takes four bytes and its smaller copy one, so the third face starts at byte 10 of the
    // pixels. 0x1C00 has three bits set, one for each face present. The :: is needed because the
    // variable hides the function of the same name.
    const MemoryFile file(::file(2, 2, "", 8, {}, face(10) + face(20) + face(30), 2, 0x1C00));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.ImageWanted = 2;
    Picture picture;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &picture, &params, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 3);
    EXPECT_EQ(colourAt(picture, 1, 1), (Colour{30, 30, 30, 255}));
    tvkFileInformationFree(&info);
}

TEST(Dds, DeclinesWhatWouldBeNoise)
{
    // 1026 bytes leave room for 256 colours of four bytes and two indexes, so the file is not
    // declined for being too short.
    const Bytes indexes = file(2, 1, "", 8, {0, 0, 0, 0, 0x20}, Bytes(1026, '\1'));
    for (const Bytes& content :
         {indexes, numbered(98, alphas + colours), file(2, 1, "UYVY", 0, {}, alphas)}) {
        const MemoryFile file(content);
        TVK_FILEINFO info;
        EXPECT_EQ(tvkFileInformation(file.path().c_str(), tvkFormatGetIndex("dds"), 0, &info), tvkDeclined);
        // The text must be there although the call failed.
        EXPECT_STREQ(info.ErrorText, "DDS : Unknown Type!");
    }
}

TEST(Dds, FillsUpToPowersOfTwo)
{
    const WriterCase row = {"dds", tvkTypeRgb, 100, 6};
    const MemoryFile file(saved(row));
    Picture picture, found;
    paint(&picture, row.type, row.width, row.height);
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, nullptr, nullptr), tvkOk);
    // Each side grows to the next power of two by itself: 100 to 128 and 6 to 8.
    ASSERT_EQ(found.Width, 128);
    ASSERT_EQ(found.Height, 8);
    EXPECT_EQ(colourAt(found, 99, 5)[3], 255);
    // Column 100 and row 6 are the first ones added. They must be transparent even though the
    // picture written had no alpha, while the last pixel of the picture itself, at 99 and 5, stays
    // opaque.
    EXPECT_EQ(colourAt(found, 100, 0)[3], 0);
    EXPECT_EQ(colourAt(found, 0, 6)[3], 0);
}

}  // namespace
