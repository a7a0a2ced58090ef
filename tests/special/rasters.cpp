// Paint programs: plain rasters, formats with side files, and common formats behind another header.
#include "tests/special/cases.h"

namespace {

// The colours are written as 0xRRGGBB, the form in which the spots below give what a pixel must
// show.
const uint32_t red = 0xFF0000, blue = 0x0000FF, black = 0;

std::vector<Sample> samples()
{
    return {"pzl", "ilab", "pfs"};
}

// Two rows of three indexes, and the palettes and spots that go with them.
const std::string indexes = bytes({1, 2, 0, 0, 0, 0});
// The 768 bytes are 256 colours of three bytes. Offset 3 is colour 1, red, and offset 6 is colour
// 2, blue; the others stay black, so the indexes 1, 2, 0 give the three spots.
const std::string palette = placed(768, {{3, bytes({255, 0, 0, 0, 0, 255})}});
const std::vector<Spot> spots = {{0, 0, red}, {1, 0, blue}, {0, 1, black}};

std::vector<MadeFile> plainRasters()
{
    // The same colours with components up to 63, which the reader has to widen to 255. In
    // planes.rix the first 48 bytes are 16 colours, and 0x80 in the first plane with 0x40 in the
    // second gives pixel 0 index 1 and pixel 1 index 2.
    const std::string sixBits = placed(768, {{3, bytes({63, 0, 0, 0, 0, 63})}});
    // The literal goes through bytes() because it holds zeros; converted to a string directly, it
    // would end at the first one.
    const std::string alpha = bytes("\xFF\xFF\0\1\x64\0\0\0\3\0") + le16(3) + le16(2) + le16(8) + le16(1);
    const std::string alphaColours = zeros(60) + le16(2) + palette.substr(0, 9);
    const std::string hsi = "mhwanh" + be16(4) + be16(3) + be16(2) + be16(3) + zeros(8);
    // In a.hf the floats 2, 0.5, -1 and NaN become 255, 127, 0 and 0: values are cut to 0..1 and
    // NaN is black. In packed.bmp each row has its length before it: 2 copies the three bytes 1,
    // 2, 0, and 254 repeats 0 three times. In second-rows.raw the row of ones would show red at
    // (0, 1) if it were taken for the second row of the picture.
    return {
        {"rix", "bytes.sc2", "RIX3" + le16(3) + le16(2) + bytes({0xAF, 0}) + sixBits + indexes, 3, 2, spots},
        {"rix", "planes.rix",
         "RIX3" + le16(3) + le16(2) + bytes({0xAB, 4}) + sixBits.substr(0, 48) + bytes({0x80, 0x40}) +
             zeros(6),
         3, 2, spots},
        {"pzl", "a.pzl", be32(3) + be32(2) + zeros(1) + palette + indexes, 3, 2, spots},
        {"ilab", "a.b_w", "B&W256" + be16(3) + be16(2) + indexes, 3, 2, {{1, 0, 0x020202}, {1, 1, black}}},
        {"pfs",
         "a.art",
         le16(0) + le16(3) + le16(0) + le16(2) + bytes({0x80, 0}),
         3,
         2,
         {{0, 0, 0xFFFFFF}, {0, 1, black}}},
        {"bob", "a.bob", le16(3) + le16(2) + palette + indexes, 3, 2, spots},
        {"qdv", "a.qdv", be16(3) + be16(2) + "\xFF" + palette + indexes, 3, 2, spots},
        {"lcel", "a.cel", le16(2) + le16(2) + le32(0) + le16(0x7C00) + le16(0x1F), 2, 2, spots},
        {"hf",
         "a.hf",
         le32(2) + le32(0x40000000) + le32(0x3F000000) + le32(0xBF800000) + le32(0x7FC00000),
         2,
         2,
         {{0, 0, 0xFFFFFF}, {1, 0, 0x7F7F7F}, {0, 1, black}, {1, 1, black}}},
        {"abmp", "stored.bmp", alpha + le16(0) + alphaColours + indexes, 3, 2, spots},
        {"abmp", "packed.bmp", alpha + le16(1) + alphaColours + bytes({4, 0, 2, 1, 2, 0, 2, 0, 254, 0}), 3, 2,
         spots},
        {"hsi", "a.raw", hsi + zeros(10) + palette.substr(0, 9) + indexes, 3, 2, spots},
        MadeFile("hsi", "second-rows.raw",
                 hsi + be16(1) + zeros(8) + palette.substr(0, 9) + bytes({1, 2, 0, 1, 1, 1, 0, 0, 0}), 3, 2,
                 spots)
            .marked(tvkPictureHoldsMore),
    };
}

std::vector<MadeFile> withSideFiles()
{
    const std::string kips = "DFIMAG00" + le16(2) + le16(3) + zeros(20) + indexes;
    // There are four bytes to a colour: offset 4 is the first byte of colour 1, and offset 9 the
    // second byte of colour 2, so blue is stored second.
    const std::string entries = placed(1024, {{4, "\xFF"}, {9, "\xFF"}});
    // The black a.b.pal would spoil the spots if it were preferred to a.b.KPL, whose tables of 256
    // bytes start at 32: 33 is red of colour 1, 290 blue of colour 2. In parted.img the length 12
    // is followed by "3 2 3", not by 123.
    return {
        MadeFile("kps", "a.b.kps", kips, 3, 2, spots)
            .beside("a.b.KPL", placed(800, {{33, "\xFF"}, {290, "\xFF"}}))
            .beside("a.b.pal", zeros(1024)),
        MadeFile("kps", "no-extension", kips, 3, 2, spots).beside("no-extension.pal", entries),
        {"kps", "alone.kps", kips, 3, 2, {{1, 0, 0x020202}}},
        MadeFile("kps", "short.kps", kips, 3, 2, {})
            .beside("short.pal", zeros(8))
            .marked(tvkPictureIncomplete),
        {"img", "parted.img",
         "SCMI   1AT      123 2 3       CM       9" + palette.substr(0, 9) + "PD       6" + indexes, 3, 2,
         spots},
        {"img", "records.img",
         "SCMI   1AT      14   3   2   3..CM       9" + palette.substr(0, 9) + "PD       6" + indexes, 3, 2,
         spots},
        MadeFile("img", "planes.img", "   3   2   \n", 3, 2, spots)
            .beside("planes.r", placed(6, {{0, "\xFF"}}))
            .beside("planes.g", zeros(6))
            .beside("planes.b", placed(6, {{1, "\xFF"}}))
            .marked(tvkPictureHoldsMore),
        MadeFile("q0", "a.q0", placed(18, {{0, "\xFF"}, {5, "\xFF"}}), 3, 2, spots)
            .beside("a.fal", "F_ALL(V1.00)\r\n3 2 0 0\r\n"),
    };
}

std::vector<MadeFile> wrappedCodecs()
{
    const std::string jpeg = commonFile("jpeg"), bmp = commonFile("bmp");
    const std::string flash = "\x09\x43\x22\x13" + be16(3) + be16(2);
    // Each wrapper must lead to the right start: in a.car the 9 counts "SN", the number itself and
    // three dots. In a.bga the bitmap starts at 14, but its pixel offset counts from the start of
    // the whole file, hence 14 + 54.
    return {
        wrapping("car", "a.car", "SN" + le32(9) + "..." + commonFile("png")),
        wrapping("esmp", "a.pix", "ESM Software PIX file" + jpeg),
        wrapping("til", "a.til", "QDB" + zeros(5) + jpeg),
        wrapping("pxa", "a.pxa", placed(45800, {{0, "Pixia"}}) + jpeg).marked(tvkPicturePreview),
        wrapping("lvp", "a.lvp", placed(101, {{4, "LView Pro Image File"}}) + jpeg),
        wrapping("sif", "a.sif", "SIF" + zeros(7) + jpeg),
        wrapping("fi", "jpeg.fi", placed(598, {{0, flash + be16(2)}}) + jpeg),
        {"fi", "zlib.fi",
         flash + be16(3) + zeros(4) + be16(3) + zeros(4) +
             zlibPacked(palette.substr(0, 9) + indexes + zeros(2)),
         3, 2, spots},
        wrapping("bga", "a.bga",
                 "BA" + le32(40) + zeros(8) + bmp.substr(0, 10) + le32(14 + 54) + bmp.substr(14)),
        wrapping("bms", "a.bms", "BMSWinPlay" + zeros(6) + bmp),
        wrapping("cart", "a.art", placed(60, {{0, "II\3\1"}}) + commonFile("tiff")),
    };
}

const SpecialCases plain("PlainRasters", samples, plainRasters);
const SpecialCases side("SideFiles", nullptr, withSideFiles);
const SpecialCases wrapped("WrappedCodecs", nullptr, wrappedCodecs);

}  // namespace
