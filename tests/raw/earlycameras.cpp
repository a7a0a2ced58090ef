// The first digital cameras: JPEG pictures in files of their own, and the bytes of a CCD.
#include <numeric>

#include "libtvk/api/formats.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/bytes.h"
#include "tests/support/jpegfile.h"
#include "tests/support/samples.h"

namespace {

// Null: the file is known by its content.
RawLoad::Options as(const char* format)
{
    return [format](TVK_LOAD_PARAMS& params) {
        params.Format = int16_t(format ? tvkFormatGetIndex(format) : -1);
    };
}

// Fills up with zero bytes, and would cut a start that is longer than the size.
std::string padded(std::string start, size_t size)
{
    start.resize(size);
    return start;
}

// One directory entry of 16 bytes: the tag, then the size of its part, highest byte first. It
// holds no offset, so the place of a part follows from the sizes of the parts before it.
std::string camEntry(int tag, size_t size)
{
    return padded(bytes({0, tag}) + be32(uint32_t(size)), 16);
}

TEST(RawEarlyCameras, JpegsInside)
{
    const std::string jpeg = makeJpeg({24, 16, 90}), other = makeJpeg({8, 8});
    // The first file has two pictures, and the wanted one lies second, so the reader has to step
    // over the other. The rest hold the place of the JPEG as a number in their header: 600 at byte
    // 56, 124 at byte 8 and 700 at byte 56.
    const std::pair<const char*, std::string> files[] = {
        {"QV-7000x Camera",
         bytes("\7 MM\0\2") + camEntry(4, other.size()) + camEntry(7, jpeg.size()) + other + jpeg},
        {"Ricoh Digital Camera", padded(padded("\x80>DSCIM", 56) + be32(600), 600) + jpeg},
        {"Sony DSC-F1 Cyber-shot", padded(std::string(8, '\1') + be32(124), 124) + jpeg},
        {"Sega SJ-1 DIGIO", padded(padded("SJPX\1", 56) + be32(700), 700) + jpeg},
    };
    for (const auto& [description, file] : files) {
        SCOPED_TRACE(description);
        const RawLoad load(file, as(nullptr));
        ASSERT_TRUE(load.isWhole());
        EXPECT_STREQ(load.info.Description, description);
        EXPECT_EQ(load.picture.Width, 24);
        // Tries lengths of 1, 98, 195 and so on, which cut the header as well as the picture.
        for (size_t size = 1; size < file.size() - 4; size += 97)
            EXPECT_FALSE(RawLoad(file.substr(0, size), as(nullptr)).isWhole()) << size;
    }
    // An entry with tag 5 alone gives no picture that is known, so the file is declined with a
    // text.
    const RawLoad unknown(bytes("\7 MM\0\1") + camEntry(5, jpeg.size()) + jpeg, as("cam"));
    EXPECT_EQ(unknown.result, tvkDeclined);
    EXPECT_STREQ(unknown.info.ErrorText, "CAM : Not supported !");
}

TEST(RawEarlyCameras, RealFiles)
{
    SKIP_WITHOUT_SAMPLES();
    const struct {
        const char *name, *format;
        int width, height;
    } files[] = {
        {"casio-qv11.cam", nullptr, 480, 240},         {"casio-qv5000-large.cam", nullptr, 1280, 960},
        {"casio-qv5000-small.cam", nullptr, 640, 480}, {"konica.kqp", "kqp", 600, 400},
        {"kodak-dc120-jpeg.kdc", "kdc", 848, 488},     {"cut/sony-f1.pmp", nullptr, 8, 8}};
    for (const auto& [name, format, width, height] : files) {
        const std::string file = rawSample(name);
        const RawLoad load(file, as(format));
        EXPECT_TRUE(load.isWhole()) << name;
        EXPECT_EQ(std::pair(load.picture.Width, load.picture.Height), std::pair(width, height)) << name;
        // Cuts to 1, 4 and 7 tenths of the file.
        for (size_t tenths = 1; tenths < 9; tenths += 3)
            EXPECT_FALSE(RawLoad(file.substr(0, file.size() * tenths / 10), as(format)).isWhole())
                << name << tenths;
    }
}

// Bands of black, red, green, blue and white behind the four filters.
std::string ccdBytes(int columns)
{
    const int bands[5][3] = {{0, 0, 0}, {80, 8, 8}, {8, 80, 8}, {8, 8, 50}, {80, 80, 50}};
    // How much of red, green and blue each filter lets through, by odd and even row and column. A
    // cell is half the weighted sum: the red band {80, 8, 8} gives (80 + 8 + 16) / 2 = 52 in the
    // first cell and (160 + 8 + 8) / 2 = 88 behind the filter of odd rows and columns.
    const int filters[2][2][3] = {{{1, 1, 2}, {1, 2, 0}}, {{0, 2, 1}, {2, 1, 1}}};
    std::string ccd;
    for (int row = 0; row < 243; ++row)
        for (int col = 0; col < columns; ++col)
            ccd += char(
                std::inner_product(bands[row / 49], bands[row / 49] + 3, filters[row & 1][col & 1], 0) / 2);
    return ccd;
}

TEST(RawEarlyCameras, CcdColours)
{
    // The stated width is the 16-bit number at byte 550, and the cells begin at the given place.
    const auto dc25 = [](int statedWidth, size_t start) {
        return padded(padded("MM", 550) + be32(uint32_t(statedWidth) << 16), start);
    };
    const std::pair<int, std::string> files[] = {{500, padded("COME", 640) + ccdBytes(512)},
                                                 {500, dc25(493, 15936) + ccdBytes(512)},
                                                 {246, dc25(320, 15680) + ccdBytes(256)}};
    for (const auto& [width, file] : files) {
        const RawLoad load(file, as(nullptr));
        ASSERT_TRUE(load.isWhole());
        ASSERT_EQ(std::pair(load.picture.Width, load.picture.Height), std::pair(width, 241));
        EXPECT_EQ(colourAt(load.picture, 100, 20), (Colour{0, 0, 0, 255}));
        for (int c = 0; c < 3; ++c) {
            for (int cell = 0; cell < 4; ++cell) {
                // The bands are 49 rows high, so 72, 121 and 170 lie near the middle of red, green
                // and blue. Four neighbouring cells are looked at so that each filter position is
                // covered.
                const Colour seen = colourAt(load.picture, 100 + cell % 2, 72 + 49 * c + cell / 2);
                EXPECT_GT(seen[c], 80 + std::max(seen[(c + 1) % 3], seen[(c + 2) % 3])) << c << cell;
            }
        }
    }
    // A total of 77888 bytes is that of the narrow file, 15680 + 256 * 243, but the header states
    // the wide one, whose cells are then missing.
    EXPECT_EQ(RawLoad(dc25(493, 77888), as("k25")).isWhole(), false);
    // A picture without any colour or contrast, even all black, still counts as whole.
    for (const char level : {0, 100})
        EXPECT_TRUE(RawLoad(padded("COME", 640) + std::string(512 * 243, level), as(nullptr)).isWhole());
}

}  // namespace
