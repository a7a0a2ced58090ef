// Decoders, readers and stages that no file at hand reaches, on cases worked by hand.
#include <gtest/gtest.h>

#include <cmath>

#include "libtvk/raw/develop/colourspace.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"

namespace {

// Calls single readers, decoders and development stages directly and checks their results against
// numbers worked out by hand. Most tests fill in the few fields of a RAW that the stage reads, run
// it, and look at some cells where a likely mistake would show. Cells prepares a mosaic from a
// function of row and column, and describe sets up a decoder whose raw and visible sizes are the
// same until a test changes them.
const uint32_t redGreenBlueGreen = 0xB4B4B4B4;

// With a mosaic whose cells the function gives.
struct Cells : RawBench {
    Cells(int width, int height, const std::function<int(int row, int col)>& value)
    {
        raw->width = width;
        raw->height = height;
        raw->colors = 3;
        raw->maximum = 4095;
        raw->cfa_pattern = redGreenBlueGreen;
        // The size must be set before the mosaic is allocated and filled.
        raw->allocate_mosaic();
        for (int i = 0; i < width * height; ++i)
            raw->mosaic[i] = uint16_t(value(i / width, i % width));
    }
    int at(int row, int col) const { return raw->mosaic_row(row)[col]; }
};

void describe(RAW& raw, RAW::Decoder decoder, int width, int height, uint32_t pattern)
{
    raw.raw_decoder = decoder;
    raw.raw_width = raw.width = width;
    raw.raw_height = raw.height = height;
    raw.cfa_pattern = pattern;
    raw.colors = 3;
}

TEST(RawInput, ReadsNumbersOfEveryType)
{
    // Read in the order of the loop: FFFE is -2, then -3 / 2, the float 1.5, the double 1 and the
    // byte 7. The length is given because the text contains zeros. One byte, 0x12, is left for
    // get2, and the missing second one reads as FF.
    RawBench bench(Bytes("\xFF\xFE\xFF\xFF\xFF\xFD\0\0\0\2\x3F\xC0\0\0\x3F\xF0\0\0\0\0\0\0\7\x12", 24));
    RAW& raw = *bench.raw;
    raw.byte_order = RAW::bigEndian;
    for (const auto& [type, value] : {std::pair(8, -2.0), {10, -1.5}, {11, 1.5}, {12, 1.0}, {1, 7.0}})
        EXPECT_EQ(raw.getreal(type), value) << type;
    EXPECT_FALSE(raw.ran_out);
    EXPECT_EQ(raw.get2(), 0x12FF);
    EXPECT_TRUE(raw.ran_out);

    const char text[] = "Leaf Aptus";
    EXPECT_EQ(my_strcasestr(text, "APT"), text + 5);
    // Within 7 characters the text ends at "Leaf Ap", one short of a match.
    EXPECT_EQ(my_memmem(text, 7, "Apt", 3), nullptr);
}

TEST(RawCurves, SplineRunsThroughItsPoints)
{
    RawBench bench;
    const int x[] = {0, 20000, 40000, 65535}, y[] = {0, 30000, 45000, 65535};
    bench.raw->cubic_spline(x, y, 4);
    const uint16_t* const curve = bench.raw->curve;
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(curve[x[i]], y[i], 1);
    // The slopes over 100 steps on both sides of the second point must nearly agree.
    EXPECT_NEAR(curve[20000] - curve[19900], curve[20100] - curve[20000], 2);  // without a corner
    // Two equal places leave an interval of no width, which must be refused.
    const int falling[] = {0, 5, 5, 9};
    EXPECT_THROW(bench.raw->cubic_spline(falling, y, 4), RawDamage);
}

TEST(RawDecoders, PowerShot600)
{
    // The even rows are all 0x201, the odd ones 0x102, with a black of 14 in the last 40 columns.
    Bytes file;
    // Ten bytes hold 8 cells of 10 bits, eight upper parts and two bytes of low bits: 0x80 * 4 + 1
    // = 0x201, and 3 * 4 + 2 = 14. The file stores the 21 even rows first and then the 20 odd
    // ones. Groups 107 to 111 are the last 40 columns.
    for (int row = 0; row < 41; ++row)
        for (int group = 0; group < 112; ++group)
            file += group >= 107 ? "\3\xAA\3\3\3\3\3\3\3\xAA"
                    : row < 21   ? "\x80\x55\x80\x80\x80\x80\x80\x80\x80\x55"
                                 : "\x40\xAA\x40\x40\x40\x40\x40\x40\x40\xAA";
    RawBench bench(file);
    RAW& raw = *bench.raw;
    describe(raw, &RAW::canon_600_load_raw, 896, 41, 0xE1E4E1E4);
    raw.width = 856;
    raw.colors = 4;
    ASSERT_STREQ(bench.decode(), nullptr);
    raw.crop_masked_pixels();
    // The masked cells of 14 lead to a black of 10, and each colour then has its own factor: 503 *
    // 1141 >> 9 = 1120.
    EXPECT_EQ(raw.mosaic_row(40)[0], (0x201 - 10) * 1141 >> 9);
    EXPECT_EQ(raw.mosaic_row(39)[855], (0x102 - 10) * 1109 >> 9);
    EXPECT_EQ(raw.maximum, (1023u - 10) * 1109 >> 9);

    raw.canon_600_fixed_wb(1311);
    // The reciprocal of the multiplier lies 192/280 of the way from 396 to 485, at about 457.03.
    EXPECT_NEAR(1 / raw.scale_mul[0], 396 + 89 * 192 / 280.0, 0.01);
    int ratio[2] = {0, 20};
    raw.flash_used = 1;
    EXPECT_EQ(raw.canon_600_color(ratio, 80), RAW::NearWhite);
    EXPECT_EQ(std::pair(ratio[0], ratio[1]), std::pair(-42 + 20, 12));
}

TEST(RawDecoders, PowerShot600FindsGrey)
{
    const int grey[] = {1000, 960, 800, 800};
    // Two bits of 0xB4 give the colour of a cell: row 1, column 0 shifts by 4 and yields 3. The
    // multipliers must be inverse to the levels, so that the four colours of a grey subject come
    // out equal.
    const Cells cells(40, 40,
                      [&](int row, int col) { return grey[(0xB4 >> (row % 2 * 4 + col % 2 * 2)) & 3]; });
    cells.raw->canon_600_auto_wb();
    for (int c = 1; c < 4; ++c)
        EXPECT_NEAR(cells.raw->scale_mul[0] / cells.raw->scale_mul[c], grey[c] / 1000.0, 1e-5);
}

TEST(RawDecoders, NikonYuv)
{
    // Two numbers of 12 bits share three bytes: E8 03 7D gives 0x3E8 and 0x7D0. Chroma is stored
    // with 2048 added, so 0x864 means 100. The second pixel shares the chroma and has 1000 more
    // luma, hence a green of 2105 after 1105.
    RawBench bench(Bytes("\xE8\x03\x7D\x64\x88\x73", 6));  // luma 1000 and 2000, chroma 100 and -200
    describe(*bench.raw, &RAW::nikon_yuv_load_raw, 2, 1, 0);
    std::copy_n(std::array{2.f, 1.f, 0.5f}.begin(), 3, bench.raw->camera_mul);
    ASSERT_STREQ(bench.decode(), nullptr);
    EXPECT_EQ(bench.raw->image[0], (RawPixel{362, 1105, 2346, 0}));
    EXPECT_EQ(bench.raw->image[1][1], 2105);
}

TEST(RawDecoders, FujiUnfoldsItsRows)
{
    Bytes file;
    for (char cell = 1; cell <= 24; ++cell)
        file += {cell, 0};
    RawBench bench(file);
    RAW& raw = *bench.raw;
    describe(raw, &RAW::fuji_load_raw, 6, 4, 0x49494949);
    raw.fuji_diagonal = 3;
    raw.height = 6;
    raw.width = 7;
    ASSERT_STREQ(bench.decode(), nullptr);
    raw.crop_masked_pixels();
    // The stored rows lie slanted in the picture: the first climbs from row 2, column 0 with cell
    // 1 to row 0, column 3 with cell 6. The 24 cells thus need a field of 7 x 6.
    EXPECT_EQ(raw.mosaic_row(2)[0], 1);
    EXPECT_EQ(raw.mosaic_row(0)[3], 6);
    EXPECT_EQ(raw.mosaic_row(3)[6], 24);
}

TEST(RawDecoders, TellLookalikesApart)
{
    Bytes marked(340000, '\0');
    marked[3072 + 8] = 3;
    marked[3072 + 20] = 2;
    marked[3284 + 3340 * 99] = 16;
    // Spreads 00, 55, AA and FF evenly, 500 of each, over the end of the file.
    for (size_t i = marked.size() - 2000; i < marked.size(); ++i)
        marked[i] = char(i % 4 * 0x55);
    const RawBench one(marked), full(Bytes(13000, '\xFF')), empty(Bytes(100, '\0'));
    EXPECT_TRUE(one.raw->canon_s2is() && !empty.raw->canon_s2is());
    EXPECT_TRUE(one.raw->nikon_e995() && !full.raw->nikon_e995());
    EXPECT_TRUE(full.raw->nikon_e2100() && !one.raw->nikon_e2100());
    EXPECT_TRUE(one.raw->minolta_z2() && !empty.raw->minolta_z2());
    one.raw->nikon_3700();
    EXPECT_EQ(one.raw->model, "E3700");
}

TEST(RawStages, FillDeadCellsFromTheirColour)
{
    const Cells cells(8, 8, [](int row, int col) {
        return col == 4 && (row == 4 || row == 1) ? 0 : row % 2 || col % 2 ? 900 : 10 * col;
    });
    cells.raw->remove_zeroes();
    // The neighbours of the same colour are 20, 40 and 60, with a mean of 40; the 900 of other
    // colours must not count. The dead cell in row 1 is less than two rows from the edge and
    // stays.
    EXPECT_EQ(cells.at(4, 4), 40);
    EXPECT_EQ(cells.at(1, 4), 0);
}

TEST(RawStages, SubtractADarkFrame)
{
    const Cells cells(2, 1, [](int, int) { return 300; });
    cells.raw->black = 64;
    const Bytes levels("\1\0\2\0", 4);
    // Wrong kind, swapped sides, a stray letter, and no white space before the data.
    for (const char* const header : {"P6 2 1 65535\n", "P5 1 2 65535\n", "P5 2x 1 65535\n", "P5 2 1 65535"})
        EXPECT_FALSE(cells.raw->subtract(MemoryFile(header + levels).path().c_str())) << header;
    ASSERT_TRUE(cells.raw->subtract(MemoryFile("P5\n# 9 s\n2 1#\n65535\n" + levels).path().c_str()));
    // The samples are big-endian, 256 and 512: 300 - 256 = 44, and the second stops at 0. The dark
    // frame already contains the black level, so that becomes 0.
    EXPECT_EQ(std::tuple(cells.at(0, 0), cells.at(0, 1), cells.raw->black), std::tuple(44, 0, 0u));
}

TEST(RawStages, MatchTheGreensWhereItIsFlat)
{
    const Cells cells(24, 12, [](int row, int col) { return row % 2 ? 1100 : col < 16 ? 1000 : 2000; });
    cells.raw->green_matching();
    // This green is matched to the 1000 of the rows beside it. Column 16 has 1000 on one side and
    // 2000 on the other, so its green is left alone.
    EXPECT_EQ(cells.at(5, 6), 1000);
    EXPECT_EQ(cells.at(5, 16), 1100);
}

TEST(RawStages, WaveletsTakeNoiseAndLeaveEdges)
{
    const Cells cells(128, 64, [](int row, int col) {
        return (col < 64 ? 500 : 3000) + (row * 7 + col * col * 3) % 41 - 20;
    });
    cells.raw->shrink = 1;
    cells.raw->noise_threshold = 2000;
    std::fill_n(cells.raw->scale_mul, 4, 1);
    cells.raw->wavelet_denoise();
    // 4095 * 16 = 65520 is the largest doubling that fits 16 bits; the cells are scaled with it,
    // hence the factor 16 below.
    EXPECT_EQ(cells.raw->maximum, 4095u * 16);
    for (int col = 10; col < 30; ++col)
        EXPECT_NEAR(cells.at(30, col) / 16, 500, 8);
    EXPECT_GT(cells.at(30, 64) - cells.at(30, 62), 2000 * 16);
}

TEST(RawStages, MedianTakesAColourSpeck)
{
    RawBench bench;
    RAW& raw = *bench.raw;
    raw.width = raw.height = 3;
    raw.allocate_image(3, 3);
    for (int i = 0; i < 9; ++i)
        raw.image[i] = {uint16_t(1000 + 7 * i % 9), 900, 800, 0};
    raw.image[4] = {5000, 950, 0, 0};
    raw.median_passes = 1;
    raw.median_filter();
    // The filter works on differences from green. For red they are 4050 in the middle and 100, 102
    // to 108 around it; the median 105 on a green of 950 gives 1055. For blue the median is -100.
    EXPECT_EQ(raw.image[4][0], 1055);
    EXPECT_EQ(raw.image[4][2], 850);
}

// A camera that sees twice the red, the green and half the blue of sRGB.
TEST(RawStages, DeriveTheMatrixOfACamera)
{
    RawBench bench;
    bench.raw->colors = 3;
    double transposed[3][3], xyzToCamera[3][3];
    RAW::pseudoinverse(rgb_to_xyz, transposed, 3);
    // The inverse comes out transposed, so the indices are swapped back; the rows are then
    // multiplied by 2, 1 and 0.5.
    for (int i = 0; i < 9; ++i)
        xyzToCamera[i / 3][i % 3] = transposed[i % 3][i / 3] * 2 / (1 << i / 3);
    bench.raw->cam_xyz_coeff(bench.raw->camera_to_rgb, xyzToCamera);
    // The gains go into the multipliers, blue getting 2 for its half, and the matrix that remains
    // is the identity.
    for (int i = 0; i < 9; ++i)
        EXPECT_NEAR(bench.raw->camera_to_rgb[i / 3][i % 3], i % 4 == 0, 1e-5);
    EXPECT_NEAR(bench.raw->scale_mul[2], 2, 1e-5);
}

// A wrong place or a pixel that no tile covers shows in a picture of one colour.
TEST(RawStages, DemosaicEverySize)
{
    const RawPixel colour = {1000, 20000, 3000, 0};
    const std::function<void(RAW&)> methods[] = {&RAW::lin_interpolate, &RAW::vng_interpolate,
                                                 &RAW::ppg_interpolate, &RAW::ahd_interpolate,
                                                 [](RAW& raw) { raw.xtrans_interpolate(3); }};
    for (size_t method = 0; method < std::size(methods); ++method) {
        for (const auto& [width, height] :
             {std::pair(6, 4), {11, 12}, {23, 24}, {261, 25}, {518, 23}, {519, 30}, {24, 519}}) {
            const Cells cells(width, height, [](int, int) { return 0; });
            RAW& raw = *cells.raw;
            raw.cfa_pattern = method == 4 ? RAW::xtransPattern : 0x94949494;
            std::copy(xtransPattern.begin(), xtransPattern.end(), reinterpret_cast<uint8_t*>(raw.xtrans));
            // Each cell keeps just the component of its own colour, and the method has to restore
            // the other two.
            for (int i = 0; i < width * height; ++i)
                raw.mosaic[i] = colour[raw.fcol(i / width, i % width)];
            raw.pre_interpolate();
            raw.clear_image();
            methods[method](raw);
            int wrong = 0;  // in the outermost pixels an X-Trans sensor may lack a colour
            // For X-Trans the comparison adds 1 to the start and takes 1 off the end, which leaves
            // out a frame one pixel wide.
            for (int row = method == 4; row < height - (method == 4); ++row)
                for (int col = method == 4; col < width - (method == 4); ++col)
                    wrong += raw.image_row(row)[col] != colour;
            EXPECT_EQ(wrong, 0) << "method " << method << ", " << width << " x " << height;
        }
    }
}

}  // namespace
