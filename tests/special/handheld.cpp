// Telephones, calculators and organisers.
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"
#include "tests/support/samples.h"

namespace {

const uint32_t black = 0, white = 0xFFFFFF;

std::vector<Sample> samples()
{
    return {{"nlm", 0}, {"nol", 0}, {"ngg", 0}, {"otb", 0}, {"grob", 0}, {"ti", 0}, {"cip", 0}};
}

std::vector<MadeFile> madeFiles()
{
    const std::vector<Spot> dot = {{0, 0, black}, {1, 0, white}, {0, 1, white}};
    // The pixels lie directly behind the record's 26 bytes, which is the offset stored at 8.
    const std::string record = placed(26, {{8, be32(26)}, {22, be16(3) + be16(2)}});
    // The list at byte 76 places the records at 94 and 124, that is 94 + 26 + 4 bytes of pixels.
    // Setting byte 21 to 1 marks the second record as packed; both must give the same dot.
    const std::string teal = placed(94, {{64, "TlPt"}, {76, be16(2) + be32(94) + be32(0) + be32(124)}}) +
                             record + bytes({0x80, 0, 0, 0}) + std::string(record).replace(21, 1, "\1") +
                             bytes({0, 0x80, 5, 0});
    // Literals with zero bytes go through bytes(), because a plain conversion to std::string stops
    // at the first zero. In a.ngg only the digit 1 is black, so the 2 must come out white. In
    // a.pgc one literal byte and 19 runs of 101 zeros make 1920 bytes, which is 240 * 64 / 8, the
    // size a.pgf stores unpacked.
    return {
        {"ngg", "a.ngg", bytes("NCG\0\1\0\2\0\2\0") + zeros(6) + "1200", 2, 2, dot},
        {"grob", "a.gro", "%%HP: T(3);\nGROB 3 2\n1000", 3, 2, dot},
        {"grob", "applet.gro", "HP39BinB\2.." + bytes({0x1E, 0x2B, 0x30, 1, 0, 2, 0, 0x30, 0, 0, 1, 0}), 3, 2,
         dot},
        {"of",
         "a.GRO2",
         "HPHP49-C" + bytes({0x1E, 0x2B, 0x30, 1, 0, 2, 0, 0x60, 0, 0, 0x13, 0}),
         3,
         2,
         {{0, 0, black}, {1, 0, white}, {2, 0, 0xAAAAAA}}},
        {"g16",
         "a.g16",
         bytes("HPHP49-C\x2C\x2A\0\0\0GR16") + bytes({2, 0, 0x30, 0, 0, 0x0F, 0x10, 0}),
         3,
         2,
         {{0, 0, black}, {1, 0, white}, {0, 1, 0xEEEEEE}}},
        {"ti", "a.82i", placed(74 + 756, {{0, "**TI82**"}, {70, le16(758)}, {74, "\x80"}}), 96, 63, dot},
        MadeFile("teal", "stored.pdb", teal, 3, 2, dot).picture(0, 2),
        MadeFile("teal", "coded.pdb", teal, 3, 2, dot).picture(1, 2),
        {"mklg", "a.pdb", placed(246, {{64, "MkLG"}, {120, "\x80"}}), 72, 14, dot},
        {"mkcf", "a.pdb", placed(470, {{64, "MkCF"}, {218, "\x80"}}), 72, 28, dot},
        {"gpb",
         "a.img",
         placed(128, {{0, "M"}, {5, le16(3) + le16(2) + "\1"}, {13, "\2"}}) + bytes({3, 0, 1, 0}),
         3,
         2,
         {{0, 0, white}, {1, 0, 0x555555}, {0, 1, black}}},
        {"pgc", "a.pgc", "PG\1\1\x80" + repeated(bytes({128 + 101, 0}), 19), 240, 64, dot},
        {"pgf", "a.pgf", placed(1920, {{0, "\x80"}}), 240, 64, dot},
        {"cip", "a.cip", "<CiscoIPPhoneImage>\n <WIDTH>3</WIDTH>\n <Height>2</Height>\n <Data>0c\n FF</Data>",
         3, 2, dot},
    };
}

const SpecialCases cases("Handhelds", samples, madeFiles);

TEST(Grob, StacksPlanesWhenAsked)
{
    SKIP_WITHOUT_SAMPLES();
    const std::string path = samplePath("special/grob/two-planes.gro");
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    // Loaded offers no way to set this, so the test calls tvkLoad itself. It comes after the
    // defaults, which would overwrite it.
    params.GrobBpp = 2;
    Picture picture;
    // Ends the test on failure, before an unread picture is compared.
    ASSERT_EQ(tvkLoad(path.c_str(), &picture, &params, nullptr), tvkOk);
    // The expected greys are in a PNG beside the sample, named after it, and must match exactly.
    EXPECT_EQ(difference(Loaded(path + ".grey.png").picture, picture, 0), "");
}

}  // namespace
