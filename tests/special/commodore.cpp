/*
 * Describes Commodore pictures as memory dumps, packed files and printer graphics, each made by
 * placing a few telling bytes in a file of zeros. The multicolour and hires helpers take the
 * offsets at which a format keeps its bitmap, screen and colours, so that one set of expected
 * pixels serves many layouts. The tables reach the shared tests through the SpecialCases objects
 * near the end, which call them only when a test runs. A separate test checks that near misses in
 * size or address are not recognised.
 */
#include <gtest/gtest.h>

#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

const uint32_t black = 0, white = 0xFFFFFF;

// The case for ferrari.fp2 replaces that of its folder, so it repeats ignoringAlpha and adds 4 odd
// pixels. The folder's own case is still needed to list the file.
std::vector<Sample> samples()
{
    return {"koa",
            "rpm",
            "cipt",
            "a64",
            "sar",
            "vid",
            "pi",
            "cism",
            "rp",
            "pmg",
            "gig",
            "hed",
            "ciph",
            "gih",
            "ocp",
            "dd",
            "gg",
            "jj",
            "ami",
            "fgs",
            "hir",
            "prx",
            Sample("bfli").ignoringAlpha(),
            Sample("gun").ignoringAlpha(),
            Sample("fp2").ignoringAlpha(),
            Sample("fp2/ferrari.fp2").ignoringAlpha().withOddPixels(4)};
}

// The second line of the second cell shows the background, the screen's two colours and the colour RAM.
const std::vector<Spot> fourColours = {
    {8, 0, 0x352879}, {9, 1, 0x352879}, {10, 1, white}, {13, 1, 0x68372B}, {15, 1, 0x70A4B2}};

// The offsets count from the start of the file, including the 2 bytes of the load address.
MadeFile multicolour(const char* format, size_t size, int address, size_t bitmap, size_t screen,
                     size_t colourRam, size_t background, const char* name = nullptr)
{
    const std::string file = placed(size, {{0, le16(address)},
                                           {bitmap + 9, "\x1B"},
                                           {screen + 1, "\x12"},
                                           {colourRam + 1, "\xF3"},
                                           {background, "\xF6"}});
    // The temporary string behind c_str lives until the return value is built, and MadeFile copies
    // the name into a string of its own.
    return {format, name ? name : (std::string("a.") + format).c_str(), file, 320, 200, fourColours};
}

MadeFile hires(const char* format, const char* name, size_t size, int address, size_t bitmap, size_t screen)
{
    // The set bit at x 8 takes the screen's high nibble, 1, white; the clear bits beside it take
    // the low nibble, 14, 0x6C5EB5.
    const std::string file = placed(size, {{0, le16(address)}, {bitmap + 9, "\x80"}, {screen + 1, "\x1E"}});
    return {format, name, file, 320, 200, {{8, 1, white}, {9, 1, 0x6C5EB5}}};
}

// Several dumps share a size and differ in address: cipt and gig are both 10003 bytes, at 0x4000
// and 0x6000. The gig file has no extension either, so its name gives no hint.
std::vector<MadeFile> screens()
{
    // An address and 8192 bytes with one dot at x 8, y 1. Shorter formats take the part they need
    // with substr.
    const std::string oneBit = placed(8194, {{0, le16(0x2000)}, {2 + 9, "\x80"}});
    const std::vector<Spot> whiteDot = {{8, 1, white}, {9, 1, black}, {8, 0, black}};
    // A packed koala dump whose gaps are runs of 99 or 111 zeros. 10 + 71 * 111 + 110 = 8001 puts
    // 0x12 in the screen's cell 1, 9 * 111 further 3 lands at 9001, and 10 * 99 + 8 further 6
    // lands at 10000. The runs are parameters because gg stores value before count and ami count
    // before value.
    const auto koala = [](const std::string& gap99, const std::string& gap111) {
        return zeros(9) + "\x1B" + repeated(gap111, 71) + zeros(110) + "\x12" + repeated(gap111, 9) + "\3" +
               repeated(gap99, 10) + zeros(8) + "\6";
    };
    return {
        multicolour("koa", 10008, 0x4400, 2, 8002, 9002, 10002),
        multicolour("p64", 10050, 0x1800, 2050, 1026, 2, 2049),
        multicolour("drz", 10051, 0x5800, 2050, 1026, 2, 10050),
        multicolour("cdu", 10277, 0x7EEF, 275, 8275, 9275, 10275),
        multicolour("fpt", 10004, 0x4000, 2, 8002, 9002, 10002),
        multicolour("dol", 10242, 0x5800, 2050, 1026, 2, 2026),
        multicolour("cwg", 10007, 0x8000, 2, 8002, 9002, 10002),
        multicolour("che", 20482, 0x8000, 2, 16898, 18434, 20479),
        {"mil",
         "a.mil",
         placed(10022, {{0, le16(0x18DC)}, {2022 + 9, "\x1B"}, {23, "\x12"}, {1023, "\3"}}),
         320,
         200,
         {{9, 1, 0x6C6C6C}, {10, 1, white}, {15, 1, 0x70A4B2}}},
        multicolour("rpm", 10006, 0x6000, 2, 8002, 9002, 10002),
        multicolour("cipt", 10003, 0x4000, 2, 8002, 9002, 10002, "a.ipt"),
        multicolour("a64", 10242, 0x4000, 2, 8194, 9218, 10241),
        multicolour("sar", 10018, 0x7800, 1026, 2, 9218, 1010),
        multicolour("vid", 10050, 0x5800, 2050, 1026, 2, 2026),
        multicolour("pi", 10242, 0xA000, 2, 8194, 9218, 8066),
        multicolour("cism", 10218, 0x3C00, 1026, 9218, 2, 9217, "a.ism"),
        multicolour("gig", 10003, 0x6000, 2, 8002, 9002, 10002, "no-extension"),
        multicolour("ocp", 10018, 0x2000, 2, 8002, 9018, 9003),
        multicolour("pmg", 9332, 0x3F8E, 116, 8308, 8119 - 1, 8116),
        {"rp",
         "a.rp",
         placed(10242, {{0, le16(0x5C00)}, {1026 + 9, "\x1B"}, {9218, "\1\3"}}),
         320,
         200,
         {{9, 1, black}, {15, 1, 0x70A4B2}}},
        hires("cish", "a.ish", 9194, 0x4000, 2, 8194),
        hires("hed", "a.hed", 9218, 0x2000, 2, 8194),
        hires("ciph", "a.iph", 9002, 0x4000, 2, 8002),
        hires("dd", "a.dd", 9344, 0x5C00, 1026, 2),
        {"gih", "a.gih", le16(0x6000) + oneBit.substr(2, 8000), 320, 200, {{8, 1, black}, {9, 1, white}}},
        {"fgs", "a.fgs", oneBit.substr(0, 8002), 320, 200, whiteDot},
        {"hir", "a.hir", oneBit.substr(0, 8002), 320, 200, whiteDot},
        {"mon", "a.mon", oneBit, 320, 200, whiteDot},
        {"gcd", "a.gcd", oneBit, 320, 200, whiteDot},
        {"gg", "a.gg", le16(0x6000) + koala(bytes({0xFE, 0, 99}), bytes({0xFE, 0, 111})), 320, 200,
         fourColours},
        {"ami", "a.ami", le16(0x4000) + koala(bytes({0xC2, 99, 0}), bytes({0xC2, 111, 0})), 320, 200,
         fourColours},
        {"jj",
         "a.jj",
         le16(0x5C00) + repeated(bytes({0xFE, 0x10, 128}), 8) + "\x80" + repeated(bytes({0xFE, 0, 250}), 32),
         320,
         200,
         {{0, 0, white}, {1, 0, black}}},
    };
}

std::vector<MadeFile> flexibleLines()
{
    // Two frames are blended, the second one pixel to the right. Colour 2 alone shows at x 8, both
    // at x 9 and colour 6 alone at x 10.
    const std::vector<Spot> interlaced = {
        {0, 0, black}, {8, 1, 0x780000}, {9, 1, 0x780078}, {10, 1, 0x000078}};
    return {
        {"bfli",
         "a.fli",
         placed(17474, {{0, le16(0x3B00)},
                        {9, "\6"},
                        {1282 + 1024 + 3, "\x20"},
                        {9474 + 1, "\x70"},
                        {9474 + 25, "\x40"}}),
         320,
         200,
         {{0, 1, 0xBBBBBB}, {2, 1, 0x664400}, {4, 1, 0x0000AA}, {24, 1, 0x880000}, {4, 0, black}}},
        {"bfli",
         "a.bfli",
         placed(33795, {{0,
                         "\xFF\x3B"
                         "b"},
                        {3 + 9216 + 8192 + 1003, "\x20"},
                        {33795 - 192 + 24, "\x40"}}),
         320,
         400,
         {{24, 200, 0x880000}}},
        {"gun", "a.gun",
         placed(33603, {{0, le16(0x4000)},
                        {1002, "GUNPAINT (JZ) "},
                        {1027, "\x20"},
                        {8194 + 9, "\x40"},
                        {17410 + 1025, "\x60"},
                        {25602 + 9, "\x40"}}),
         320, 200, interlaced},
        {"fp2",
         "a.fun",
         "\xF0\x3F"
         "FUNPAINT (MT) \1\x77" +
             repeated(bytes({0x77, 255, 0x55}), 132),
         320,
         200,
         {{0, 0, 0x007800}, {1, 0, 0x00F000}}},
    };
}

std::vector<MadeFile> printing()
{
    // The dot is in the second byte of the second row, so 0x80 stands at row length + 1 in the
    // plain bitmaps: 12 for rows of 11 bytes, 7 for rows of 6.
    const std::vector<Spot> blackDot = {{8, 1, black}, {9, 1, white}, {8, 0, white}};
    // Only the last record is there: 8 zeros, a pattern of 8 bytes, 9 x 127 + 121 zeros.
    const std::string record =
        bytes({136, 0, 65, 0, 0x80}) + zeros(6) + repeated(bytes({255, 0}), 9) + bytes({249, 0, 0});
    return {
        {"pm", "clip.pm", placed(8 + 52 * 12, {{0, bytes("PwX\0\x34\0\xB4")}, {8 + 13, "\x80"}}), 88, 52,
         blackDot},
        {"psa", "a.psa", placed(574, {{2 + 12, "\x80"}}), 88, 52, blackDot},
        {"psa", "a.psb", placed(272, {{2 + 7, "\x80"}}), 48, 45, blackDot},
        {"nsr",
         "no-extension",
         placed(39 + 16, {{0, bytes({0, 0xA0, 0, 0, 2, 9, 4, 14, 1})}, {39 + 3, "\x80"}}),
         16,
         8,
         {{8, 1, white}, {8, 0, black}}},
        {"prx", "a.pg", "P" + bytes({2, 20}) + zeros(10) + bytes({0x9B, 9, 0, 0x80, 0x9B, 0, 0, 0x9B, 54, 0}),
         160, 16, blackDot},
        {"prx", "a.bs", "B\x9B" + le16(9) + bytes({0, 0x80, 0x9B}) + le16(7990) + zeros(1), 320, 200,
         blackDot},
        {"prx", "stored.bs", placed(8001, {{0, "\1"}, {10, "\x80"}}), 320, 200, blackDot},
        {"geo",
         "a.geo",
         placed(762,
                {{21, "\1\7"}, {254 + 75, "Paint Image"}, {508 + 88, bytes({1, int(record.size()) + 1})}}) +
             record,
         640,
         720,
         {{8, 705, black}, {9, 705, white}, {8, 1, white}}},
        {"god",
         "a.4bt",
         "GOD1" + bytes({0, 0, 2, 1, 0xAD, 36, 0, 0x1F, 0xAD, 27, 0x44}),
         16,
         8,
         {{8, 1, 0x0000AA}, {9, 1, white}, {8, 0, black}, {15, 7, 0x880000}}},
    };
}

const SpecialCases screenCases("Commodore", samples, screens);
const SpecialCases lineCases("CommodoreFli", nullptr, flexibleLines);
const SpecialCases printCases("CommodorePrinting", nullptr, printing);

// Each line changes one thing against 10003 bytes at 0x6000: first a byte too many, then another
// address. The .koa extension alone must not be enough.
TEST(CommodoreDumps, NeedTheirSizeAndAddress)
{
    EXPECT_EQ(loadedAs("a.koa", placed(10004, {{0, le16(0x6000)}})).result, tvkNotRecognised);
    EXPECT_EQ(loadedAs("a.koa", placed(10003, {{0, le16(0x6800)}})).result, tvkNotRecognised);
}

}  // namespace
