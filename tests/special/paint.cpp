// Paint programs and workstations: run-length codes, text, quadtrees and fixed layouts.
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

const uint32_t black = 0, white = 0xFFFFFF, red = 0xFF0000, blue = 0x0000FF;
const std::vector<Spot> blackDot = {{0, 0, black}, {1, 0, white}, {0, 1, white}};
// The opposite of blackDot, for formats in which a set bit or a high value is white.
const std::vector<Spot> whiteDot = {{0, 0, white}, {1, 0, black}, {0, 1, black}};
// For pictures whose first column is red above blue; most of them are 1 by 2, so that a row is a
// single pixel.
const std::vector<Spot> twoRows = {{0, 0, red}, {0, 1, blue}};

std::vector<Sample> samples()
{
    return {
        "mac", "cut", "msp", "pic", "gem", "cmu", "face", "atk", "mgr", "mrf", Sample("411").meanBelow(16)};
}

std::string gem(const std::string& rows)
{
    // The 8 is the header's length in 16-bit words, 16 bytes. The 2 is the pattern length, on
    // which the pattern runs in the rows depend.
    return be16(1) + be16(8) + be16(1) + be16(2) + be16(85) + be16(85) + be16(40) + be16(4) + rows;
}
// Row 0 is the literal byte 0x80 and a run of 4 zero bytes, together 40 pixels. 0, 0, 255, 3 then
// repeats the next row three times. That row has the pattern 0x40, 0 twice and one byte of ones
// (0x81), so 17 is black and 18 white in row 1, and 39 is black in row 3.
const std::string gemRows = bytes({0x80, 1, 0x80, 4, 0, 0, 255, 3, 0, 2, 0x40, 0, 0x81});

std::vector<MadeFile> runLengths()
{
    // Both row lengths are zero, so the rows must be found from their codes: 2 literal bytes, then
    // a run of 3. Without a palette the greys are stretched until the largest value, 200, is white
    // and 100 is 0x7F. In a.pal an entry of six bytes does not cross a block of 512: the first
    // block has 78 entries behind its header, the others 85. So index 100 is entry 22 of the
    // second block and 200 is entry 37 of the third.
    const std::string halo = le16(3) + le16(2) + le16(0) + bytes({0, 0, 2, 200, 100, 0, 0, 0, 0x83, 0, 0});
    // 0x11 means one bit a pixel and one further plane, so indexes go up to 3. The palette turns
    // index 1 into colour 4, red, and index 2 into colour 1, blue.
    const std::string pictor = le16(0x1234) + le16(8) + le16(2) + zeros(4) + "\x11" + zeros(2) + le16(2) +
                               le16(16) + placed(16, {{1, "\4\1"}});
    const std::string cad =
        placed(38, {{0, "CAD/camera image 1.0\x1A"}, {28, be16(24) + be16(2)}, {35, "\2"}});
    // In a.mac a code of 257 - n repeats the next byte n times: one literal byte and 71 zeros fill
    // the 72 bytes of row 0. The second row of a.msp has length 0 and is white. Each block of
    // a.pic is a plane, bottom row first, and its size counts the 5 bytes of its header: 5 + 2 =
    // 7. The 7 that starts the codes of the second block is its run marker. In runs.ppp a run of
    // 2000000000 pixels meets a picture of four and has to stop at its end.
    return {
        {"mac", "a.mac",
         placed(640, {{1, "\4name"}, {65, "PNTGABCD"}}) + bytes({0, 0x80, 257 - 71, 0}) +
             repeated(bytes({257 - 72, 0}), 719),
         576, 720, blackDot},
        {"cut", "grey.cut", halo, 3, 2, {{0, 0, white}, {1, 0, 0x7F7F7F}, {0, 1, black}}},
        MadeFile("cut", "a.cut", halo, 3, 2, {{0, 0, red}, {1, 0, blue}})
            .beside("a.pal",
                    placed(2048, {{0, "AH\xE3"}, {1024 + 37 * 6, "\xFF"}, {512 + 22 * 6 + 4, "\xFF"}})),
        {"msp", "a.msp",
         "LinS" + le16(24) + le16(2) + zeros(24) + le16(5) + le16(0) + bytes({1, 0x7F, 0, 2, 0xFF}), 24, 2,
         blackDot},
        {"pic",
         "a.pic",
         pictor + le16(2) + le16(7) + le16(2) + bytes({9, 0, 0x80}) + le16(11) + le16(2) +
             bytes({7, 7, 0, 1, 0, 0, 0x40}),
         8,
         2,
         {{0, 0, 0xAA0000}, {1, 0, 0x0000AA}, {0, 1, black}}},
        {"gem",
         "a.img",
         gem(gemRows),
         40,
         4,
         {{0, 0, black}, {1, 0, white}, {1, 3, black}, {17, 1, black}, {18, 1, white}, {39, 3, black}}},
        {"cp8",
         "a.cp8",
         bytes("\0C\0P\0"
               "8") +
             be16(3) + be16(3) + zeros(6) + bytes({1, 100, 0x43, 0x87, 1, 0x82, 0x06, 0xC3, 255}),
         3,
         3,
         {{0, 0, 0x646464},
          {1, 0, 0x6B6B6B},
          {2, 0, 0x636363},
          {0, 1, 0x646464},
          {1, 1, 0x626262},
          {2, 1, 0x636363},
          {0, 2, white}}},
        {"cadc",
         "a.img",
         cad + bytes({0xC1, 0x80, 9, 1, 0, 5, 4, 0x83, 5}),
         24,
         2,
         {{0, 0, white}, {1, 0, black}, {23, 0, white}, {0, 1, black}}},
        {"lwi", "a.lwi",
         placed(55, {{2, "Copyright_lightWork_Design_Limited:LightWorkImage"}}) +
             bytes({19, 1, 1, 1, 1, 5, 1, 1, 1}) + be32(1) + be32(2) + zeros(9) + be32(0x7FFFFFF) +
             zeros(14) + bytes({0, 255, 0, 0, 9, 0, 0, 255}),
         1, 2, twoRows},
        {"ppp", "plain.ppp", "Punk 1 1 2 0 0 0\n255 0 0\n0 0 255\n", 1, 2, twoRows},
        {"ppp", "runs.ppp", "Punk 1 2 2 1 9 0\n1 255 0 0\n2000000000 0 0 255\n", 2, 2, twoRows},
        {"ppp", "zlib.ppp",
         "PP\2" + le16(1) + le16(2) + zeros(8) + zlibPacked(bytes({255, 0, 0, 0, 0, 0, 255, 0})), 1, 2,
         twoRows},
    };
}

// Numbers in fields of eight characters.
std::string fields(std::initializer_list<int> numbers)
{
    std::string text;
    // Zero bytes fill the rest of each field: 1024 becomes four digits and four zeros. A number
    // must not need more than eight characters.
    for (const int number : numbers)
        text += placed(8, {{0, std::to_string(number)}});
    return text;
}

std::vector<MadeFile> workstations()
{
    // Planes are a red, a green and a blue one of two pixels each. The tables are 256 bytes per
    // channel, so byte 1 makes index 1 red and byte 514, which is 512 + 2, makes index 2 blue.
    const std::string planes = bytes({255, 0, 0, 0, 0, 255}),
                      tables = placed(768, {{1, "\xFF"}, {514, "\xFF"}});
    // Width 1, height 2, then the channel count 3 in fourth place. The files that use this append
    // the sizes of their tiles and the offset of their pixels, 56 or 76, which must equal the
    // length of all that precedes them.
    const std::string fit = be32(1) + be32(2) + be32(1) + be32(3) + be32(2);
    // In tiles.fit the 3 by 3 picture is cut into tiles of 2 by 2, padded with zeros, so 3 and 6
    // are in the second tile and 9 is alone in the last. The sizes in a.mgr count from the space
    // character: H is 40. Its rows are padded to 8 bytes, and the padding is set to ones to show
    // if it is drawn. In a.mrf a 0 bit splits the square of 64, then two bits describe each
    // quarter: 11 white, then 10 black three times; the last 11 is the next square.
    return {
        {"pm", "planes.pm", "VIEW" + be32(3) + be32(2) + be32(1) + be32(1) + be32(0x8001) + be32(0) + planes,
         1, 2, twoRows},
        {"pm", "words.pm",
         "WEIV" + le32(1) + le32(2) + le32(1) + le32(1) + le32(0x8004) + le32(0) + be32(0xFF) +
             be32(0xFF0000),
         1, 2, twoRows},
        {"cmu", "a.cmu", be32(0xF10040BB) + be32(3) + be32(2) + be16(1) + bytes({0x80, 0}), 3, 2, whiteDot},
        {"fbm", "a.fbm",
         placed(256, {{0, "%bitmap"}, {8, fields({1, 2, 1, 8, 8, 2})}, {72, "9"}}) +
             placed(9, {{1, "\xFF"}, {8, "\xFF"}}) + bytes({1, 0, 2, 0}),
         1, 2, twoRows},
        {"fbm", "planes.fbm",
         placed(256, {{0, "%bitmap"}, {8, fields({1, 2, 3, 4, 8, 1})}}) + bytes({15, 0, 0, 0, 0, 15}), 1, 2,
         twoRows},
        {"xim", "a.xim",
         placed(1024, {{0, fields({3, 1024, 1, 2, 0, 1})}, {52, "24"}, {60, "1"}, {64, "author"}}) +
             bytes({0, 255, 0, 0, 0, 0, 0, 0, 0, 0, 5, 255}),
         1, 2, twoRows},
        {"fit", "planes.fit",
         "IT01" + fit + be32(4) + be32(4) + be32(9) + be32(2) + be32(3) + zeros(8) + be32(56) +
             placed(18, {{0, "\xFF"}, {14, "\xFF"}}),
         1, 2, twoRows},
        {"fit",
         "tiles.fit",
         "IT01" + be32(3) + be32(3) + be32(1) + be32(1) + be32(2) + be32(1) + be32(1) + be32(2) + be32(2) +
             be32(2) + zeros(8) + be32(56) + bytes({1, 2, 4, 5, 3, 0, 6, 0, 7, 8, 0, 0, 9, 0, 0, 0}),
         3,
         3,
         {{2, 0, 0x030303}, {0, 1, 0x040404}, {2, 1, 0x060606}, {1, 2, 0x080808}, {2, 2, 0x090909}}},
        {"fit", "pixels.fit",
         "IT02" + fit + be32(1) + be32(1) + be32(3) + be32(2) + be32(2) + zeros(28) + be32(76) +
             placed(12, {{0, "\xFF"}, {8, "\xFF"}}),
         1, 2, twoRows},
        {"arf", "a.arf",
         be32(0xBBBBBAAD) + be32(2) + be32(2) + be32(2) + be32(1) + be32(0) + be32(34) + zeros(6) +
             be16(1023) + zeros(6),
         2, 2, whiteDot},
        {"mgr", "a.mgr", "xz H \"\x80" + zeros(4) + "\xFF\xFF\xFF" + zeros(8), 40, 2, blackDot},
        {"mgr", "bytes.mgr", "zy \" \"\xFF" + zeros(3), 2, 2, blackDot},
        {"star", "a.img",
         placed(256, {{16, be32(1)}, {52, be32(1) + be32(2)}, {64, be32(24) + be32(8) + be32(3)}}) +
             bytes({0, 255, 0, 0, 255, 0}),
         1, 2, twoRows},
        {"icn", "a.icn", placed(72, {{0, "1 768 0 0 0 1 2 0"}}) + tables + "\1\2", 1, 2, twoRows},
        {"face", "a.face", "Name: A\r\nPicData: 2 2 8\r\nImage: 1 2 8\r\n\r\n0000\r\nfF00\r\n", 2, 2,
         whiteDot},
        {"atk",
         "a.atk",
         "\\begindata{raster,7}\n2 0 1 1 0 0 32 2\nbits 7 32 2\n80g!:5|\ngG|\n",
         32,
         2,
         {{0, 0, black}, {1, 0, white}, {24, 0, black}, {25, 0, white}, {8, 1, black}, {16, 1, white}}},
        {"pabx",
         "a.pix",
         "PIX 2 2 3\r\na #00ff00000000\r\n  #00000000ffff\r\nc #000000000000\r\n?c\r\n a\r\n",
         2,
         2,
         {{0, 0, red}, {1, 0, black}, {0, 1, blue}}},
        {"vort",
         "a.pix",
         placed(70, {{0, "VORT01\1\x08"},
                     {8, bytes({0, 1, 6, 2, 1, 20, 2, 1, 40})},
                     {20, bytes({1, 1, 13, 0, 1, 70, 1, 1, 3, 2, 1, 2, 10, 0, 11, 0})},
                     {40, bytes({3, 1, 6, 0, 1, 50, 1, 1, 3})},
                     {51, "\xFF"},
                     {58, "\xFF"}}) +
             bytes({0x81, 1, 0x80, 1, 0, 2, 2}),
         3,
         2,
         {{0, 0, red}, {2, 0, black}, {2, 1, blue}}},
        {"mrf",
         "a.mrf",
         "MRF1" + be32(65) + be32(33) + bytes({0, 0x75, 0x60}),
         65,
         33,
         {{31, 31, white}, {32, 0, black}, {0, 32, black}, {64, 32, white}}},
        // Four bits: red is 15 throughout; green 0; blue shares its three high bits, then the quarters
        // differ.
        {"prf",
         "a.prf",
         "PRF1" + be32(33) + be32(1) + bytes({0x43, 0x9F, 0x01, 0xFB}),
         33,
         1,
         {{0, 0, 0xFF00EE}, {32, 0, 0xFF00FF}}},
    };
}

std::vector<MadeFile> fixedLayouts()
{
    // 256 by 256 pixels of 4 bytes.
    const size_t tile = 256 * 1024;
    const std::string eclipse = be32(0x07280001) + be32(257) + be32(2);
    // The tile files end within their second tile, 1028 bytes in: one row of 256 pixels and one
    // pixel more. In a.pic the window runs from 100 to 300, so 200 is the middle grey 0x7F while
    // 999 and 7 are held at white and black. In a.411 six bytes serve four pixels, four of
    // brightness and two of colour, so 64 * 48 pixels take 4608 bytes; with 128, 128 as colour the
    // first group is grey. The 9 in the last spot of a.frm is its alpha, the top byte of the
    // pixel.
    return {
        MadeFile("iris", "a.iris",
                 placed(270, {{0, be32(0xF8008200)}, {12, le16(1) + le16(2) + " "}}) +
                     bytes({0, 255, 255, 0, 255, 255, 0, 0}),
                 1, 2, twoRows),
        {"tile",
         "a.tile",
         placed(4096 + tile + 1028, {{0, eclipse}, {4096, be32(0xFF0000)}, {4096 + tile + 1024, be32(0xFF)}}),
         257,
         2,
         {{0, 1, blue}, {256, 0, red}, {0, 0, black}}},
        {"tile",
         "inks.tile",
         placed(4096 + tile + 1028, {{0, eclipse}, {131, "\xFF"}, {4096, be32(0xFFFF)}}),
         257,
         2,
         {{0, 1, blue}, {0, 0, white}}},
        {"mfrm",
         "a.frm",
         "FRM\4" + le16(1) + le16(2) + zeros(16) + le32(0xFFFF0000) + le32(0x090000FF),
         1,
         2,
         {{0, 0, red}, {0, 1, blue, 9}}},
        {"pixp", "own.i17",
         placed(128, {{0, "OWN.I17"}, {64, be32(1)}, {76, be32(1) + be32(2)}}) +
             bytes({0, 0, 255, 255, 0, 0}),
         1, 2, twoRows},
        {"icd", "a.idc",
         bytes({255, 0, 0, 0, 0, 255}) + be32(1) + be32(2) + be16(3) + be16(8) + zeros(12) + "IDC21" +
             zeros(3),
         1, 2, twoRows},
        {"iss", "a.iss",
         placed(512 + 64, {{0, "3KCBIMSP"}, {10, be16(1)}, {18, be32(2) + be32(3)}, {512, "\x80\xFF"}}), 3, 2,
         blackDot},
        {"winm",
         "a.pic",
         placed(290, {{0, be32(0xFC312201)}, {68, le16(2) + le16(2)}, {118, le16(300) + le16(100)}}) +
             le16(999) + le16(200) + le16(7) + le16(0),
         2,
         2,
         {{0, 0, white}, {1, 0, 0x7F7F7F}, {0, 1, black}}},
        {"cpa",
         "a.cpa",
         placed(867, {{0, le32(0xF5C7D1FA) + le16(3) + le16(2)}, {60, "\3\1"}}) + le16(0) + le16(100) +
             bytes({27, 255}) + le16(-100) + le16(6) + repeated(le16(-100), 3),
         3,
         2,
         {{0, 0, white}, {1, 0, 0x7F7F7F}, {2, 0, black}, {0, 1, black}}},
        {"cvp", "a.cvp", placed(786432, {{0, "\xFF"}, {2 * 262144 + 512, "\xFF"}}), 512, 512, twoRows},
        {"411",
         "a.411",
         placed(4608, {{0, bytes({128, 0, 0, 255, 128, 128, 100, 0, 0, 0, 128, 228})}}),
         64,
         48,
         {{0, 0, 0x808080}, {3, 0, white}, {4, 0, 0xD51E64}}},
        {"rawdvr", "a.raw",
         zeros(4) + " WAR" + le32(2) + le16(1) + le16(2) + le16(0) + le16(2) + le32(0xFFFF0000) +
             le32(0xFF0000FF) + bytes({0, 0, 1, 0}),
         1, 2, twoRows},
    };
}

// These objects have to stay below the constants: those are filled in order of definition before
// main, so they are ready even if a constructor calls its function at once.
const SpecialCases runCases("RunLengths", samples, runLengths);
const SpecialCases workstationCases("Workstations", nullptr, workstations);
const SpecialCases fixedCases("FixedLayouts", nullptr, fixedLayouts);

TEST(WeakRows, KeepAFileThatGoesOnBehindItsPicture)
{
    // Up to 1024 bytes behind the picture pass as padding; one more and the file counts as holding
    // something else.
    EXPECT_EQ(loadedAs("a.img", gem(gemRows) + zeros(1024)).flags, 0u);
    EXPECT_EQ(loadedAs("a.img", gem(gemRows) + zeros(1025)).flags, tvkPictureHoldsMore);
}

TEST(WeakRows, TakeAFileOfAnotherNameOnlyWhenItDecodesCleanly)
{
    // Six bytes of codes complete row 0 and break off inside the repeat code that follows.
    const std::string cut = gem(gemRows.substr(0, 6));
    EXPECT_EQ(loadedAs("a.dat", gem(gemRows)).format, "gem");
    // Under the format's own extension, the cut file still loads and is only marked as incomplete.
    EXPECT_EQ(loadedAs("a.img", cut).flags, tvkPictureIncomplete);
    Folder folder;
    folder.add("a.dat", cut);
    TVK_FILEINFO info;
    // Asking for information and loading must agree in refusing the cut file once its name gives
    // no hint.
    EXPECT_EQ(tvkFileInformation(folder.path("a.dat").c_str(), -1, 0, &info), tvkNotRecognised);
    EXPECT_EQ(Loaded(folder.path("a.dat")).result, tvkNotRecognised);
}

TEST(OldFormats, SayWhyTheyDecline)
{
    // Each file begins with the mark of its format and then has one value that the reader
    // declines, such as 2 planes for FBM or a width of 16001 for CP8. The texts are compared in
    // full, down to spaces and punctuation.
    const std::pair<std::string, const char*> cases[] = {
        {bytes("\0C\0P\0"
               "8") +
             be16(16001) + be16(1) + zeros(6),
         "CP8 : Bad picture's size !"},
        {"VIEW" + be32(2) + repeated(be32(1), 3) + be32(0x8001) + zeros(6), "PM : Unknown image type !"},
        {placed(256, {{0, "%bitmap"}, {8, fields({1, 1, 2, 8, 8})}}), "FBM : Invalid number of planes !"},
        {placed(56, {{0, "IT01"}}), "FIT : Bad data type !"},
        {"PRF1" + be32(1) + be32(1) + "\x27", "PRF: plane count incompatible!"},
        {placed(52, {{0, "5KP51]*grr"}, {51, "\x0A"}}), "HRU : Bad code's size !"},
    };
    // The extension belongs to none of these formats, so the reason must survive even when the
    // file was known only by its content.
    for (const auto& [file, reason] : cases)
        EXPECT_EQ(loadedAs("a.dat", file).errorText, reason);
}

}  // namespace
