// Astronomy, medicine, remote sensing and laboratories.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"
#include "tests/support/damage.h"

namespace {

const uint32_t red = 0xFF0000, blue = 0x0000FF, black = 0, white = 0xFFFFFF;
const uint32_t more = tvkPictureHoldsMore, finer = tvkPictureFiner;

std::vector<Sample> samples()
{
    return {{"fits", 1},
            {"nitf", 0},
            Sample("nitf/U_2001A.NTF", 0).marked(more),
            {"vicar", 0},
            Sample("vicar/gdal-3bands.vic", 0).marked(more),
            {"pds", 0},
            {"viff", 0},
            {"avs", 0},
            {"byusir", 1},
            Sample("arcib", 1).marked(finer | more),
            Sample("rad", 1).marked(finer),
            Sample("pfm", 1).marked(finer),
            {"az7", 1},
            {"nifti", 1},
            {"mrc", 1},
            {"stx", 1},
            {"st4", 0},
            {"v", 0},
            {"ipl2", 1},
            {"nist", 0},
            {"b16", 1}};
}

uint32_t grey(uint32_t level)
{
    // Multiplying by 0x010101 repeats the level in all three components, without carries as long
    // as it is at most 255: 51 gives 0x333333.
    return level * 0x010101;
}

// Pictures of 2 x 2 pixels: as bytes, and as deeper samples that are stretched to the same levels.
const std::string levels = bytes({255, 127, 0, 51});
const std::vector<Spot> spots = {{0, 0, white}, {1, 0, grey(127)}, {0, 1, black}, {1, 1, grey(51)}};
// For formats that store the bottom row first, the first two samples appear in row 1 and the third
// in row 0.
const std::vector<Spot> spotsFromBelow = {{0, 1, white}, {1, 1, grey(127)}, {0, 0, black}};
// The lowest sample, 100, becomes 0 and the highest, 1100, becomes 255. So 600 gives 500 * 255 /
// 1000 = 127, rounded down, and 300 gives 51, the same levels as the bytes above.
const std::string littleWords = le16(1100) + le16(600) + le16(100) + le16(300);
const std::string bigWords = be16(1100) + be16(600) + be16(100) + be16(300);
// The floats 10, 5, 0 and 2, which stretch to 255, 127, 0 and 51 as well.
const std::string littleFloats = le32(0x41200000) + le32(0x40A00000) + le32(0) + le32(0x40000000);
// Made for levels used as indexes: colour 255 is red and colour 127 is blue, while 0 and 51 stay
// black.
const std::string palette = placed(768, {{3 * 255, "\xFF"}, {3 * 127 + 2, "\xFF"}});
const std::vector<Spot> colours = {{0, 0, red}, {1, 0, blue}, {0, 1, black}};

MadeFile square(const char* format, const char* name, const std::string& content,
                const std::vector<Spot>& expected = spots)
{
    return {format, name, content, 2, 2, expected};
}

// The text must not be longer than size: the difference is unsigned and would wrap to a huge
// count, on which append throws.
std::string padded(std::string text, size_t size, char filler = ' ')
{
    return text.append(size - text.size(), filler);
}

// A FITS header consists of cards of 80 characters and fills blocks of 2880 bytes, so the data
// starts at 2880 as long as END and the other cards fit into one block. The given cards follow
// NAXIS1 and NAXIS2, so the reader meets NAXIS after them.
std::string fitsFile(const std::vector<std::string>& cards, const std::string& data)
{
    std::string header = padded("SIMPLE  = T", 80) + padded("NAXIS1  = 2", 80) + padded("NAXIS2  = 2", 80);
    for (const std::string& card : cards)
        header += padded(card, 80);
    return padded(header + "END", 2880) + data;
}

// A grey image in two blocks of 1 x 2 pixels.
std::string nitfFile()
{
    // The subheader is 439 bytes long. The length has to keep three digits, because the file
    // header below supplies only the three leading zeros of its six-digit field. The digits 0002
    // 0001 0001 0002 mean two blocks across, one down, each 1 pixel wide and 2 high.
    const std::string subheader = padded("IM", 333) + "0000000200000002INT" + padded("MONO", 20) + "0NC1" +
                                  padded("", 12) + "00B" + "0002000100010002" + "08" + padded("", 30);
    // The file header is 354 + 12 + 3 + 10 = 379 bytes long, the number it states itself. The
    // pixels go block by block: 255 above 0 is the left column, 127 above 51 the right one.
    return padded("NSIF01.00", 354) + "000379001000" + std::to_string(subheader.size()) + "0000000004" +
           subheader + bytes({255, 0, 127, 51});
}

std::vector<MadeFile> spaceAndMaps()
{
    // The first END closes only the leading FITS-like part, and the sizes stand in the label after
    // it. In the file built from this below, the red table starts at 2048, the blue one at 3072
    // and the pixels at 3584.
    const std::string arn =
        "SIMPLE  = T  / ARN PROVISION\nEND\nRECORD_BYTES = 512\nLABEL_RECORDS = 2\nOBJECT = IMAGE\n"
        "LINES = 2\nLINE_SAMPLES = 2\nSAMPLE_BITS = 8\nEND_OBJECT\nEND\n";
    // Three traps for a simple search: END inside the quoted note does not end the label, LINES =
    // 9 belongs to the table, and ^IMAGE counts from 1, so 301 means offset 300. Each row starts
    // with one prefix byte, the 9 in the data, which must be skipped.
    const std::string pds =
        "PDS_VERSION_ID = PDS3\r\n^IMAGE = 301 <BYTES>\r\nNOTE = \"one\r\nEND\r\ntwo\"\r\nOBJECT = TABLE\r\n"
        "LINES = 9\r\nEND_OBJECT\r\nOBJECT = IMAGE\r\nLINES = 2\r\nLINE_SAMPLES = 2\r\n"
        "LINE_PREFIX_BYTES = 1\r\nEND_OBJECT\r\nEND\r\n";
    // The records of the image are 34 bytes long, 32 of prefix and two pixels, and three of them
    // make the 102 bytes added below. Offset 33 is pixel 1 of the first record, blue; offset 100
    // is pixel 0 of the third, red.
    const std::string spot = placed(5400, {{0, be32(1) + "\x3F\xC0\x12\x12" + be32(5400) + "A   "},
                                           {186, "    34"},
                                           {216, "   8   1   1"},
                                           {232, "   3       1"},
                                           {248, "       2"}});
    // The number at 564 goes with the depth of the samples: 2 here with words, 1 in alpha.viff
    // with bytes. There the 4 at 560 gives four planes of two samples, the last of which, 255 and
    // 102, is alpha.
    const std::string viff = placed(1024, {{0, bytes({0xAB, 1, 1, 3, 2})},
                                           {520, be32(2) + be32(2)},
                                           {548, be32(1)},
                                           {556, be32(1) + be32(1) + be32(2)}});
    // In lines.vic a record of three bytes follows the label of 80, records start with a byte to
    // skip, and the rows of the two bands alternate; NS=7 after TASK must not replace NS=2. The
    // heights are 300, 256, none and 288: 256 is black only because the 0 that stands for no data
    // is left out of the range. In packed.st7 the samples are 10, 10 + 5, then 1000 in full after
    // 0x80, and 1000 - 3; of the range 1000 they give 2, 3, 255 and 254.
    return {
        square("fits", "scaled.fts",
               fitsFile({"BITPIX  = 16", "NAXIS   = 2", "BZERO   = 1.0D3", "BSCALE  = 2"}, bigWords),
               spotsFromBelow),
        square("fits", "two.fts", fitsFile({"BITPIX  = 8", "NAXIS   = 3", "NAXIS3  = 2"}, levels + "more"),
               spotsFromBelow)
            .marked(more),
        square("nitf", "a.nsf", nitfFile()),
        square("vicar", "lines.vic",
               padded("LBLSIZE=80 NL=2 NS=2 NB=2 ORG='BIL' RECSIZE=3 NBB=1 NLB=1 TASK='X' NS=7", 83) +
                   bytes({9, 255, 127, 9, 9, 9, 9, 0, 51}))
            .marked(more),
        square("vicar", "pixels.vic",
               padded("LBLSIZE=60 NL=2 NS=2 NB=2 ORG='BIP' RECSIZE=2", 60) +
                   bytes({255, 9, 127, 9, 0, 9, 51, 9}))
            .marked(more),
        square("pds", "a.img", padded(pds, 300) + bytes({9, 255, 127, 9, 0, 51})),
        square("viff", "words.xv", viff + bigWords),
        square("viff", "two.xv", viff + bigWords + viff + bigWords).marked(more),
        MadeFile("viff", "alpha.viff",
                 placed(1024, {{0, bytes({0xAB, 1, 1, 3, 2})},
                               {520, be32(2) + be32(1)},
                               {548, be32(1)},
                               {556, be32(1) + be32(4) + be32(1)},
                               {600, be32(15)}}) +
                     bytes({255, 0, 0, 0, 0, 255, 255, 102}),
                 2, 1, {{0, 0, red}, {1, 0, blue, 102}}),
        square("byusir", "a.sir", placed(512, {{0, be16(2) + be16(2)}}) + bigWords, spotsFromBelow),
        square("arcib", "heights.hdr", "NODATA_value 0\nNCOLS 2\n\nnrows 2\n",
               {{0, 0, white}, {1, 0, black}, {0, 1, black}})
            .beside("heights.flt", le32(0x43960000) + le32(0x43800000) + le32(0) + le32(0x43900000))
            .marked(finer | more),
        MadeFile("rad", "columns.hdr", "#?\n\n+X 2 -Y 1\n" + bytes({128, 64, 32, 129, 0, 0, 255, 128}), 2, 1,
                 {{0, 0, 0xFF8141}, {1, 0, blue}})
            .marked(finer),
        square("pfm", "a.pfm", "Pf\n2 2\n-10\n" + littleFloats, spotsFromBelow).marked(finer),
        square("pfm", "distances.pfm", "Pf\n#a comment\n2 2\n-1\n" + littleFloats, spotsFromBelow)
            .marked(finer | more),
        square("pfm", "two.pfm", "Pf\n2 2\n-10\n" + littleFloats + "Pf\n2 2\n-10\n" + littleFloats,
               spotsFromBelow)
            .marked(finer | more),
        {"stx",
         "packed.st7",
         padded("ST-7 Compressed Image\n\rWidth = 4\n\rHeight = 1\n\rRange = 1000\n\rEnd\n\r", 2048) +
             le16(7) + bytes({10, 0, 5, 0x80, 0xE8, 3, 253}),
         4,
         1,
         {{0, 0, grey(2)}, {1, 0, grey(3)}, {2, 0, white}, {3, 0, grey(254)}}},
        square("arn", "a.arn", placed(3584, {{0, arn}, {2048 + 255, "\xFF"}, {3072 + 127, "\xFF"}}) + levels,
               colours),
        {"spot",
         "a.dat",
         spot + placed(102, {{33, "\xFF"}, {100, "\xFF"}}),
         2,
         1,
         {{0, 0, red}, {1, 0, blue}}},
        square("sst", "a.sst",
               placed(1024, {{0, be16(54728)}, {34, be16(2) + be16(2)}}) + be16(0x7FFF) + be16(0x3FFF) +
                   be16(0) + be16(51 << 7)),
        {"imi", "a.imi", placed(1040400, {{1, "\xFF"}}), 1020, 1020, {{0, 0, black}, {1, 0, white}}},
        square("anv", "a.anv",
               placed(1086, {{0, "AN"}, {18, le32(2) + le32(2)}, {60, "\xFF"}, {62, "\xFF"}, {1082, "\1\2"}}),
               colours),
    };
}

MadeFile michelinMap()
{
    Numbers rows(32, std::vector<int>(32));
    // One red pixel at (1, 0) of an otherwise blue tile shows where each copy of it lands.
    rows[0][1] = 1;
    const std::string tile =
        written("gif", Picture(tvkTypePalette, rows).colours({{0, 0, 255}, {255, 0, 0}}));
    const std::string entry = le32(64) + le32(uint32_t(tile.size()));
    // The table of 3 x 2 entries, eight bytes each, starts at 16 and ends at 64, where the tile
    // begins. Entries 1 and 5 point to the tile: column 1 of the first row and column 2 of the
    // second. Column 0 is empty and is left out, so the picture is 64 wide instead of 96, and its
    // upper right tile stays black.
    return {"mbig",
            "a.big",
            le32(32) + le32(32) + le32(3) + le32(2) + zeros(8) + entry + zeros(24) + entry + tile,
            64,
            64,
            {{1, 0, red}, {0, 1, blue}, {33, 0, black}, {33, 32, red}}};
}

std::vector<MadeFile> laboratories()
{
    // The 128 in the first line is the length of the header. With a depth of 2, the eight zeros
    // after it are the first picture, and the test asks for the second.
    const std::string avw =
        "AVW_ImageFile 1.00 "
        "128\nDataType=AVW_SIGNED_SHORT\nWidth=2\nHeight=2\nDepth=2\nEndian=Little\nMoreInformation=-1\n";
    // The header states its own length, so that the same content serves for two formats which
    // differ in this number.
    const auto imgf = [](uint32_t size) {
        return padded("IMGF" + be32(size) + be32(2) + be32(2) + be32(16), size) + bigWords;
    };
    // The numbers are stored as text at fixed offsets. The height is 2 in both files made with
    // this.
    const auto nist = [](const char* width, const char* depth, const char* coding) {
        return placed(296, {{0, "288"}, {114, width}, {122, "2"}, {130, depth}, {146, coding}, {154, "99"}});
    };
    const std::string kontron = placed(128, {{0, bytes("\1\0\x47\x12\x6D\xB0\2\0\2")}});
    // In packed.xim the first row and the first sample of the second are stored in full, 1100, 600
    // and 100. The last is stored as a difference of 700 from left + above - above left: 100 + 600
    // - 1100 + 700 = 300. These take 4 + 4 + 4 + 2 = 14 bytes, the number before them.
    const std::string varian = bytes("VMS.XI\0\0") + le32(3) + le32(2) + le32(2) + le32(16) + le32(2);
    // White, black, black over three white pixels.
    const std::vector<Spot> faxSpots = {{0, 0, white}, {1, 0, black}, {2, 0, black}, {1, 1, white}};
    // In a.ct the inks of a pixel lie together: 0, 255, 255, 0 is full magenta and yellow, thus
    // red, and 255 in the fourth ink alone is black. In lossless.pct the last pixel is 126 + 131 -
    // 128 = 129. The bits of 0x0A 0x18 are the fax codes 000010, 1 and 000011; a.cat holds the
    // same bits with each byte reversed, 0x50 0x18. In bands.im5 the first three planes are the
    // colours, and the 9 in the fourth must not show. In a.vi the byte 0x12 holds the indexes 1
    // and 2.
    return {
        square("az7", "a.img", levels + levels)
            .beside("a.hdr", placed(348, {{0, le32(348)},
                                          {40, le16(4) + le16(2) + le16(2) + le16(1) + le16(2)},
                                          {70, le16(2)}}))
            .marked(more),
        square("avw", "a.avw", padded(avw, 128) + zeros(8) + littleWords).picture(1, 2),
        square("mrc", "a.mrc", placed(1024, {{0, le32(2) + le32(2) + le32(1) + le32(1)}}) + littleWords),
        {"ct",
         "a.ct",
         placed(266, {{0, bytes("\xF8\0\x82")}, {12, le16(2) + le16(1)}}) +
             bytes({0, 255, 255, 0, 0, 0, 0, 255}),
         2,
         1,
         {{0, 0, red}, {1, 0, black}}},
        square("pd", "a.t1", imgf(7900)),
        square("fre", "a.fre", imgf(3416)),
        square("aim", "a.ima", levels).beside("a.hd", placed(62, {{4, "AA"}, {22, be16(2) + be16(2)}})),
        // The codes 0 and 10 stand for no difference and one of two bits: 128, 131, 126 and, predicted, 129.
        square("nist", "lossless.pct",
               nist("2", "8", "6") + bytes({12, 1, 1}) + zeros(8) + bytes({0, 2, 4, 0x5C, 0x80}),
               {{0, 0, grey(128)}, {1, 0, grey(131)}, {0, 1, grey(126)}, {1, 1, grey(129)}}),
        {"nist", "fax.pct", nist("3", "1", "2") + bytes({0x0A, 0x18}), 3, 2, faxSpots},
        {"cat", "a.cat",
         placed(56,
                {{0, le32(56)}, {6, le16(3) + le32(2)}, {16, le32(0x010E005A)}, {28, "\1"}, {48, le32(56)}}) +
             bytes({0x50, 0x18}),
         3, 2, faxSpots},
        square("im5", "a.im5",
               placed(80, {{1, "i"}, {4, le32(2) + le32(2) + le32(1)}, {48, "\x10"}}) + littleWords),
        MadeFile(
            "im5", "bands.im5",
            placed(80, {{1, "i"}, {4, le32(2) + le32(1) + le32(4)}}) + bytes({255, 0, 0, 0, 0, 255, 0, 9}), 2,
            1, {{0, 0, red}, {1, 0, blue}})
            .marked(more),
        MadeFile(
            "ipl2", "bands.ipl",
            placed(52, {{0, "iiii"}, {12, "data"}, {20, le32(2) + le32(1) + le32(4) + le32(2) + le32(1)}}) +
                bytes({255, 0, 0, 0, 0, 255, 0, 9}),
            2, 1, {{0, 0, red}, {1, 0, blue}})
            .marked(more)
            .picture(1, 2),
        square("ssi", "a.ssi", placed(256, {{0, "srisunim"}, {10, "\x08\2" + be16(2) + be16(2)}}) + levels),
        square("abs", "a.abs",
               placed(2048, {{0, "MM"}, {4, be16(2048)}, {10, be16(2)}, {14, be16(2) + be16(2)}}) + bigWords),
        square("sir", "a.sir", placed(3072, {{0, bytes("\x4F\x3A\0\0\x11\0\2\0\2")}}) + levels),
        square("vi", "a.vi",
               placed(16, {{0, bytes("VI\0\2\0\2")}, {11, "\3"}}) +
                   bytes({0, 0, 0, 63, 0, 0, 0, 0, 63, 0x12, 0}),
               colours),
        square("imgt", "a.img", placed(64, {{0, bytes("IM\0\0\2\0\2")}}) + levels),
        square("kntr", "a.img", kontron + levels),
        square("dta", "a.dta", kontron + palette + levels, colours),
        square("xim2", "packed.xim",
               varian + le32(1) + le32(1) + "\1" + le32(14) + le32(1100) + le32(600) + le32(100) + le16(700) +
                   le32(8) + le32(0) + le32(1) + le32(1) + "K" + le32(2) + le32(2) + "kV"),
        square("xim2", "plain.xim", varian + le32(0) + le32(8) + littleWords),
        square("ipl", "a.ipl", placed(2120, {{0, "3.1a"}, {5, "\1" + be32(2) + be32(2)}}) + bigWords),
        square("b16", "a.b16", "PCO-" + le32(0) + le32(20) + le32(2) + le32(2) + littleWords),
        square(
            "bias", "a.flt",
            zeros(8) + le16(1) + le16(3) + le16(0) + le32(2) + le32(2) + le16(32) + zeros(2) + littleFloats),
        square("aipd", "a.aipd", placed(512, {{0, "AIPD"}, {16, be16(2) + be16(2)}}) + littleFloats),
        michelinMap(),
    };
}

// Functions are handed over, and nullptr where a group has no samples or no made files.
const SpecialCases space("SpaceAndMaps", nullptr, spaceAndMaps),
    instruments("Laboratories", nullptr, laboratories);
const SpecialCases real("Science", samples, nullptr);

TEST(Fits, ShowsSamplesByTheChosenMode)
{
    // The second sample, 4095, is the one checked. Rows are stored from below, so it appears at
    // (1, 1).
    const std::string data = be16(0) + be16(4095) + be16(16384) + be16(32767);
    Folder folder;
    folder.add("a.fts", fitsFile({"BITPIX  = 16", "NAXIS   = 2"}, data));
    folder.add("window.fts",
               fitsFile({"BITPIX  = 16", "NAXIS   = 2", "CBLACK  = 95", "CWHITE  = 8095"}, data));
    // Mode 0 is linear: 4095 * 255 / 32767 gives 31. With CBLACK and CWHITE the range is 95 to
    // 8095 instead, in which 4095 is exactly the middle and gives 127.
    const struct {
        const char* name;
        uint8_t mode;
        int level;  // of 4095
    } cases[] = {{"a.fts", 0, 31},       {"a.fts", 1, 16},     {"a.fts", 2, 175}, {"a.fts", 3, 64},
                 {"a.fts", 4, 1},        {"a.fts", 5, 111},    {"a.fts", 6, 0},   {"a.fts", 7, 31},
                 {"window.fts", 0, 127}, {"window.fts", 4, 64}};
    for (const auto& row : cases) {
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.FitsMode = row.mode;
        Picture picture;
        ASSERT_EQ(tvkLoad(folder.path(row.name).c_str(), &picture, &params, nullptr), tvkOk);
        // The mode is converted to int because a uint8_t would be printed as a character.
        EXPECT_EQ(colourAt(picture, 1, 1)[0], row.level) << row.name << " in mode " << int(row.mode);
    }
}

TEST(Radiance, ShowsValuesByTheChosenGamma)
{
    // Red is a quarter of white, green brighter than white; then a grey below the darkest level.
    Folder folder;
    folder.add("a.hdr", "#?\n\n-Y 1 +X 2\n" + bytes({32, 200, 0, 129, 128, 128, 128, 118}));
    // The levels follow the power 2.2 / gamma. At 2.2 nothing is bent, and each component gets
    // half a step: (32 + 0.5) * 2 = 65, and 0 gives 1. At 4.4 a quarter becomes its square root,
    // 128; at 1.1 its square, 16. The grey is 1/2048 of white, which only the root lifts above 0,
    // to 6. Green exceeds white and is cut to 255.
    const struct {
        float gamma;
        Colour colour;
        int shadow;
    } cases[] = {{2.2f, {65, 255, 1, 255}, 0}, {4.4f, {128, 255, 0, 255}, 6}, {1.1f, {16, 255, 0, 255}, 0}};
    for (const auto& row : cases) {
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.HDRGamma = row.gamma;
        Picture picture;
        ASSERT_EQ(tvkLoad(folder.path("a.hdr").c_str(), &picture, &params, nullptr), tvkOk);
        EXPECT_EQ(colourAt(picture, 0, 0), row.colour) << row.gamma;
        EXPECT_EQ(colourAt(picture, 1, 0)[0], row.shadow) << row.gamma;
    }
}

TEST(StarlightXpress, IsReadOnlyWhenNamed)
{
    Folder folder;
    // The size is 500 x 291 samples of two bytes. The sample 0x8001 is the second one in the file
    // and is found in the bottom row, 290, where its high byte gives 128.
    folder.add("frame", placed(291000, {{2, le16(0x8001)}}));
    EXPECT_EQ(Loaded(folder.path("frame")).result, tvkNotRecognised);
    const Loaded named(folder.path("frame"), 0, tvkFormatGetIndex("aip"));
    ASSERT_EQ(named.result, tvkOk);
    EXPECT_EQ(colourAt(named.picture, 1, 290)[0], 128);
    // The format has to be named here too, or the damaged files would be refused before its reader
    // sees them. Eight trials are few because each may write up to 291000 bytes.
    damage(zeros(291000), named.formatIndex, 8);
}

}  // namespace
