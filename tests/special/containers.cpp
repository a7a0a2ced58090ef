// Pictures inside the files of applications.
#include <gtest/gtest.h>

#include "libtvk/api/load.h"
#include "tests/special/cases.h"
#include "tests/special/loading.h"

namespace {

// Builds application files in memory, each with a picture inside, and states what loading them
// must give: size, spots of colour, flags, and which picture of how many. The helpers wrap raw
// bytes into headers, records and chunks; decoys stand where a careless reader would pick the
// wrong picture. The functions return lists of cases, which the constants at the end pass on under
// a group name. Separate tests check error texts and the counting of pictures.
const uint32_t red = 0xFF0000, blue = 0x0000FF, white = 0xFFFFFF, black = 0;
const uint32_t previewAndMore = tvkPicturePreview | tvkPictureHoldsMore;
// Starts the complete files of compoundFile, but also bare headers with no directory to follow, so
// the signature alone says nothing about how the picture is reached.
const std::string compoundSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

std::vector<Sample> samples()
{
    std::vector<Sample> all = {Sample("hpi").meanBelow(2), Sample("abr").marked(previewAndMore),
                               Sample("zbr").marked(previewAndMore)};
    for (const char* format : {"blend", "cdr", "cmx", "iam", "ipn", "ipt", "pfi", "sdg", "skp", "wpg", "xar"})
        all.push_back(Sample(format).marked(tvkPicturePreview));
    for (const char* format : {"ppt", "pld"})
        all.push_back(Sample(format).marked(tvkPicturePreview).meanBelow(2));
    return all;
}

// Expects the picture of commonFile, so the content must hold that one and may hold decoys
// besides. Files with a size and colours of their own go through preview() instead.
MadeFile document(const char* format, const char* name, const std::string& content)
{
    return wrapping(format, name, content).marked(tvkPicturePreview);
}

MadeFile preview(MadeFile file)
{
    return file.marked(tvkPicturePreview);
}

uint32_t sizeOf(const std::string& data)
{
    return uint32_t(data.size());
}

// A picture that must not be taken for the one of commonFile.
std::string decoy(const char* format)
{
    return written(format, Picture(tvkTypeRgb, {{0, 255, 0}}));
}

// One stream, "Pictures", whose short sectors run backwards. Sectors: table, directory, short table, short
// data.
std::string compoundFile(const std::string& content)
{
    // Both divisions round up: 130 bytes need 3 short sectors of 64, and these fit in 1 sector,
    // which holds 8. Content may have at most 8192 bytes, because the short table has to fit one
    // sector of 128 entries.
    const uint32_t end = 0xFFFFFFFE, shortSectors = (sizeOf(content) + 63) / 64,
                   sectors = (shortSectors + 7) / 8;
    // Entries 0 to 2 stand for the table itself, the directory and the short table, each a single
    // sector, so the data starts at sector 3.
    std::string table = le32(0xFFFFFFFD) + le32(end) + le32(end), shortTable, data;
    // Entry 2 + i names the sector after it, and the last one ends the chain: with two data
    // sectors entry 3 holds 4 and entry 4 holds the end mark.
    for (uint32_t i = 1; i <= sectors; ++i)
        table += le32(i < sectors ? 3 + i : end);
    // Each piece goes in front of the earlier ones, so the start of the content comes last. Three
    // pieces give the chain 2, 1, 0, end; reading the short sectors in file order would mix up the
    // records.
    for (uint32_t i = 0; i < shortSectors; ++i) {
        shortTable += le32(i > 0 ? i - 1 : end);
        // The last piece is filled up to 64 bytes, while the directory keeps the true size, so the
        // filling does not count as content.
        data.insert(0, placed(64, {{0, content.substr(64 * i, 64)}}));
    }
    // Fills up with 0xFF, the mark of an unused table entry. The start must not exceed 512 bytes,
    // or the unsigned subtraction wraps.
    const auto sector = [](const std::string& start) {
        return start + std::string(512 - start.size(), '\xFF');
    };
    // 9 and 6 are the powers of two for sectors of 512 and 64 bytes. Placing 80 bytes leaves 76 to
    // 79 zero, which names sector 0 as the table. The second directory entry repeats the offsets
    // of the first 128 bytes further on: 116 holds the sector where the short data begins, 244 the
    // short sector where the stream begins, which is the last one.
    return sector(placed(80, {{0, compoundSignature},
                              {30, le16(9) + le16(6)},
                              {48, le32(1) + le32(0) + le32(4096) + le32(2) + le32(1) + le32(end)}})) +
           sector(table) +
           placed(512, {{66, "\5"},
                        {116, le32(3) + le32(sizeOf(data))},
                        {128, bytes("P\0i\0c\0t\0u\0r\0e\0s")},
                        {194, "\2"},
                        {244, le32(shortSectors - 1) + le32(sizeOf(content))}}) +
           sector(shortTable) + data;
}

// The length covers the head as well as the picture, so stepping over a record by its length lands
// on the next one.
std::string presentationRecord(uint32_t type, size_t headSize, const std::string& picture)
{
    return le32(type) + le32(uint32_t(headSize + picture.size())) + zeros(headSize) + picture;
}

std::vector<MadeFile> scanned()
{
    const std::string png = commonFile("png"), jpeg = commonFile("jpeg"), bmp = commonFile("bmp");
    const std::string otherPng = decoy("png"), otherJpeg = decoy("jpeg"), gif = commonFile("gif");
    // Three records but two pictures: the one with "metafile" must not be counted, so the jpeg is
    // expected at index 1 of 2.
    const std::string records = presentationRecord(0xF01E6E00, 17, otherPng) +
                                presentationRecord(0xF01B2160, 0, "metafile") +
                                presentationRecord(0xF01D46B0, 33, jpeg);
    // Nothing but the signature is set, so no directory leads to what follows and it has to be
    // found by searching.
    const std::string compoundHead = placed(512, {{0, compoundSignature}});
    // A texture is 28 bytes longer than its picture, 24 in front and 4 behind; the second one in
    // a.pe4 starts after that distance.
    const auto texture = [](const std::string& picture) {
        return le16(57) + zeros(6) + le32(sizeOf(picture)) + zeros(12) + picture + zeros(4);
    };
    const auto chunk = [](uint32_t type, const std::string& data) {
        return le32(type) + le32(sizeOf(data)) + zeros(4) + data;
    };
    const std::string artrage = "Ambient Design Project file. ..";
    // Pictures are numbered from 0: in a.xar the png follows a gif and a jpeg, hence 2 of 3. In
    // a.pzp a \x89PNG without the rest of the signature precedes the real png, so a search for
    // those four bytes would stop too early. In second.ptg the chunk type has to decide, since the
    // decoy under 0xFF003081 comes before the wanted 0xFF003B00.
    return {
        document("pps", "a.pps", compoundFile(records)).picture(1, 2),
        document("ppt", "no-directory.ppt", compoundHead + records).picture(1, 2),
        document("ipt", "a.ipt", compoundFile("thumbnail" + png)),
        document("upe4", "a.pe4", placed(676, {{0, "IIO2"}}) + texture(otherJpeg) + texture(jpeg))
            .picture(1, 2),
        document("pzp", "a.pzp", compoundHead + ".\x89PNG..." + png),
        document("aphp", "a.php", be32(24) + "XPB!" + otherJpeg + jpeg).picture(1, 2),
        document("xar", "a.xar",
                 "XARA" + zeros(8) + le32(1) + zeros(5) + le32(sizeOf(gif)) + gif + otherJpeg + png)
            .picture(2, 3),
        document("cncd", "a.ncd", "COVER EDITOR" + png),
        document("cnct", "a.nct", "COVER EDITOR" + otherPng + png).picture(1, 2),
        document("btn", "a.btn", zeros(12) + "TPF0." + bmp),
        document("ssp", "a.ssp", "AXSSP" + otherPng + jpeg).picture(1, 2),
        document("hta", "a.hta", placed(64, {{0, "\x89HTA"}}) + png),
        document("tsk", "a.tsk", "MSCF" + otherPng + gif + otherJpeg).picture(1, 3),
        document("crd", "a.crd", "\tCardMaker." + jpeg + otherJpeg),
        document("skp", "a.skb", "\x0ESketchUp Model" + png),
        document("skf", "a.skf", placed(131, {{0, "\n"}}) + bmp),
        document("qcad", "a.cad", le32(10) + bmp),
        document("pld", "a.pld", placed(146, {{0, "Photo Line Document"}}) + png),
        document("ptg", "first.ptg", artrage + "Paintbox......" + chunk(0xFF00300B, png) + chunk(1, "layer")),
        document("ptg", "second.ptg",
                 artrage + "ArtRage 2......" + chunk(1, "x") + chunk(0xFF003081, otherPng) +
                     chunk(0xFF003B00, png)),
    };
}

TEST(ScannedDocuments, SayWhenTheyHaveNoPicture)
{
    // The container is complete and its stream readable, but no record is in it. The expected text
    // begins with PPS although the name ends in ppt.
    EXPECT_EQ(loadedAs("a.ppt", compoundFile("text only")).errorText, "PPS : No images !");
    EXPECT_EQ(loadedAs("a.skp", "\x0ESketchUp Model").errorText, "SKP : No preview !");
}

TEST(ScannedDocuments, StopCountingWhenOnePictureIsEnough)
{
    Folder folder;
    folder.add("a.ssp", "AXSSP" + repeated(commonFile("png"), 3));
    TVK_FILEINFO info;
    // Three pictures follow one another, yet the flag must end the search at the first, so the
    // count is 1 and not 3.
    EXPECT_EQ(tvkFileInformation(folder.path("a.ssp").c_str(), -1, tvkLoadOnePicture, &info), tvkOk);
    EXPECT_EQ(info.NumberOfImages, 1);
    tvkFileInformationFree(&info);
}

std::vector<MadeFile> located()
{
    const std::string png = commonFile("png"), jpeg = commonFile("jpeg"), bmp = commonFile("bmp");
    const std::string tiff = commonFile("tiff"), galleryHead = "SGA3" + zeros(7);
    // An entry is 307 bytes longer than its picture, 40 in front and 267 behind, so the jpeg of
    // a.pst starts one whole entry after the decoy's.
    const auto pattern = [](const std::string& picture) {
        return placed(40, {{0, le32(20) + le32(sizeOf(picture))}, {32, le32(3)}}) + picture + zeros(3 + 264);
    };
    // Where a header names the place of the picture, the number equals the header's length: 300 in
    // a.afx, 48 in a.tjp, 50 in a.pp4. Change both together. \211 is octal because after \x89 the
    // letters A and F would be read as more hex digits. In a.sdt the common picture is expected
    // upside down, with its red at row 13 instead of row 2.
    return {
        document("fff", "a.fff", placed(3272, {{452, "hairstyles & cosmetic  "}}) + jpeg),
        document("upst", "a.pst",
                 placed(536, {{0, "IIO1"}, {256, "\2"}}) + pattern(decoy("jpeg")) + pattern(jpeg))
            .picture(1, 2),
        document("pan", "a.pan", placed(64, {{0, "IPSM"}}) + jpeg),
        document("afx", "a.afx", placed(300, {{0, "\211AFX"}, {284, be32(300)}}) + jpeg),
        document("psf", "a.psf", placed(216, {{0, "FSPA"}, {28, "\2"}, {124, le32(200)}}) + jpeg)
            .picture(5, 2),
        document("sdg", "a.sdg", galleryHead + decoy("bmp") + "title" + galleryHead + bmp).picture(1, 2),
        document("tjp", "a.tjp", placed(48, {{0, "TPC\n"}, {24, be32(2)}, {44, be32(48)}}) + jpeg)
            .picture(1, 2),
        document("xp0", "a.xp0", placed(1779, {{0, "\1"}}) + jpeg),
        preview({"sdt",
                 "a.sdt",
                 placed(32, {{0, "SMARTDRW"}}) + commonFile("gif"),
                 16,
                 16,
                 {{2, 2, blue}, {2, 13, red}}}),
        document("zmf", "a.zmf", placed(3072, {{0, compoundSignature}}) + bmp),
        document("fpr", "a.fpr", zeros(4) + png),
        wrapping("frm2", "a.frm", png),
        document("pp4", "a.pp4", placed(50, {{0, "II"}, {42, le32(50)}}) + tiff),
        document("pp5", "a.pp5", "PPUBII.I.." + tiff),
    };
}

std::vector<MadeFile> ownLayouts()
{
    // Four bytes a colour, in the order blue, green, red, zero: index 0 is red and index 1 is
    // blue.
    const std::string palette = bytes({0, 0, 255, 0, 255, 0, 0, 0});
    // Swapped colour channels or rows taken in the wrong order each fail at least one of these
    // spots.
    const std::vector<Spot> spots = {{0, 0, red}, {1, 0, blue}, {0, 1, blue}};
    // The length leaves out the byte that pads odd data. "odd" has 3 bytes, so the DISP chunk
    // after it is found only by stepping over that byte.
    const auto chunk = [](const char* type, const std::string& data) {
        return type + le32(sizeOf(data)) + data + zeros(data.size() % 2);
    };
    const auto bitmap = [](int bits) {
        return placed(40, {{0, le32(40) + le32(2) + le32(2) + le16(1) + le16(bits)}});
    };
    const auto interleaf = [](int bits) {
        return placed(31, {{0, "\x89OPS"}, {18, be16(3) + be16(2) + be16(bits)}});
    };
    const std::string hemera = placed(32, {{0, "\x89HPI"}, {24, "\1"}}) + commonFile("jpeg");
    // Opaque except at one point: alpha 100 there proves that the mask was joined to the jpeg.
    Numbers mask(16, std::vector<int>(16, 255));
    mask[2][2] = 100;
    // In short-rows.pat 0xC0 is 11, blue and blue, for the lower row, and 0x40 is 01, red and
    // blue, for the upper; rows take 2 bytes, not the usual 4. In page.cdr a row is 6 bytes padded
    // to 8, so bytes 10 and 11 are the red of the first upper pixel and the blue of the second. In
    // planes.iimg each row of 12 bytes holds three planes of 3, which makes bytes 7 and 18 blue.
    return {
        preview({"cpat", "short-rows.pat",
                 chunk("RIFF", "CDR5" + chunk("vrsn", "odd") +
                                   chunk("DISP", le32(8) + bitmap(1) + palette + bytes({0xC0, 0, 0x40, 0}))),
                 2, 2, spots}),
        preview({"cdr", "page.cdr",
                 chunk("RIFF", "CDR4" + chunk("LIST", "page" + chunk("id  ", "..") +
                                                          chunk("imhd", zeros(14) + bitmap(24) +
                                                                            placed(16, {{0, "\xFF"},
                                                                                        {10, "\xFF\xFF"}})))),
                 2, 2, spots}),
        preview({"cbmf", "a.bmf",
                 placed(1133, {{0, "@CorelBMF"}, {109, palette}}) + std::string(95 * 96, '\1') + zeros(1) +
                     std::string(95, '\1'),
                 96, 96, spots}),
        preview({"wpg",
                 "a.wpg",
                 placed(16, {{0, "\xFFWPC\x10"}, {8, "\1\x16\1"}}) + "\x0E\x0A" + le16(254) + le16(10) +
                     bytes({255, 0, 0, 0, 0, 255, 20, 30}) + zeros(10) + le16(2) + le16(4) + le16(8) +
                     zeros(4) + bytes({2, 254, 255, 0x80, 9, 0, 2}),
                 2,
                 4,
                 {{0, 0, red}, {1, 0, blue}, {0, 1, blue}, {0, 3, blue}}}),
        {"iimg", "palette.iimg",
         interleaf(8) + placed(768, {{0, "\xFF"}, {513, "\xFF"}}) + bytes({0, 1, 0, 0, 1, 0, 0, 0}), 3, 2,
         spots},
        {"iimg", "planes.iimg", interleaf(24) + placed(24, {{0, "\xFF"}, {7, "\xFF"}, {18, "\xFF"}}), 3, 2,
         spots},
        preview({"blend",
                 "big-endian.blend",
                 "BLENDER_V250TEST" + be32(16) + zeros(12) + be32(1) + be32(2) + be32(0x0000FFFF) +
                     be32(0xFF000080),
                 1,
                 2,
                 {{0, 0, red, 0x80}, {0, 1, blue}}}),
        wrapping("tnl", "jpeg.tnl", placed(168, {{0, "DISPTNL5"}}) + commonFile("jpeg")),
        {"tnl",
         "grey.tnl",
         placed(174, {{0, "DISPTNL4"}, {16, le32(3) + le32(2)}, {168, "\xFF"}}),
         3,
         2,
         {{0, 0, white}, {0, 1, black}}},
        MadeFile("hpi", "a.hpi", hemera + written("png", Picture(tvkTypeGrey, mask)), 16, 16,
                 {{2, 2, red, 100}, {13, 2, blue}})
            .within(12),
        wrapping("hpi", "other-size.hpi", hemera + decoy("png")).marked(tvkPictureHoldsMore),
    };
}

std::vector<MadeFile> brushes()
{
    // Top 5, left 7, bottom 7, right 10: the tip is 10 - 7 = 3 wide and 7 - 5 = 2 high.
    const auto tip = [](int bits, int packed) {
        return be32(5) + be32(7) + be32(7) + be32(10) + be16(bits) + bytes({packed});
    };
    const auto old = [](int type, const std::string& data) { return be16(type) + be32(sizeOf(data)) + data; };
    // The length leaves out the padding to a multiple of 4. The 8-bit tip below gives 47 + 25 = 72
    // and no padding, the 16-bit one 47 + 31 = 78 and 2 bytes.
    const auto modern = [](const std::string& data) {
        return be32(47 + sizeOf(data)) + zeros(47) + data + zeros((4 - (47 + data.size()) % 4) % 4);
    };
    const std::string plain = tip(8, 0) + bytes({255, 0, 0, 0, 0, 0});
    // The rows take 4 and 2 bytes. In the first, 0 copies one byte, 255, and 255 repeats the next
    // twice; in the second, 254 repeats 0 three times.
    const std::string packed = tip(8, 1) + be16(4) + be16(2) + bytes({0, 255, 255, 0, 254, 0});
    // The second tip has two bytes a sample, high byte first: FF 00 is white, while 00 FF is
    // nearly 0 and expected black. Taking the low byte would swap them.
    const std::string section =
        modern(tip(8, 0) + zeros(6)) + modern(tip(16, 0) + placed(12, {{0, "\xFF"}, {3, "\xFF"}}));
    const std::vector<Spot> spots = {{0, 0, white}, {1, 0, black}, {0, 1, black}};
    // 1.abr announces two brushes, but the one of type 1 brings no picture, so a second is not
    // expected.
    return {
        preview(
            {"abr", "1.abr", be16(1) + be16(2) + old(1, zeros(14)) + old(2, zeros(15) + plain), 3, 2, spots}),
        preview({"abr", "2.abr", be16(2) + be16(1) + old(2, zeros(6) + be32(2) + zeros(4 + 9) + packed), 3, 2,
                 spots}),
        preview(
            {"abr", "6.abr", be16(6) + be16(1) + "8BIMsamp" + be32(sizeOf(section)) + section, 3, 2, spots})
            .picture(1, 2),
    };
}

// The second argument gives samples and the third made files; nullptr stands for a group without
// the one or the other.
const SpecialCases realCases("Documents", samples, nullptr);
const SpecialCases scannedCases("ScannedDocuments", nullptr, scanned);
const SpecialCases locatedCases("LocatedPictures", nullptr, located);
const SpecialCases layoutCases("DocumentPreviews", nullptr, ownLayouts);
const SpecialCases brushCases("Brushes", nullptr, brushes);

}  // namespace
