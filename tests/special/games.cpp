// Games and 3D programs.
#include <gtest/gtest.h>

#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

const uint32_t red = 0xFF0000, blue = 0x0000FF, black = 0, more = tvkPictureHoldsMore;

std::vector<Sample> samples()
{
    // An entry that names one file has terms of its own: bars-565.pix carries 4 while its folder
    // carries 0.
    return {{"map", 0}, {"fpg", 0}, {"ffpg", 0}, Sample("mdl", 0).marked(more),
            {"m8", 0},  {"wal", 0}, {"wad", 0},  {"gaf", 0},
            {"fsh", 0}, {"cel", 0}, {"bdr", 0},  {"bdr/bars-565.pix", 4},
            {"xyz", 0}, {"ace", 2}, {"blp", 2}};
}

// Ties a file to one expected 2 by 2 picture: red and blue in the upper row, black at the start of
// the lower one. These spots expose swapped channels, swapped axes and an upside-down picture
// alike. The fourth pixel is not checked.
MadeFile square(const char* format, const char* name, const std::string& content)
{
    return {format, name, content, 2, 2, {{0, 0, red}, {1, 0, blue}, {0, 1, black}}};
}

std::string b3dFile()
{
    const auto field = [](uint32_t value) { return "\x0F" + be32(value); };
    // The length counts the stored bytes, not the unpacked ones: the third block below has 3 bytes
    // for 2 pixels.
    const auto block = [](int compression, const std::string& data) {
        return bytes({0, compression, 0}) + be32(uint32_t(data.size())) + data;
    };
    // Each block is one channel of one row. In the packed blocks 255, 0 means two zeros (257 - 255
    // = 2) and 1, 0, 255 means two literal bytes, so the upper row has red 255, 0, green 0, 0 and
    // blue 0, 255. The last three blocks are the black row. The \1 before "Bd" has to stay octal,
    // since a hexadecimal escape would swallow the B and the d as digits.
    return "AC4DBody\1BdTx" + be32(1) + field(0) + field(0) + field(4) + "\xC8" + be32(2) + "\1\1\2\1BdVx" +
           be32(0) + field(0) + field(0) + field(2) + field(2) + field(3) + block(0, bytes({255, 0})) +
           block(1, bytes({255, 0})) + block(1, bytes({1, 0, 255})) + repeated(block(0, zeros(2)), 3);
}

std::vector<MadeFile> textures()
{
    // Index 1 finds red at byte 3 of the palette and index 2 finds blue at byte 6; index 0 stays
    // black.
    const std::string indexes = bytes({1, 2, 0, 0}), rgb = bytes({255, 0, 0, 0, 0, 255}),
                      palette = placed(768, {{3, rgb}});
    // The frame is 24 bytes long and starts at byte 64 of the gaf file, so its row lies at 88.
    // Both numbers change with whatever is put before them.
    const std::string frame = le16(3) + le16(1) + le32(0) + bytes({249, 1}) + zeros(6) + le32(88) + le32(0);
    // In the fsh record, 20 << 8 is the distance to the attached palette: a header of 16 bytes and
    // 4 indexes. The rows of a.jig run from the bottom up, blue first, padded to 4 bytes, so its 8
    // zeros are the lower row.
    return {
        square("fmap", "a.map",
               placed(48, {{0, "m16\x1A\r\n"}, {8, le16(2) + le16(2)}}) + le16(1) + "spot" + le16(0xF800) +
                   le16(0x1F) + zeros(4)),
        MadeFile("gaf", "a.gaf",
                 le32(0x10100) + le32(2) + le32(0) + le32(16) + placed(40, {{0, "\1"}}) + le32(64) + le32(0) +
                     frame + le16(3) + bytes({3, 6, 252}),
                 3, 1, {{0, 0, red}, {2, 0, blue}})
            .marked(more),
        square("fsh", "attached.fsh",
               "SHPI" + le32(0) + le32(1) + "GIMXname" + le32(24) + le32(20 << 8 | 0x7B) + le16(2) + le16(2) +
                   zeros(8) + indexes + le32(0x24) + le16(3) + zeros(13) + rgb),
        square(
            "lif", "a.lif",
            placed(36, {{0, "WILLY 7"}, {8, le32(260)}, {16, le32(2) + le32(2) + le32(1)}, {32, le32(36)}}) +
                indexes + bytes({0, 0, 0, 255, 255, 0, 0, 255, 0, 0, 255, 255}) + zeros(1012)),
        square("cel", "own.cel", placed(32, {{0, "\x19\x91" + le16(2) + le16(2)}}) + palette + indexes),
        square("b3d", "a.b3d", b3dFile()),
        {"bdr",
         "short-header.pix",
         placed(50, {{0, be32(0x3D) + be32(0x15) + "\4" + be16(4) + be16(2) + be16(1)},
                     {38, be16(0x7C00) + be16(0x1F)}}),
         2,
         1,
         {{0, 0, 0xFF0000}, {1, 0, 0x0000FF}}},
        square("mtx", "a.mtx", le32(105) + le32(2) + le32(2) + le32(3) + le32(0) + rgb + zeros(6)),
        square("xyz", "a.xyz", "XYZ1" + le16(2) + le16(2) + zlibPacked(palette + indexes)),
        square("jig", "a.jig",
               placed(54, {{0, "JG"}, {18, "\2"}, {22, "\2"}, {28, "\x18"}}) + zeros(8) +
                   bytes({0, 0, 255, 255, 0, 0, 0, 0})),
    };
}

std::vector<MadeFile> wrappers()
{
    const std::string jpeg = commonFile("jpeg"), bmp = commonFile("bmp"), gif = commonFile("gif"),
                      tiff = commonFile("tiff");
    // The bmp begins at byte 95, the number stored just before its size; the gif follows directly
    // and is page 1. A longer name in the header would move both.
    const std::string ipg =
        "\5IPK01" + le32(0) + "\1a\2bc" + zeros(72) + le32(95) + le32(uint32_t(bmp.size())) + bmp + gif;
    std::string scrambled = bmp;
    // XOR with the same byte undoes itself, so a reader restores the header by repeating this
    // step. The bmp must have at least 78 bytes.
    for (size_t i = 0; i < 78; ++i)
        scrambled[i] ^= 0x0D;
    // Two wrappers drop the start of the JPEG, which the reader has to supply: jig2 lacks the 2
    // bytes of the opening marker, syj the 20 bytes of that marker and a plain JFIF segment. The
    // offsets in a TIFF count from its own start, so the second copy in a.eif decodes only if they
    // are taken from there.
    return {
        MadeFile("vob", "a.vob",
                 "Vue d'Esprit  Version 3.0     " + le16(1) + zeros(13 + 16) + le16(0) + zeros(8) + gif, 16,
                 16, {{2, 13, red}, {2, 2, blue}})
            .marked(more),
        wrapping("bum", "a.bum", bmp),
        wrapping("bif", "a.bif", "\xFA\xBA" + zeros(372) + jpeg),
        wrapping("ipg", "first.ipg", ipg).picture(0, 2).marked(more),
        wrapping("ipg", "second.ipg", ipg).picture(1, 2).marked(more),
        wrapping("ecc", "a.ecc", "ECCH" + zeros(4) + be16(0xFFFF) + zeros(36) + commonFile("png")),
        wrapping("eif", "a.eif", be32(0x7C3E2424) + be32(0x27582101) + zeros(22) + le16(2) + tiff + tiff)
            .picture(1, 2)
            .marked(more),
        wrapping("wzl", "a.wzl", scrambled),
        wrapping("jig2", "a.jig", "_Jigsaw Puzzle File_" + zeros(80) + jpeg.substr(2)),
        wrapping("syj", "a.syj", zeros(10) + jpeg.substr(20)),
    };
}

const SpecialCases games("Games", samples, textures), wrapped("GameWrappers", nullptr, wrappers);

TEST(Games, CutLibraryIsDamagedThoughItsFirstPictureIsWhole)
{
    // An entry has 64 bytes of header and 4 bytes of pixels, two of 16 bits. Cutting the second
    // entry to 66 bytes leaves it half its pixels, while the first stays whole.
    const std::string entry = zeros(52) + le32(2) + le32(1) + le32(0) + "rows";
    const Loaded found = loadedAs("a.fpg", "f16" + zeros(5) + entry + entry.substr(0, 66));
    EXPECT_EQ(found.result, tvkOk);
    // Equality also rules out the flag for further pictures.
    EXPECT_EQ(found.flags, tvkPictureIncomplete);
}

}  // namespace
