/*
 * Builds small Atari picture files byte by byte and passes them, with the folder names of real
 * files, to the shared tests. Each made entry gives a format, a file name, the content, the
 * expected size and some expected pixels. The SpecialCases objects at the end keep only pointers
 * to the table functions, which run inside tests, when the strings and spot lists they share are
 * already initialised. Several formats reuse colourWords and firstWords, so a change to either
 * alters all of those files at once.
 */
#include "tests/special/cases.h"

namespace {

const uint32_t black = 0, white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;

std::vector<Sample> samples()
{
    return {"degas", "neo", "artdir", "dali", "tiny", "doodle", "stad", "zzrough", "spu",
            "spc",   "sps", "gfaray", "crg",  "esm",  "iim",    "bld",  "trup"};
}

// Sixteen big-endian palette words: entry 1 at offset 2 is 0x700, red, and entry 2 at offset 4 is
// 0x007, blue. The rest stay 0, black.
const std::string colourWords = placed(32, {{2, be16(0x700) + be16(0x007)}});
// The first words of two interleaved planes. 0x8000 in plane 0 gives pixel 0 index 1, and 0x4000
// in plane 1 gives pixel 1 index 2, hence red and then blue.
const std::string firstWords = be16(0x8000) + be16(0x4000);
const std::vector<Spot> redAndBlue = {{0, 0, red}, {1, 0, blue}, {2, 0, black}, {0, 1, black}};
const std::vector<Spot> blackDot = {{0, 0, black}, {1, 0, white}, {0, 1, white}};

std::vector<MadeFile> screens()
{
    const std::string screen = placed(32000, {{0, firstWords}}), dot = placed(32000, {{0, "\x80"}});
    // PackBits runs: a control byte n above 128 repeats the next byte 257 - n times, so these give
    // 40 and 39 zeros. In a.pc1 two planes take a literal byte and 39 zeros; the other 200 * 4 - 2
    // = 798 planes are empty.
    const std::string emptyPlane = bytes({257 - 40, 0}), restOfPlane = bytes({257 - 39, 0});
    return {
        {"degas", "a.pc1",
         bytes({0x80, 0}) + colourWords + bytes({0, 0x80}) + restOfPlane + bytes({0, 0x40}) + restOfPlane +
             repeated(emptyPlane, 798),
         320, 200, redAndBlue},
        {"degas",
         "white-on-black.pi3",
         be16(2) + be16(0x776) + zeros(30) + dot,
         640,
         400,
         {{0, 0, white}, {1, 0, black}}},
        {"neo", "a.neo", placed(128, {{4, colourWords}}) + screen, 320, 200, redAndBlue},
        {"neo", "tt.neo",
         be32(0xBABE0007) + placed(512, {{2, be16(0xF00) + be16(0x00F)}}) + placed(153600, {{0, firstWords}}),
         320, 480, redAndBlue},
        {"artdir", "a.art", screen + placed(512, {{64, colourWords}, {287, "\2"}}), 320, 200, redAndBlue},
        {"dali", "a.sd1", placed(128, {{6, be16(0xF00) + be16(0x00F)}}) + screen, 640, 200, redAndBlue},
        {"doodle", "a.doo", dot, 640, 400, blackDot},
        {"tiny", "a.tny",
         "\4" + zeros(4) + colourWords + be16(10) + be16(4) + bytes({255, 0}) + be16(3999) + "\1" + be16(1) +
             zeros(1) + be16(11999) + be16(0x8000) + be16(0) + be16(0x4000) + be16(0),
         640, 200, redAndBlue},
        {"stad",
         "a.pac",
         "pM86" + bytes({1, 0, 2, 2, 0x80, 1}) + repeated(bytes({1, 255}), 125),
         640,
         400,
         {{0, 1, black}, {0, 2, white}, {8, 0, white}}},
        {"zzrough", "a.rgh",
         "(c)SOME.BODY33\r\n" + colourWords + "\1" + std::string(32, char(250)) + firstWords + zeros(128),
         320, 200, redAndBlue},
    };
}

// The whole first plane is set, and entry 1 is red, then blue, then black in every line.
std::vector<MadeFile> manyColours()
{
    const std::vector<Spot> spots = {
        {4, 0, black}, {4, 1, red}, {5, 1, blue}, {164, 199, blue}, {165, 199, black}};
    const std::string screen = repeated(be16(0xFFFF) + zeros(6), 4000);
    const std::string packed = repeated(bytes({258 - 40, 255}), 199) + repeated(bytes({258 - 120, 0}), 199);
    // One line is three masks, each followed by its colours. Bit 1 announces entry 1; bit 15
    // brings no colour word. That makes 10 bytes a line, 1990 in all.
    const std::string masked = repeated(be16(0x8002) + be16(0x700) + be16(2) + be16(0x007) + be16(0), 199);
    const std::string smooshed = repeated(bytes({40 - 3, 255}), 199) + repeated(bytes({120 - 3, 0}), 199);
    // A bit stream: a 14-bit mask, then 9 bits for each colour. A line needs 23 + 23 + 14 = 60
    // bits, so 15 bytes hold two lines.
    const std::string palettes =
        repeated(bytes({0x80, 0x03, 0x81, 0, 0, 0x1C, 0, 0x08, 0, 0x38, 0x10, 0, 0x01, 0xC0, 0}), 100) + "\1";
    return {
        {"spu", "a.spu", screen + repeated(placed(96, {{2, be16(0x700)}, {34, be16(0x007)}}), 199), 320, 200,
         spots},
        {"spc", "a.spc", "SP" + zeros(2) + be32(796) + be32(1990) + packed + masked, 320, 200, spots},
        {"sps", "a.sps", "SP" + zeros(2) + be32(796) + be32(1501) + smooshed + palettes, 320, 200, spots},
        {"gfaray",
         "a.sul",
         "sul\r\n1\r\n" + screen + repeated(placed(92, {{0, be16(0x007)}, {62, be16(0x700)}}), 200),
         320,
         200,
         {{44, 0, black}, {44, 1, red}, {45, 1, blue}, {204, 199, blue}, {205, 199, black}}},
    };
}

std::vector<MadeFile> paintPrograms()
{
    const std::vector<Spot> whiteDot = {{0, 0, white}, {1, 0, black}, {0, 1, black}};
    const std::vector<Spot> twoRows = {{0, 0, red}, {0, 1, blue}};
    return {
        {"ish", "a.ish", placed(512, {{20, be16(2)}, {24, be16(3)}}) + placed(6, {{0, "\xFF"}}), 3, 2,
         whiteDot},
        {"crg", "a.crg",
         placed(42, {{0, "CALAMUSCRG"}, {20, be32(17) + be32(2)}, {32, "\1"}}) + bytes({0, 0x80, 0x84, 0}),
         17, 2, blackDot},
        {"aurora", "a.sim", zeros(4) + le16(1) + le16(2) + bytes({0, 0, 255, 0, 255, 0, 0, 0}), 1, 2,
         twoRows},
        {"art",
         "a.art",
         be32(0xDEB88BED) + zeros(8) + be32(1) + be32(2) + bytes({255, 0, 0, 0, 0, 255, 255, 9}),
         1,
         2,
         {{0, 0, red}, {0, 1, blue, 9}}},
        {"esm", "a.esm",
         placed(812, {{0, "TMS" + zeros(1) + be16(812) + be16(1) + be16(2) + be16(4)},
                      {37, "\xFF"},
                      {36 + 514, "\xFF"}}) +
             "\x10\x20",
         1, 2, twoRows},
        {"iim", "a.iim",
         "IS_IMAGE" + be16(5) + be16(72) + be16(1) + be16(2) + be32(0x11FF0000) + be32(0x110000FF), 1, 2,
         twoRows},
        {"bld", "stored.bld", be16(8) + be16(1) + bytes({0x80, 0, 0, 0}), 9, 2, blackDot},
        {"bld", "packed.bld", be16(-8) + be16(1) + bytes({0x80, 0, 2}), 9, 2, blackDot},
        {"trup", "a.trp", "TRUP" + be16(1) + be16(2) + be16(0xF800) + be16(0x1F), 1, 2, twoRows},
        {"pcp", "a.pcp", be16(8) + be16(1) + zeros(2) + "\x80" + zeros(5), 9, 2, whiteDot},
        {"bsg", "a.bsg", le16(9) + le16(2) + "\x80" + zeros(3), 9, 2, whiteDot},
    };
}

// Only this family has real files. The null in the other two leaves out their Samples and
// CutSamples tests.
const SpecialCases screenCases("Atari", samples, screens);
const SpecialCases colourCases("AtariManyColours", nullptr, manyColours);
const SpecialCases paintCases("AtariPaint", nullptr, paintPrograms);

}  // namespace
