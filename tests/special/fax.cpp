// Pages of fax programs, document archives and scanners, and the printer job.
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/save.h"
#include "libtvk/formats-special/fax/faxprograms.h"
#include "libtvk/formats/fax/encoder.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

// Checks how fax-coded and plainly stored pages are read from many containers, along with some
// grey and coloured scans. One small staircase of black pixels, coded or stored, goes into most of
// the files, so the same few spots show whether bit order, row order and colours came out right.
// The functions returning lists feed the constants near the end, while separate tests cover pages
// to refuse, cut pages, overlong pages and the bytes written for a printer.
const uint32_t white = 0xFFFFFF, black = 0;

std::vector<Sample> samples()
{
    return {Sample("fax").withMoreRows(3)};
}

// Row y is black in its first y + 1 pixels, up to seven.
std::string coded(FaxCompression compression, int width, int height, int options = 0)
{
    Fax3Encoder encoder(compression, options, width);
    // All zero means white. Only the first byte changes later, so pixels from the ninth on stay
    // white in any width.
    std::vector<unsigned char> row(size_t(width + 7) / 8);
    for (int y = 0; y < height; ++y) {
        // The cast keeps the low byte: row 0 gives 0x7F80 and so 0x80, row 1 gives 0xC0, row 2
        // gives 0xE0. From row 6 on it stays at 0xFE, seven black pixels.
        row[0] = (unsigned char)(0xFF00 >> std::min(y + 1, 7));
        encoder.Fax3Encode(row.data());
    }
    // Bits that do not yet fill a byte are written out here, so this has to come before the bytes
    // are read.
    encoder.Fax3PostEncode();
    return std::string(encoder.bytes().data(), encoder.bytes().data() + encoder.bytes().size());
}
// The spots lie on both sides of the edge in rows 0 and 2, so a shift by one pixel is noticed.
const std::vector<Spot> steps = {{0, 0, black}, {1, 0, white}, {2, 2, black}, {3, 2, white}};
// The same staircase with black and white exchanged, for files whose colours are meant the other
// way round.
const std::vector<Spot> negativeSteps = {{0, 0, white}, {1, 0, black}, {2, 2, white}};
// Three rows of 16 pixels in which a clear bit is black: 0x7F is 0111 1111, one black pixel at the
// left.
const std::string storedSteps = bytes({0x7F, 0xFF, 0x3F, 0xFF, 0x1F, 0xFF});

std::string reversed(std::string data)
{
    // The cast comes first because char may be signed, and a byte from 0x80 up would then give a
    // negative index.
    for (char& byte : data)
        byte = char(BitRevTable[uint8_t(byte)]);
    return data;
}

// Fifteen zeros and a one: more zeros than the eleven the code needs, so that it fills whole
// bytes. Six of them close a page.
const std::string endOfLine = bytes({0, 1}), endOfPage = repeated(endOfLine, 6);
// 4D 9A 80 begins with 010011011, a white run of 1728, then 00110101, a white run of 0, and zeros
// fill the byte. 0x70 begins with 0111, a white run of just 2, so that row is far too short.
const std::string whiteRow = endOfLine + bytes({0x4D, 0x9A, 0x80}), shortRow = endOfLine + bytes({0x70});

// Where no header states the height, a page closed this way is expected three rows higher than it
// was coded: 3 rows give 6, and the 5 rows of bad-row.g3 give 8.
std::string openPage(int width = 1728)
{
    return coded(FaxGroup3, width, 3) + endOfPage;
}

std::vector<MadeFile> faxPrograms()
{
    const std::string page = openPage(), lsbPage = reversed(page);
    const auto standard = [](const char* format, const char* name, const std::string& content) {
        return MadeFile(format, name, content, 1728, 6, steps);
    };
    // Pages of different size, so that a.bfx shows which one was loaded: its entries at 16 and 32
    // point to byte 48 and to the byte after the first page.
    const std::string first = reversed(coded(FaxGroup3, 8, 1)), second = reversed(coded(FaxGroup3, 16, 3));
    // The coded rows are cut at bytes 5 and 9 without regard to where a row ends, so the records
    // must be joined before decoding. The header asks for 4 rows but 3 are coded, and the last is
    // expected white. The call with 16 and 1728 covers a narrow page whose rows are still coded at
    // full fax width.
    const auto eyestar = [](int width, int codedWidth) {
        const std::string rows = coded(FaxGroup3, codedWidth, 3);
        const auto record = [](const std::string& data) { return "\x20" + le16(int(data.size())) + data; };
        return MadeFile("eyes", "a.img",
                        placed(256, {{0, "MICROTEK"}, {21, "300\1" + le16(4) + le16(width)}}) +
                            record(rows.substr(0, 5)) + record(rows.substr(5, 4)) + record(rows.substr(9)) +
                            zeros(3),
                        width, 4, {{0, 0, black}, {1, 0, white}, {2, 2, black}, {0, 3, white}});
    };
    // One short row among good ones makes a page incomplete. A missing end, a second page or, in
    // more-rows.301, a row beyond the 3 the header states means that the source holds more.
    return {
        standard("fax", "a.g3", page),
        MadeFile("fax", "bad-row.g3", coded(FaxGroup3, 1728, 3) + shortRow + whiteRow + endOfPage, 1728, 8,
                 steps)
            .marked(tvkPictureIncomplete),
        MadeFile("fax", "unclosed.g3", whiteRow + whiteRow, 1728, 2, {}).marked(tvkPictureHoldsMore),
        standard("fax", "two-pages.g3", page + page).marked(tvkPictureHoldsMore),
        standard("rfa", "a.rfa", placed(38, {{5, "+375213247149"}}) + page),
        standard("rfax", "a.001", placed(256, {{2, "FAXNET / RICOH"}}) + lsbPage),
        standard("oaz", "a.oaz", zeros(1039) + lsbPage),
        standard("can", "a.can", placed(32, {{0, "FX01"}}) + lsbPage),
        {"jtf", "a.001", zeros(22) + reversed(openPage(2544)), 2544, 6, steps},
        standard("sci", "a.sci", bytes("DT=\0") + lsbPage),
        standard("mh", "a.mh", placed(7, {{0, "\xFF\1\1"}}) + lsbPage),
        standard("wfx", "a.wfx", placed(55, {{2, "WORLDPORT"}}) + page),
        standard("vfx", "a.vfx", placed(776, {{0, "VENTA/FAX"}}) + lsbPage),
        standard("ofx", "a.ofx", placed(496, {{0, "\xFA\1\1"}}) + page),
        {"sfax", "a.001", placed(16, {{0, "FAX1D" + le16(2)}}) + reversed(openPage(16)), 16, 6, steps},
        {"brk", "a.301", placed(128, {{0, "\xBB"}, {9, le16(16)}, {45, le16(3)}}) + openPage(16), 16, 3,
         steps},
        MadeFile("brk", "more-rows.301",
                 placed(128, {{0, "\xBB"}, {9, le16(16)}, {45, le16(3)}}) + coded(FaxGroup3, 16, 4), 16, 3,
                 steps)
            .marked(tvkPictureHoldsMore),
        MadeFile("bfx", "a.bfx",
                 placed(48, {{0, bytes("BIT  FAX\0\2")},
                             {16, le16(8) + le16(1) + zeros(4) + le32(48)},
                             {32, le16(16) + le16(3) + zeros(4) + le32(48 + uint32_t(first.size()))}}) +
                     first + second,
                 16, 3, steps)
            .picture(1, 2),
        wrapping("fmf", "a.fmf", "FF" + commonFile("tiff").substr(2)),
        eyestar(16, 1728),
        eyestar(2400, 2400),
    };
}

TEST(FaxPrograms, RefuseWhatIsNoPage)
{
    // Wrong bit order, an unexpected width, an end without rows, and two short rows out of three.
    // Compare bad-row.g3, where one short row out of five is still accepted.
    for (const std::string& content :
         {reversed(openPage()), openPage(2048), endOfPage, whiteRow + shortRow + shortRow + endOfPage})
        EXPECT_EQ(loadedAs("a.g3", content).result, tvkNotRecognised);
}

TEST(FaxPrograms, ReadAJetFaxPage)
{
    // Calls the reader directly, so the choice of a format by name or content plays no part.
    // Stream, picture and information have to be set in the context before the call.
    const auto load = [](const std::string& content, Picture& picture) {
        const MemoryStream stream(content.data(), content.size());
        TVK_FILEINFO info = {};
        _ld_fileio context = {};
        context.Stream = stream;
        context.Bitmap = &picture;
        context.Info = &info;
        return LoadJet(stream, &context);
    };
    const std::string rows = reversed(coded(FaxGroup3, 184, 170));
    Picture page, cut, foreign;
    // An assertion that ends the test, because the colours below can be looked up only in a loaded
    // picture.
    ASSERT_EQ(load("FX...." + rows, page), tvkOk);
    // The last black pixel of the last row: from row 6 on, pixels 0 to 6 are black. It is right
    // only if all 170 rows were decoded.
    EXPECT_EQ(colourAt(page, 6, 169), (Colour{0, 0, 0, 255}));
    EXPECT_EQ(colourAt(page, 1, 0), (Colour{255, 255, 255, 255}));
    // Half the data must give an error, not a shorter page.
    EXPECT_EQ(load("FX...." + rows.substr(0, rows.size() / 2), cut), tvkReadError);
    EXPECT_EQ(load("FY...." + rows, foreign), tvkNotRecognised);
}

TEST(FaxPrograms, KeepTheSourceOfAnOverlongPage)
{
    // Both sides of the limit: 4300 rows fit and leave no flag, while one more is dropped, which
    // the flag has to tell.
    for (const int rows : {4300, 4301}) {
        const Loaded page = loadedAs("a.g3", repeated(whiteRow, rows) + endOfPage);
        EXPECT_EQ(page.picture.Height, 4300);
        EXPECT_EQ(page.flags, rows > 4300 ? tvkPictureHoldsMore : 0u);
    }
}

std::vector<MadeFile> archives()
{
    const std::string g3 = coded(FaxGroup3, 16, 3), g4 = coded(FaxGroup4, 16, 3), lsbG4 = reversed(g4);
    const std::string size = le16(16) + le16(3);
    const auto page = [](const char* format, const char* name, const std::string& content) {
        return MadeFile(format, name, content, 16, 3, steps);
    };
    // Coding 0 is stored, 1 is group 3 and 2 is group 4. Order 1 goes with bytes as coded, 0 with
    // reversed ones.
    const auto hdru = [](int coding, int order) {
        return "\1\1" + be16(coding) + be16(300) + be16(16) + be16(3) + be16(order) + zeros(4);
    };
    const auto cimage = [](int coding) {
        return placed(164, {{0, "DI"}, {132, le16(coding) + le32(16) + le32(3)}});
    };
    // The height stands before the width here. Coding 0 is stored, 2 is group 3 and 5 is group 4;
    // order 0 goes with reversed codes and 1 with plain ones.
    const auto laserData = [](int coding, int order) {
        return placed(512, {{0, "\xDC\xDC"}, {6, le16(3) + le16(16)}, {12, bytes({coding, order})}});
    };
    // The width is given in bytes, so 2 means 16 pixels.
    const auto smp = [](int coding) {
        return placed(70, {{2, "Xionics F\x1B\x7F"},
                           {18, "\1"},
                           {28, le16(coding)},
                           {31, le16(2) + le16(3)},
                           {43, bytes("\x1B\0\x19\2\0\0\0\x1A\2")}});
    };
    // In a.mag the second page's head repeats the first one 196 bytes further on: size at 134 and
    // 330, place of the data at 228 and 424. The value 500 is the length of all that precedes the
    // data. stored.smp and packed.smp hold the same row bytes, yet the first is expected with its
    // colours exchanged. In packed.smp each 1 announces two bytes to copy.
    return {
        page("hdru", "stored.hdru", hdru(0, 1) + storedSteps),
        page("hdru", "group3.hdru", hdru(1, 0) + reversed(g3)),
        page("hdru", "group4.hdr", hdru(2, 1) + g4),
        page("aces", "a.ace", placed(147, {{0, be32(0x59A66A95) + be32(16) + be32(3)}}) + g4),
        page("dcmp", "a.cmp", placed(12, {{0, "\x10"}}) + size + lsbG4),
        page("fmag", "a.mag",
             placed(500, {{0, bytes("WTI\0\0\0\2")},
                          {134, le16(8) + le16(1) + zeros(2) + ".KFh"},
                          {228, le32(280) + le32(20)},
                          {280, "\1"},
                          {330, size + zeros(2) + ".KFh"},
                          {424, le32(500)}}) +
                 lsbG4)
            .picture(1, 2),
        page("dsi", "stored.dsi", cimage(0) + storedSteps),
        page("dsi", "coded.dsi", cimage(1) + g4),
        page("kfx", "a.kfx",
             placed(130, {{0, ".KFh\x80"}, {12, le16(2) + le16(3)}, {88, le32(130)}}) + lsbG4),
        page("imt", "a.imt", placed(22, {{0, "'C1"}, {8, le32(3) + le32(2)}, {18, "\1"}}) + lsbG4),
        page("ncr", "a.ncr", placed(94, {{0, "nn\n"}, {66, le32(16) + le32(3) + "\7"}}) + g4),
        page("att", "a.att", placed(26, {{0, "\1"}, {4, le16(3)}, {10, le16(16)}}) + lsbG4),
        page("pbt", "a.pbt", placed(512, {{0, bytes("\2\0PBIT")}, {12, be32(3) + be32(16)}}) + g4),
        page("skn", "a.skn",
             placed(732, {{0, bytes("\xFF\xFF\0\1\xFF\xFF\xFF\xFE\xFF\xFD")}, {302, "920101"}}) + be32(3) +
                 be32(16) + lsbG4),
        page("vif", "a.vif", "31451000160000302000200.." + g4),
        {"acc", "a.g4", placed(256, {{0, bytes("HEADER\0\0\0\1\0\0\x0D")}, {18, le16(1) + size}}) + g4, 16, 3,
         negativeSteps},
        page("lda", "stored.lda", laserData(0, 0) + storedSteps),
        page("lda", "group3.lda", laserData(2, 0) + reversed(g3)),
        page("lda", "group4.unknown", laserData(5, 1) + g4),
        {"smp", "stored.smp", smp(0) + storedSteps, 16, 3, negativeSteps},
        page("smp", "group3.smp", smp(1) + reversed(g3)),
        page("smp", "group3-2d.smp", smp(2) + reversed(coded(FaxGroup3, 16, 3, FaxTwoDimensional))),
        page("smp", "group4.smp", smp(3) + lsbG4),
        page("smp", "packed.smp", smp(4) + bytes({1, 0x7F, 0xFF, 1, 0x3F, 0xFF, 1, 0x1F, 0xFF})),
    };
}

std::string field(uint32_t type, const std::string& data = {})
{
    // The length counts everything but the leading 0x5A: 2 bytes for itself, 4 for type and flags,
    // 2 zeros and the data. The shift puts the three bytes of the type first and leaves the flags
    // zero.
    return "\x5A" + be16(8 + int(data.size())) + be32(type << 8) + zeros(2) + data;
}

std::vector<MadeFile> structuredFields()
{
    const std::string g4 = coded(FaxGroup4, 16, 3);
    const auto piece = [](const std::string& data) { return "\xFE\x92" + be16(int(data.size())) + data; };
    // The part before the pieces is 20 bytes long and a piece has 4 bytes in front of its data, so
    // the first two coded bytes are 24 and 25.
    const std::string segment = bytes("\x70\0\x91\1\xFF\x94\x09\0") + zeros(4) + be16(16) + be16(3) +
                                "\x95\2\x82\1" + piece(g4.substr(0, 2)) + piece(g4.substr(2));
    // Cutting at 25 separates those two bytes, so the fields have to be joined before the segment
    // is taken apart.
    const std::string image = field(0xD3A8FB) + field(0xD3EEFB, segment.substr(0, 25)) +
                              field(0xD3EEFB, segment.substr(25)) + field(0xD3A9FB);

    const std::string begin = field(0xD3A85F) + field(0xD3A67B, placed(36, {{18, be16(16) + be16(3)}}));
    // A cell is 8 pixels wide and 3 high at the given x. The 1 in the second cell's data is its
    // last pixel, hence black at 8 + 7 = 15. The first cell's rows are spread over two fields.
    const auto cell = [](int x) {
        return field(0xD3AC7B, be16(x) + be16(0) + be16(8) + be16(3) + "\xFF\xFF\xFF\xFF");
    };
    const std::string rows = field(0xD3EE7B, bytes({0x80, 0, 0xC0, 0, 0xE0, 0}));
    return {
        {"ioca", "bare.ica", segment, 16, 3, steps},
        {"ioca", "fields.mod", image, 16, 3, steps},
        MadeFile("ioca", "two.mod", image + image, 16, 3, steps).marked(tvkPictureHoldsMore),
        MadeFile("ioca", "text.unknown", field(0xD3EE9B, "Dear") + image, 16, 3, steps)
            .marked(tvkPictureHoldsMore),
        {"pseg", "no-end.pse", begin + rows, 16, 3, steps},
        {"pseg",
         "cells.pse",
         begin + cell(0) + field(0xD3EE7B, "\x80\xC0") + field(0xD3EE7B, "\xE0") + cell(8) +
             field(0xD3EE7B, bytes({1, 0, 0})) + field(0xD3A97B),
         16,
         3,
         {{0, 0, black}, {1, 0, white}, {2, 2, black}, {15, 0, black}, {15, 1, white}}},
    };
}

std::vector<MadeFile> tiles()
{
    // In group 4 a single 1 bit repeats the line above, and the line above the first is white. So
    // 64 bytes of ones are 512 white rows.
    const std::string tile = coded(FaxGroup4, 512, 512), blank(64, '\xFF');
    const auto entry = [](int index, int flags, const std::string& data) {
        return bytes({index, flags}) + le16(int(data.size()));
    };
    // 515 rows of 65 bytes, which is 520 pixels. That takes two tiles of 512 each way, the right
    // and lower ones mostly outside the page.
    const std::string size = le16(515) + le16(65);
    const std::vector<Spot> spots = {{0, 0, white},   {512, 0, black}, {513, 0, white},
                                     {2, 514, black}, {3, 514, white}, {512, 514, white}};
    // The data follow the order of the entries, not of the tile numbers. Flag 0x80 marks the tile
    // with reversed bits. In a.c4, 13 is where the entries start and 29 = 13 + 4 * 4 where the
    // data start.
    return {
        {"c4", "a.c4",
         le32(13) + size + be32(29) + zeros(1) + entry(2, 0x80, tile) + entry(1, 0, tile) +
             entry(0, 0, blank) + entry(3, 0, blank) + reversed(tile) + tile + blank + blank,
         520, 515, spots},
        {"tg4", "a.tg4",
         placed(40, {{0, le32(40) + size}, {36, "\4"}}) + entry(0, 0, blank) + entry(1, 0, tile) +
             entry(3, 0, blank) + entry(2, 0, tile) + blank + tile + blank + tile,
         520, 515, spots},
    };
}

std::vector<MadeFile> scanners()
{
    const uint32_t red = 0xFF0000, blue = 0x0000FF;
    // The two colours are red and blue. In stored.img the lower row comes first: 1 1 1, then 0 1 0
    // for the top.
    const auto adex = [](int coding) {
        return "PICT" + bytes({coding, 8}) + le16(3) + le16(2) + le16(2) +
               bytes({255, 0, 0, 0, 0, 255, 0, 0});
    };
    const std::vector<Spot> colours = {{0, 0, red}, {1, 0, blue}, {0, 1, blue}};
    const auto vitec = [](int planes) {
        return placed(116, {{1, "\x5B\x07\x20"}, {84, be32(2) + be32(2)}, {106, be16(planes)}});
    };
    const auto autologic = [](int levels) {
        return placed(18, {{0, be32(0xFF040007) + be16(3) + be16(2)}, {17, bytes({levels})}});
    };
    // The length is in units of two bytes, so the data must have an even size.
    const auto block = [](const std::string& data) { return "\xFF\x08" + be16(int(data.size() / 2)) + data; };
    const std::vector<Spot> ink = {{0, 0, black}, {1, 0, white}, {2, 0, white}, {0, 1, white}, {2, 1, black}};
    // In two.pig a pixel has two bits: 0xD0 is 11 01 00 00, so 3 is black and 1 is a third of the
    // way from white, 0xAAAAAA. colour.vit stores three whole planes of 4 bytes one after another.
    // In stored.gm the first row runs on into the second block, and 255 is full ink.
    return {
        {"adex", "stored.img", adex(0) + bytes({1, 1, 1, 0, 1, 0}), 3, 2, colours},
        {"adex", "runs.rle", adex(1) + bytes({0, 0, 0, 0, 9, 0, 1, 1, 2, 0, 0, 1}), 3, 2, colours},
        {"pig", "one.pig", bytes("\1\0\1") + "300000200003..\2" + storedSteps, 16, 3, negativeSteps},
        {"pig", "two.pig", bytes("\1\0\2") + "300000100001..\2\xD0", 4, 1, {{0, 0, black}, {1, 0, 0xAAAAAA}}},
        {"dcpy", "a.img", placed(512, {{0, "\xFF\xFF"}, {6, le16(3) + le16(2)}}) + storedSteps, 16, 3, steps},
        {"vit", "grey.vit", vitec(1) + bytes({255, 0, 0, 0}), 2, 2, {{0, 0, white}, {0, 1, black}}},
        {"vit", "colour.vit", vitec(3) + bytes({255, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 0}), 2, 2, colours},
        {"rlc2",
         "a.rlc",
         be16(2) + be16(8) + be16(1) + be16(3) + be16(5) + be16(0),
         8,
         2,
         {{4, 0, black}, {5, 0, white}, {7, 0, white}, {7, 1, black}}},
        {"gm", "stored.gm", autologic(255) + block(bytes({255, 0})) + block(bytes({0, 0, 0, 255})), 3, 2,
         ink},
        {"gm", "runs.gm4", autologic(16) + block(bytes({15, 0})) + block(bytes({0x85, 0, 0x81, 15})), 3, 2,
         ink},
    };
}

const SpecialCases programCases("FaxPrograms", samples, faxPrograms);
const SpecialCases archiveCases("DocumentArchives", nullptr, archives);
const SpecialCases fieldCases("StructuredFields", nullptr, structuredFields);
const SpecialCases tileCases("TiledPages", nullptr, tiles);
const SpecialCases scannerCases("Scanners", nullptr, scanners);

TEST(Pcl, PrintsFromTheTopWithSetBitsBlack)
{
    const auto job = [](const std::string& raster) {
        return "\033E\033&l0O\033&l0E\033&l2A\033*p0x0Y\033*t300R" + raster + "\033*rC\033&l0H\033E";
    };
    Picture bits(tvkTypeBit, {{0, 1, 1}, {1, 1, 1}}), colours(tvkTypeRgb, {{1, 2, 3}, {4, 5, 6}});
    bits.Xdpi = bits.Ydpi = colours.Xdpi = colours.Ydpi = 300;
    // Row 0 is 0 1 1, and its zero pixel becomes the set bit of 0x80; row 1 has no zero pixel and
    // is sent as 0. The unused bits of the byte stay clear. bytes() is needed because the data
    // contain zeros.
    EXPECT_EQ(written("pcl", bits), job(bytes("\033*r3s2T\033*r1A\033*b0M\033*b1W\x80\033*b1W\0")));
    EXPECT_EQ(
        written("pcl", colours),
        job(bytes(
            "\033*r1s2T\033*t1h2V\033*v6W\0\3\0\10\10\10\033*r2A\033*b0M\033*b3W\1\2\3\033*b3W\4\5\6")));

    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("pcl"));
    // Writing to this device fails as if no space were left, so the saver has to pass on the
    // failed write.
    EXPECT_EQ(tvkSave("/dev/full", &bits, &params), tvkDiskFull);
}

}  // namespace
