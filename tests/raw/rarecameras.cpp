// Decoders of which there is no file at all: random data behind a header that LibRaw knows, or a few cells
// worked out by hand.
#include "libtvk/raw/decoders/table.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/bytes.h"

namespace {

// Runs decoders on data made in the test itself. The hand cases set up a RAW directly, without
// identifying the file, and compare the decoded cells with a list worked out on paper; each case
// runs again on half its file, which must be reported as damage. The other tests put random bytes
// behind a header that is identified in the usual way, and expect the same cells as LibRaw,
// whatever the bytes mean.
typedef std::vector<uint16_t> Values;

std::string words(const Values& values)
{
    std::string result;
    for (const uint16_t value : values)
        result += le16(value);
    return result;
}

// The decoder and the size are set first and describe runs after them, so a case can override the
// common values.
struct HandCase {
    const char* what;
    RAW::Decoder decoder;
    int width, height;
    std::string file;
    std::function<void(RAW&)> describe;
    Values expected;  // cells, or the four channels of each pixel
};

void withMosaic(RAW& raw)
{
    raw.cfa_pattern = 0x94949494;
}

void withStrips(RAW& raw)
{
    raw.samples_per_pixel = 2;
    raw.tile_length = 1;
}

// The four strip places are stored in falling order, 28 to 16, so a decoder that ignored them and
// read straight on would start with 7 instead of 1. The first two strips are one plane, 1 to 4,
// and the last two the other, 5 to 8.
const std::string leafFile = le32(28) + le32(24) + le32(20) + le32(16) + words({7, 8, 5, 6, 3, 4, 1, 2});
const std::string sinarFile = le32(16) + le32(24) + le32(32) + le32(40) +
                              words({1, 2, 3, 4, 11, 12, 13, 14, 21, 22, 23, 24, 31, 32, 33, 34});

// Packs three values of 10 bits above two unused low bits: rmfWord(10) holds 10, 11 and 12. In the
// expected cells a row moves four columns to the left, and its first four cells wrap round into
// another row: 14 lands in row 0, column 0, but 10 in row 1, column 2.
uint32_t rmfWord(uint32_t first)
{
    return first << 2 | (first + 1) << 12 | (first + 2) << 22;
}

// Its only code, one bit long, stands for a difference of 3 bits.
const std::string hasselbladHead =
    bytes("\xFF\xD8\xFF\xC4\0\x14\0\1") + std::string(15, '\0') +
    bytes("\3\xFF\xC3\0\x0B\x10\0\1\0\2\1\0\x11\0\0\xFF\xDA\0\x08\1\0\0\1\0\0");

// With all Sinar shots, each shot is moved by a cell against the first. Pixel 0 therefore gathers
// 1 from the first shot, 12 from the second one column on, 23 from the third one row down, and 34
// from the fourth, which is moved both ways.
const HandCase handCases[] = {
    {"Leaf, planes",
     &RAW::leaf_hdr_load_raw,
     2,
     2,
     leafFile,
     withStrips,
     {1, 5, 0, 0, 2, 6, 0, 0, 3, 7, 0, 0, 4, 8, 0, 0}},
    {"Leaf, second shot",
     &RAW::leaf_hdr_load_raw,
     2,
     2,
     leafFile,
     [](RAW& raw) {
         withStrips(raw);
         withMosaic(raw);
         raw.shot_index = 1;
     },
     {5, 6, 7, 8}},
    {"Sinar, all shots",
     &RAW::sinar_4shot_load_raw,
     2,
     2,
     sinarFile,
     [](RAW&) {},
     {12, 1, 23, 34, 2, 0, 0, 24, 0, 0, 3, 14, 0, 0, 0, 4}},
    {"Sinar, last shot",
     &RAW::sinar_4shot_load_raw,
     2,
     2,
     sinarFile,
     [](RAW& raw) {
         withMosaic(raw);
         // There are four shots, so a number beyond them has to mean the last.
         raw.shot_index = 9;
     },
     {31, 32, 33, 34}},
    {"Imacon",
     &RAW::imacon_full_load_raw,
     2,
     1,
     words({1, 2, 3, 4, 5, 6}),
     [](RAW&) {},
     {1, 2, 3, 0, 4, 5, 6, 0}},
    {"Kodak preview",
     &RAW::kodak_thumb_load_raw,
     2,
     1,
     words({1, 2, 3, 4}),
     [](RAW& raw) { raw.preview_layout = 2 << 5 | 12; },
     {1, 2, 0, 0, 3, 4, 0, 0}},
    {"Canon RMF",
     &RAW::canon_rmf_load_raw,
     6,
     3,
     le32(rmfWord(10)) + le32(rmfWord(13)) + le32(rmfWord(20)) + le32(rmfWord(23)) + le32(rmfWord(30)) +
         le32(rmfWord(33)),
     withMosaic,
     {14, 15, 30, 31, 32, 33, 24, 25, 10, 11, 12, 13, 34, 35, 20, 21, 22, 23}},
    // The differences are 4, 6 and -7, -5.
    {"Hasselblad, two shots",
     &RAW::hasselblad_load_raw,
     2,
     1,
     hasselbladHead + le32(0b00'100'110'00'000'010 << 16),
     [](RAW& raw) { raw.samples_per_pixel = 2; },
     {0x4002, 0x3FFC, 0, 0, 0, 0, 0, 0}},
};

TEST(RawRareCameras, CellsWorkedOutByHand)
{
    for (const HandCase& row : handCases) {
        for (const bool cut : {false, true}) {
            SCOPED_TRACE(row.what);
            RawBench bench(row.file.substr(0, row.file.size() / (cut ? 2 : 1)));
            RAW& raw = *bench.raw;
            raw.raw_decoder = row.decoder;
            raw.raw_width = raw.width = row.width;
            raw.raw_height = raw.height = row.height;
            raw.colors = 3;
            raw.maximum = 0xFFFF;
            row.describe(raw);
            // A message must come exactly when the file is cut; what was decoded until then is not
            // compared.
            ASSERT_EQ(bench.decode() != nullptr, cut);
            // A decoder fills either the mosaic or the image, whose pixels of four channels are
            // read here as one run of numbers.
            const uint16_t* const decoded = raw.raw_image ? raw.raw_image : raw.image->data();
            EXPECT_TRUE(cut || Values(decoded, decoded + row.expected.size()) == row.expected)
                << testing::PrintToString(Values(decoded, decoded + row.expected.size()));
        }
    }
}

void expectAsLibRaw(const std::string& file, const char* decoder, int columnsLeftOut = 0)
{
    RawBench bench(file);
    ASSERT_TRUE(bench.identify());
    ASSERT_TRUE(bench.raw->raw_decoder && bench.raw->raw_decoder == decoderNamed(decoder));
    // Random bytes may well count as damage, so the message is no failure here and is kept for the
    // report.
    const char* const damage = bench.decode();
    EXPECT_EQ(differenceFromLibRaw(bench, 0, columnsLeftOut), "") << (damage ? damage : "");
}

TEST(RawRareCameras, EncipheredSony)
{
    const uint32_t mosaic = 32803;
    const Bytes head = file({3360, 64, 14, 1, mosaic}, "", {{TiffMake, "SONY"}, {272, "DSC-F828"}});
    expectAsLibRaw(head + randomBytes(1400000), "sony_load_raw");
}

TEST(RawRareCameras, Smal)
{
    const int width = 64, height = 48, size = 20000;
    // Fills up to exactly the size that the header states.
    const auto withHead = [&](const std::string& head) { return head + randomBytes(size - head.size()); };
    const std::string sides = le16(height) + le16(width);
    expectAsLibRaw(withHead(bytes("\0\0\6\0\0\0\0\0") + le32(size) + sides + le16(100)), "smal_v6_load_raw");

    std::string head = bytes("\0\0\x09") + le32(size) + le32(200) + sides;
    // Each resize pads with zeros up to the place of the next field, so the fields must be added
    // in rising order.
    head.resize(67);
    head += le32(100) + '\2';
    head.resize(78);
    head += '\x24';  // rows with holes
    head.resize(88);
    head += le32(10000);
    head.resize(100);
    // Byte 67 points to this table at byte 100 and gives its two segments. The second starts at
    // cell 64 * 20 = 1280 and byte 700, which leaves the first 700 bytes for 20 rows.
    head += le32(0) + le32(0) + le32(width * 20) + le32(700);  // the first segment runs out of data
    expectAsLibRaw(withHead(head), "smal_v9_load_raw", 2);  // holes at the edge stay, and are undefined there
}

}  // namespace
