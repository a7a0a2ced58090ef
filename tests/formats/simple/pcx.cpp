/*
 * Builds PCX files, and DCX files that hold several of them, and checks where the colours are
 * taken from: the table behind the rows, the header, or fixed ones when the header's are of no
 * use. Others of the tests save pictures and load them again, cut the colour table short, or
 * announce more pages than they add.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}

// The header always comes to 128 bytes, with the planes at 65, the bytes of a row at 66 and the
// last column and row instead of the size. `rowBytes` must fit in a byte, as its high byte is
// fixed at 0.
std::string file(int version, int width, int height, int bits, int planes, int rowBytes,
                 const std::string& rest)
{
    return bytes({10, version, 1, bits}) + le32(0) + le16(width - 1) + le16(height - 1) +
           std::string(53, '\0') + bytes({planes, rowBytes, 0}) + std::string(60, '\0') + rest;
}

// The header's own colours start at byte 16. They are replaced in place, so that the length of the
// header stays the same.
std::string withPalette(std::string whole, const std::string& start)
{
    return whole.replace(16, start.size(), start);
}

const Colour black = {0, 0, 0, 255}, blue = {0, 0, 170, 255};
// The mark 12 and 256 colours, 769 bytes in all. Only colour 1 is not black.
const std::string colours = bytes({12, 0, 0, 0, 0, 0, 170}) + std::string(3 * 254, '\0');

// A byte from 0xC0 on is a run: 0xC3, 1 gives three pixels of 1, which here reach into the second
// row. In the DCX case the first page takes 128 + 2 bytes, so the second starts at 146. The
// colours at its end must not be given to the first page, which stays grey. In the last case 255
// is the number of a screen colour in its upper four bits, 15 for white, and not an amount of red.
const CaseRows rows(
    {
        {"pcx", tvkTypeBit, 3, 2},
        {"pcx", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"pcx", tvkTypePalette, 47, 33, 0, {}, 5},
        {"pcx", tvkTypeRgb, 1, 1},
        {"pcx", tvkTypePalette, 47, 33, 0, coded},
        {"pcx", tvkTypeRgb, 47, 33, 0, coded},
        {"dcx", tvkTypePalette, 47, 33, 0, coded, 16},
    },
    {
        {"pcx",
         "a run over two rows, colours behind a gap",
         file(5, 2, 2, 8, 1, 2, bytes({0xC3, 1, 0, 0, 0, 0}) + colours),
         tvkTypePalette,
         2,
         2,
         {blue, blue, blue, black}},
        {"pcx",
         "few colours behind the rows",
         file(5, 2, 1, 4, 1, 2, bytes({0x10, 0, 12, 9, 9, 9, 1, 2, 3}) + std::string(3 * 14, '\0')),
         tvkTypePalette,
         2,
         1,
         {{1, 2, 3, 255}, {9, 9, 9, 255}}},
        {"dcx",
         "a page without colours before another one",
         le32(987654321) + le32(16) + le32(16 + 130) + le32(0) + file(5, 1, 1, 8, 1, 2, bytes({7, 0})) +
             file(5, 13, 1, 8, 1, 14, bytes({0xCE, 1}) + colours),
         tvkTypeGrey,
         1,
         1,
         {{7, 7, 7, 255}}},
        {"pcx",
         "planes without colours",
         file(3, 2, 1, 1, 4, 2, bytes({0x40, 0, 0xC6, 0})),
         tvkTypePalette,
         2,
         1,
         {black, blue}},
        {"pcx",
         "planes whose colours are left-over memory",
         withPalette(file(4, 2, 1, 1, 3, 2, bytes({0x40, 0, 0xC4, 0})), bytes({60, 26, 2, 2, 0, 0})),
         tvkTypePalette,
         2,
         1,
         {black, blue}},
        {"pcx",
         "white by its number on the oldest screens",
         withPalette(file(5, 2, 1, 1, 1, 2, bytes({0x40, 0})), bytes({255})),
         tvkTypeBit,
         2,
         1,
         {black, {255, 255, 255, 255}}},
    });

TEST(Pcx, AdmitsThatColoursAreMissing)
{
    const std::string whole = saved({"pcx", tvkTypePalette});
    // Cuts into the 769 bytes of colours at the end while the rows stay whole. Loading must report
    // an error and not make up the missing colours.
    const MemoryFile file(whole.substr(0, whole.size() - 100));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("pcx"));
    Picture picture;
    EXPECT_EQ(tvkLoad(file.path().c_str(), &picture, &params, nullptr), tvkReadError);
}

// Three pages are announced and two added, and the file must count two. The pages differ in type
// and size, so the second cannot be mistaken for the first.
TEST(Dcx, CountsThePagesThatCame)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("dcx"));
    const MemoryFile file;
    tvkPageFile* pages;
    ASSERT_EQ(tvkFileCreate(&pages, file.path().c_str(), 3, &params), tvkOk);
    Picture expected, first, found;
    paint(&first, tvkTypePalette, 20, 9, 16);
    paint(&expected, tvkTypeRgb, 30, 9);
    EXPECT_EQ(tvkFileAddPicture(pages, &first, nullptr), tvkOk);
    EXPECT_EQ(tvkFileAddPicture(pages, &expected, nullptr), tvkOk);
    ASSERT_EQ(tvkFileClose(pages), tvkOk);

    TVK_LOAD_PARAMS wanted;
    tvkDefaultLoadParams(&wanted);
    wanted.ImageWanted = 1;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &wanted, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 2);
    EXPECT_EQ(difference(expected, found, 0), "");
    tvkFileInformationFree(&info);
}

}  // namespace
