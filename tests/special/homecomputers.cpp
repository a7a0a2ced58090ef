// The 8-bit screens, RISC OS, the Amiga, and small formats of the PC.
#include <gtest/gtest.h>

#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

const uint32_t black = 0, white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;

std::vector<Sample> samples()
{
    // One file of the acorn folder is listed again, without the mark for further pictures.
    return {"zxscr",
            "msx2",
            Sample("acorn").ignoringAlpha().marked(tvkPictureHoldsMore),
            Sample("acorn/32-bits.acorn").ignoringAlpha(),
            Sample("info").ignoringAlpha().marked(tvkPicturePreview),
            "mag",
            "ript",
            "lss",
            "hrz"};
}

// Wraps data as a tape file. The end address comes before the start and is inclusive: 8160 bytes
// from 0xA000 end at 0xBFDF.
std::string oricTape(int start, const std::string& data)
{
    return "\x16\x16\x16\x24" + zeros(4) + be16(start + int(data.size()) - 1) + be16(start) +
           bytes("\0NAME\0") + data;
}

std::vector<MadeFile> eightBitScreens()
{
    // Byte 256 is the start of row 1, because the screen's rows are interleaved. The attribute
    // 0x4A has ink 2, red, and paper 1, blue, so only the set pixel at 0, 1 is red.
    const std::string zx = placed(6912, {{256, "\x80"}, {6144, "\x4A"}});
    // Each byte covers six pixels. 1 sets red ink and 20 blue paper; 0x60 draws its leftmost
    // pixel, at x 12, in ink. 12 is an attribute too and shows plain paper. The top bit of 0xE0
    // inverts both colours, giving cyan at 24 and yellow at 25. Row 1 is black again, as
    // attributes last for one row.
    const std::string oric = placed(8000, {{0, bytes({1, 20, 0x60, 12, 0xE0})}});
    const std::vector<Spot> oricSpots = {{0, 0, black}, {6, 0, blue},      {12, 0, red},      {13, 0, blue},
                                         {20, 0, blue}, {24, 0, 0x00FFFF}, {25, 0, 0xFFFF00}, {6, 1, black}};
    // Behind the 128 bytes of header, rows 0 and 1 lie 2048 bytes apart. The same 0x60 is read as
    // two, four or eight pixels, depending on the mode.
    const auto cpc = [](const char* mode) { return placed(16512, {{1, mode}, {128 + 2048, "\x60"}}); };
    // In a.sc2 the cell at x 16 names pattern 1, whose second row is byte 9. The colour byte 8192
    // + 9 gives it foreground 15 and background 8, so 16, 1 is light and 17, 1 red.
    return {
        {"zxscr", "a.scr", zx, 256, 192, {{0, 1, red}, {0, 0, blue}}},
        {"zxhob", "a.$c", placed(17, {{12, be16(6912)}}) + zx, 256, 192, {{0, 1, red}, {0, 0, blue}}},
        MadeFile("zxsna", "a.sna", placed(49179, {{27, zx}}), 256, 192, {{0, 1, 0xBF0000}, {0, 0, 0x0000BF}})
            .marked(tvkPicturePreview),
        {"msx2",
         "a.sc2",
         "\xFE" + le16(0) + le16(16383) + le16(0) +
             placed(14336, {{9, "\x80"}, {6144 + 2, "\1"}, {8192 + 9, "\xF8"}}),
         256,
         192,
         {{16, 1, 0xE0E0E0}, {17, 1, 0xE02020}, {8, 1, black}}},
        {"cpc", "0.cpc", cpc("MODE0"), 160, 200, {{0, 1, 0x00FFFF}, {1, 1, 0xFFFF00}, {0, 0, 0x00007F}}},
        {"cpc", "1.cpc", cpc("MODE1"), 320, 200, {{0, 1, 0x00007F}, {2, 1, 0xFFFF00}}},
        {"cpc", "2.cpc", cpc("MODE2"), 640, 200, {{0, 1, 0x00007F}, {2, 1, 0xFFFF00}}},
        {"hr", "a.hr", placed(19200, {{159, "\1"}}), 640, 240, {{639, 1, white}, {639, 0, black}}},
        {"ohir", "a.hir", oric, 240, 200, oricSpots},
        {"otap", "a.tap", oricTape(0xA000, oric + zeros(160)), 240, 200, oricSpots},
    };
}

// Writes a sprite of two rows, so rows must be a multiple of 8 bytes. Width in words and height
// are stored less one: 16 bytes give 1 and 1. Image and mask share the offset 44, the header's
// length, which means there is no mask.
std::string sprite(int firstBit, int lastBit, uint32_t mode, const std::string& rows)
{
    return le32(44 + uint32_t(rows.size())) + zeros(12) + le32(uint32_t(rows.size()) / 8 - 1) + le32(1) +
           le32(uint32_t(firstBit)) + le32(uint32_t(lastBit)) + le32(44) + le32(44) + le32(mode) + rows;
}

// The stored length includes the closing zero.
std::string amigaString(const std::string& text)
{
    return be32(uint32_t(text.size()) + 1) + text + zeros(1);
}

std::vector<MadeFile> desktops()
{
    // The first offset is 16 though the sprite lies at byte 12, since offsets count a leading word
    // that the file leaves out. Bits 4 of the first word to 3 of the second are 32 bits, or 8
    // pixels: B in 0xB0 is the first, 7 the last.
    const std::string sprites =
        le32(3) + le32(16) + le32(0) + sprite(4, 3, 12, le32(0xB0) + le32(7) + zeros(8)) +
        sprite(0, 31, 5 << 27 | 1, le16(0x1F) + le16(0x7C00) + le32(0)) + sprite(0, 31, 28, zeros(2000));
    // Two planes deep, but only the first is stored (1); the second is filled with ones (2). The
    // set pixel thus has colour 3, the others 2.
    const std::string image =
        zeros(4) + be16(3) + be16(2) + be16(2) + zeros(4) + bytes({1, 2}) + zeros(4) + be16(0x8000) + be16(0);
    const std::string icon = placed(78, {{0, be32(0xE3100001)}, {22, be32(1)}});
    const std::string withTexts = placed(78, {{0, be32(0xE3100001)}, {22, be32(1)}, {50, be32(1) + be32(1)}});
    // In text.info the picture in the strings must win over the planes. Its characters count from
    // '!': $ is width 3, # height 2 and !# two colours. The 12 before the strings is four bytes
    // for each of the two and four more.
    return {
        MadeFile("acorn", "first.acorn", sprites, 8, 2, {{0, 0, 0xDD0000}, {7, 0, black}, {0, 1, white}})
            .picture(0, 3),
        MadeFile("acorn", "second.acorn", sprites, 2, 2, {{0, 0, red}, {1, 0, blue}, {0, 1, black}})
            .picture(1, 3),
        MadeFile("info", "planes.info", icon + image, 3, 2, {{0, 0, 0x556699}, {1, 0, white}, {0, 1, white}})
            .marked(tvkPicturePreview),
        MadeFile("info", "text.info",
                 withTexts + image + amigaString("tool") + be32(12) +
                     amigaString("IM1=B$#!#\xD0\x60\xD3\x23\xCF") + amigaString("IM1=\x60"),
                 3, 2, {{0, 0, blue}, {1, 0, red}, {0, 1, red}})
            .marked(tvkPicturePreview),
    };
}

std::vector<MadeFile> pcFormats()
{
    // Columns 9 to 10 widen to the whole group of eight, 8 to 15, hence a width of 8. The offsets
    // count from this header: 32 bytes and a palette of 48 put the flags at 80.
    const std::string magHeader = zeros(4) + le16(9) + le16(5) + le16(10) + le16(6) + le32(80) + le32(81) +
                                  le32(2) + le32(83) + le32(2);
    const std::string sixBits = placed(48, {{3, bytes({63, 0, 0, 0, 0, 63})}});
    // The lss codes are nibbles, the low one first. 1 is a red pixel; a second 1 starts a run,
    // whose length 0 means 16 plus the next two nibbles, 2 and 3: 16 + 50 = 66. Then 2 is the blue
    // pixel 67. In a.hrz the value 200 exceeds six bits and is held at full brightness, while 21
    // becomes 0x55.
    return {
        {"mag",
         "a.mag",
         "MAKI02  " + zeros(23) + "text\x1A" + magHeader + placed(48, {{4, "\xFF"}, {8, "\xFF"}}) +
             bytes({0xC0, 0x01, 0x45, 0x12, 0}),
         8,
         2,
         {{0, 0, red}, {1, 0, blue}, {2, 0, black}, {4, 0, red}, {5, 1, blue}}},
        {"ript",
         "a.icn",
         le16(2) + le16(1) + bytes({0x80, 0, 0, 0x40}) + zeros(4),
         3,
         2,
         {{0, 0, 0x555555}, {1, 0, 0x0000AA}, {0, 1, black}}},
        {"epa",
         "bitmap.epa",
         "AWBM" + le16(3) + le16(2) + bytes({0x80, 0x40}) + zeros(6) + "RGB " + sixBits,
         3,
         2,
         {{0, 0, blue}, {1, 0, red}, {0, 1, black}}},
        {"epa",
         "cells.epa",
         placed(102, {{0, bytes({2, 1, 0, 0x1F})}, {4 + 15, "\x80"}}),
         16,
         14,
         {{8, 1, white}, {9, 1, 0x0000AA}, {0, 1, black}}},
        {"lss",
         "a.lss",
         le32(0x1413F33D) + le16(68) + le16(2) + sixBits + bytes({0x11, 0x20, 0x23, 0x00, 0x34}),
         68,
         2,
         {{66, 0, red}, {67, 0, blue}, {0, 1, black}}},
        {"hrz", "a.hrz", placed(184320, {{0, bytes({200, 0, 21})}}), 256, 240, {{0, 0, 0xFF0055}}},
        {"hru",
         "a.hru",
         written(
             "hru",
             Picture(tvkTypePalette, {{1, 2, 0}, {0, 0, 0}}).colours({{0, 0, 0}, {255, 0, 0}, {0, 0, 255}})),
         3,
         2,
         {{0, 0, red}, {1, 0, blue}, {0, 1, black}}},
    };
}

// The samples go with this set alone, so the other two do not repeat them.
const SpecialCases screenCases("EightBitScreens", samples, eightBitScreens);
const SpecialCases desktopCases("Desktops", nullptr, desktops);
const SpecialCases pcCases("PcFormats", nullptr, pcFormats);

TEST(OricTapes, OfProgramsAreRefused)
{
    // 9000 bytes would fill a screen of 8000, so a lack of data cannot be the reason for refusing.
    EXPECT_EQ(loadedAs("a.tap", oricTape(0x0501, zeros(9000))).result, tvkNotRecognised);
}

}  // namespace
