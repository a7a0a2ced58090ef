// Lossy DNG files look like the same sensor data without loss, whichever way they store the levels.
#include <cmath>

#include "tests/raw/made.h"

namespace {

// The opcodes in this list apply after the stored levels have been mapped to 0 for black and 1 for
// white.
const int opcodeList = 51009, linearization = 50712;
// Neither side is a multiple of 8, so the last JPEG blocks reach past the edges of the picture.
const int width = 93, height = 60;

// For all colours: the square of the level.
Bytes squareOpcode()
{
    const TiffFile order(true);
    Bytes bytes;
    // The size of 60 covers what follows it: eight numbers for the area and one for the degree, 36
    // bytes, and three doubles, 24 bytes. 0x3FF00000 and 0 are the two halves of the double 1.
    for (const uint32_t number : {1u,
                                  8u,
                                  0x01030000u,
                                  0u,
                                  60u,  // one polynomial and its size
                                  0u,
                                  0u,
                                  uint32_t(height),
                                  uint32_t(width),
                                  0u,
                                  3u,
                                  1u,
                                  1u,  // where it applies
                                  2u,
                                  0u,
                                  0u,
                                  0u,
                                  0u,
                                  0x3FF00000u,
                                  0u})  // the degree, and 0, 0 and 1
        bytes += order.number(number, 4);
    return bytes;
}

// One way of storing levels, told twice: black, white and isSquare steer encode(), while fields
// tell the reader how to undo it. The two must agree, or the pictures differ.
struct Levels {
    const char* name;
    // The level of black at a row for a colour, and of white.
    std::function<int(int row, int sample)> black;
    int white;
    std::vector<Field> fields;
    bool isSquare = true;  // or in the curve of sRGB
};

std::vector<Levels> allLevels()
{
    const auto none = [](int, int) { return 0; };
    const Field square = {opcodeList, squareOpcode(), Undefined};
    std::vector<uint32_t> squares, rows;
    // The table runs from 1000 at 0 to 61000 at 255, with 16117 at 128. The largest product, 255 x
    // 255 x 60000, still fits in 32 bits, but a factor above about 66000 would overflow.
    for (uint32_t i = 0; i < 256; ++i)
        squares.push_back(1000 + i * i * 60000 / 255 / 255);
    // Rationals of 0/2, 10/2 and 20/2 add 0, 5 or 10 to the black of a row. Row 5 thus has 40 from
    // the pattern and 10 from here, the 50 that its lambda gives.
    for (uint32_t row = 0; row < height; ++row)
        rows.insert(rows.end(), {row % 3 * 10, 2});
    // Tests below pick entries 2 and 3 by index, so new ones belong at the end.
    return {
        {"no curve", none, 255, {}, false},
        {"a polynomial", none, 255, {square}},
        {"black", [](int, int) { return 51; }, 255, {square, {TiffBlackLevel, Short, {51, 51, 51}}}},
        {"one black for all colours",
         [](int, int) { return 51; },
         255,
         {square, {TiffBlackLevel, Short, {51}}}},
        {"black of each colour",
         [](int, int sample) { return 20 + 20 * sample; },
         240,
         {square,
          {TiffBlackLevel, Rational, {40, 2, 40, 1, 120, 2}},
          {TiffWhiteLevel, Short, {240, 240, 240}}}},
        {"black of each row",
         [](int row, int) { return 30 + row % 2 * 10 + row % 3 * 5; },
         255,
         {square,
          {TiffBlackLevelPattern, Short, {2, 1}},
          {TiffBlackLevel, Short, {30, 30, 30, 40, 40, 40}},
          {TiffBlackLevelOfRow, Rational, rows}}},
        {"a linearization table",
         none,
         255,
         {{linearization, Short, squares},
          {TiffBlackLevel, Short, {1000, 1000, 1000}},
          {TiffWhiteLevel, Long, {61000, 61000, 61000}}}},
    };
}

// Turns a level from 0 to 1 into the stored byte. The range is white less the greatest black, so a
// row with a lower black stays below white. With black 51 and white 255, a level of 0.25 has the
// root 0.5 and gives 51 + 0.5 x 204 = 153; reading it back, 102 / 204 squared is 0.25 again.
int encode(double level, int black, const Levels& levels, int greatestBlack)
{
    const double coded = levels.isSquare      ? std::sqrt(level)
                         : level <= 0.0031308 ? 12.92 * level
                                              : 1.055 * std::pow(level, 1 / 2.4) - 0.055;
    return int(black + coded * (levels.white - greatestBlack) + 0.5);
}

Dng lossyFile(const Sensor& sensor, const Levels& levels)
{
    JpegFile jpeg = {sensor.width, sensor.height};
    jpeg.channels = sensor.samples;
    jpeg.quality = 100;
    for (int row = 0; row < sensor.height; ++row) {
        // The index counts samples, not pixels, as Sensor::at() expects. The greatest black is
        // sought over all rows for the same sample, since each colour may have its own.
        for (int i = 0; i < sensor.width * sensor.samples; ++i) {
            const int sample = i % sensor.samples;
            int greatest = 0;
            for (int other = 0; other < sensor.height; ++other)
                greatest = std::max(greatest, levels.black(other, sample));
            jpeg.samples +=
                char(encode(sensor.at(row, i) / 4095.0, levels.black(row, sample), levels, greatest));
        }
    }
    // The sensor stays in the Dng for its size and sample count; file() writes the JPEG data in
    // place of its values.
    Dng dng = {sensor, levels.fields};
    dng.jpegTiles = {makeJpeg(jpeg)};
    dng.isLossy = true;
    return dng;
}

void plainLook(TVK_LOAD_PARAMS& params)
{
    // Both adjustments are worked out from the picture, so small losses in the JPEG data could
    // shift all its colours.
    params.CameraRawAutomaticBalance = params.CameraRawAutoBright = 0;
}

TEST(RawLossy, LooksLikeTheSensorData)
{
    const Sensor colours = photograph(width, height, {}, 3);
    // The reference holds the same values uncompressed with 16 bits per sample.
    const RawLoad expected(Dng{colours}.file(), plainLook);
    for (const Levels& levels : allLevels()) {
        const RawLoad load(lossyFile(colours, levels).file(), plainLook);
        EXPECT_TRUE(load.isWhole()) << levels.name << load.info.ErrorText;
        EXPECT_LE(meanDifference(load.picture, expected.picture), 2) << levels.name;
    }
}

TEST(RawLossy, WithABlackLevelIsNotLeftToLibRaw)
{
    const Bytes file = lossyFile(photograph(width, height, {}, 3), allLevels()[2]).file();
    // Asking for LibRaw must change nothing for this file, hence a difference of exactly 0.
    const RawLoad ours(file), theirs(file, [](TVK_LOAD_PARAMS&params) { params.CameraRawUseLibRaw = 1; });
    EXPECT_EQ(meanDifference(ours.picture, theirs.picture), 0);
}

TEST(RawLossy, ComesFromMonochromeCamerasToo)
{
    const Sensor grey = photograph(width, height, {}, 1);
    // Entry 3 has a single black level, which fits one sample per pixel.
    const RawLoad load(lossyFile(grey, allLevels()[3]).file(), plainLook);
    EXPECT_LE(meanDifference(load.picture, RawLoad(Dng{grey}.file(), plainLook).picture), 2)
        << load.info.ErrorText;
}

}  // namespace
