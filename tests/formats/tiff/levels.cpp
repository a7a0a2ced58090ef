// How samples that are no levels become some.
#include <gtest/gtest.h>
#include <cmath>

#include "tests/formats/tifffile.h"

namespace {

// Says how fileOf lays numbers down: kind and size of samples, byte order, compression, and tiles
// or a strip.
struct Storage {
    uint32_t format, bits;
    bool bigEndian;
    uint32_t compression;
    bool isTiled;

    Bytes packed(const std::vector<double>& numbers) const
    {
        Bytes bytes;
        for (const double number : numbers) {
            const float single = float(number);
            // The way through int64_t keeps negative numbers defined in the step to unsigned. The
            // low bytes are then the two's complement: -100 in 8 bits is 0x9C.
            uint64_t stored = uint64_t(int64_t(number));
            if (format == TiffFloatSamples && bits == 64)
                memcpy(&stored, &number, sizeof number);
            else if (format == TiffFloatSamples)
                memcpy(&stored, &single, sizeof single);
            // i counts bytes in the order of the file, so with 16 bits a big-endian file gets the
            // byte from shift 8 first.
            for (uint32_t i = 0; i < bits / 8; ++i)
                bytes += char(stored >> 8 * (bigEndian ? bits / 8 - 1 - i : i));
        }
        return bytes;
    }
};

// A file with one row of pixels.
Bytes fileOf(const std::vector<double>& numbers, const Storage& storage, uint32_t samples = 1,
             std::vector<Field> more = {})
{
    // TIFF wants the sides of tiles in multiples of 16.
    const uint32_t width = uint32_t(numbers.size()) / samples, side = 16;
    std::vector<double> stored = numbers;
    if (storage.isTiled) {
        // Zeros fill the tile behind the row. This fits a row of at most 16 pixels with one sample
        // each; more would spill into the next row of the tile.
        stored.resize(side * side);
        more.push_back({TiffTileWidth, Short, {side}});
        more.push_back({TiffTileLength, Short, {side}});
    }
    const Bytes bytes = storage.packed(stored);
    TiffFile tiff(storage.bigEndian);
    // The data are added before the fields are put together, because the offsets field needs the
    // value that add returns.
    more.push_back(
        {TiffStripOffsets, Long, {tiff.add(storage.compression == TiffDeflate ? deflated(bytes) : bytes)}});
    more.push_back({TiffSampleFormat, Short, {storage.format}});
    const uint32_t photometric = samples == 1 ? TiffBlackIsZero : TiffRgb;
    return tiff.with(fieldsOf({width, 1, storage.bits, samples, photometric, storage.compression}, more));
}

// Reads the first channel of the top row. That is enough for grey, and for colours whose samples
// are equal.
std::vector<int> levelsOf(const Loaded& loaded)
{
    std::vector<int> levels;
    for (int x = 0; x < loaded.picture.Width; ++x)
        levels.push_back(colourAt(loaded.picture, x, 0)[0]);
    return levels;
}

const Storage packedFloats = {TiffFloatSamples, 32, false, TiffDeflate, false};

}  // namespace

TEST(TiffLevels, AreTheSameHoweverTheyAreStored)
{
    const uint32_t unsignedSamples = 1;
    const struct {
        uint32_t format, bits;
    } types[] = {{TiffSignedSamples, 8}, {TiffSignedSamples, 16}, {TiffSignedSamples, 32},
                 {unsignedSamples, 16},  {unsignedSamples, 32},   {TiffFloatSamples, 32},
                 {TiffFloatSamples, 64}};
    for (const auto& type : types)
        for (const bool bigEndian : {false, true})
            for (const uint32_t compression : {TiffUncompressed, TiffDeflate})
                for (const bool isTiled : {false, true}) {
                    // -100 to 100 still fits into 8 signed bits. The lowest number becomes 0 and
                    // the highest 255, so low + 50 gives 50 * 255 / 200 = 63, rounded down, with
                    // or without a sign.
                    const double low = type.format == unsignedSamples ? 0 : -100;
                    const Loaded loaded(fileOf({low, low + 50, low + 100, low + 200},
                                               {type.format, type.bits, bigEndian, compression, isTiled}));
                    EXPECT_EQ(levelsOf(loaded), (std::vector<int>{0, 63, 127, 255}))
                        << type.format << " " << type.bits << bigEndian << compression << isTiled;
                    EXPECT_EQ(loaded.info.PictureFlags, tvkPictureHoldsMore);
                }
}

TEST(TiffLevels, AreThoseOfAPictureThatIsOnlyCalledSigned)
{
    const std::vector<int> photo = {0, 60, 120, 136, 200, 255}, letters = {255, 0, 0, 255, 255, 255};
    for (const auto& greys : {photo, letters})
        for (const uint32_t bits : {8, 16, 32}) {
            std::vector<double> numbers;
            // Spreads the greys over all values without a sign: in 16 bits 200 becomes 200 * 257 =
            // 51400, which is negative if the file's word is taken for it. The levels must come
            // out as if no sign had been named.
            for (const int grey : greys)
                numbers.push_back(grey * (std::ldexp(1, int(bits)) - 1) / 255);
            const Loaded loaded(fileOf(numbers, {TiffSignedSamples, bits, false, TiffDeflate, false}));
            EXPECT_EQ(levelsOf(loaded), greys) << bits;
            EXPECT_EQ(loaded.info.PictureFlags, 0u) << bits;
        }
}

TEST(TiffLevels, ShowTheBandsOfSatellites)
{
    std::vector<double> numbers;
    // Three equal samples make one grey pixel. The range is 0 to 2000, so 500 gives 63.
    for (const double number : {0, 500, 1000, 2000})
        numbers.insert(numbers.end(), 3, number);
    const Loaded loaded(fileOf(numbers, {1, 32, false, TiffDeflate, false}, 3));
    EXPECT_EQ(levelsOf(loaded), (std::vector<int>{0, 63, 127, 255}));
}

TEST(TiffLevels, ShowWhatWasMeasured)
{
    const std::vector<double> slope = {0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1};
    // These are slope * 255 rounded down, as 0.125 * 255 = 31.875. They hold for scaled numbers
    // too, if the range is found from the lowest to the highest: 640 between 512 and 1536 is again
    // 0.125.
    const std::vector<int> levels = {0, 31, 63, 95, 127, 159, 191, 223, 255};
    const auto scaled = [&](double factor, double sum) {
        std::vector<double> numbers;
        for (const double number : slope)
            numbers.push_back(number * factor + sum);
        return numbers;
    };
    const struct {
        const char* what;
        std::vector<double> numbers;
        double other;  // one more sample
        int otherLevel;
        uint32_t flags;
    } table[] = {
        {"a picture", slope, 0.5, 127, 0},
        {"a picture that was sharpened", slope, -0.04, 0, 0},
        {"small numbers", scaled(0.01, 0), 0, 0, tvkPictureHoldsMore},
        {"heights, and a place without one", scaled(1024, 512), -9999, 0, tvkPictureHoldsMore},
        {"the same with the largest number", scaled(1024, 512), 1e30, 255, tvkPictureHoldsMore},
        {"the same with none", scaled(1024, 512), NAN, 0, tvkPictureHoldsMore},
        {"shares of 1, and a place without one", slope, -9999, 0, 0},
        {"a sea beside land", scaled(1024, 0), 0, 0, tvkPictureHoldsMore},
    };
    for (const auto& row : table) {
        std::vector<double> numbers = row.numbers;
        // The odd number becomes the last pixel. One that lies far outside, or is none, must not
        // widen the range, or the levels before it would move; it gets the nearer end, and NAN
        // gets 0.
        numbers.push_back(row.other);
        std::vector<int> expected = levels;
        expected.push_back(row.otherLevel);
        const Loaded loaded(fileOf(numbers, packedFloats));
        EXPECT_EQ(levelsOf(loaded), expected) << row.what;
        EXPECT_EQ(loaded.info.PictureFlags, row.flags) << row.what;
    }
    EXPECT_EQ(levelsOf(Loaded(fileOf({0, 1, 2, 10}, packedFloats))), (std::vector<int>{0, 25, 51, 255}))
        << "kinds of things";
    // Not stretched: 0.9 * 255 is 229, whereas a range from 0.9 to 1 would make it 0.
    EXPECT_EQ(levelsOf(Loaded(fileOf({0.9, 0.95, 1}, packedFloats))), (std::vector<int>{229, 242, 255}))
        << "a pale picture";
    // The two samples of 1 keep the range at 0 to 1, so the dark ones stay dark: 0.02 * 255 = 5.
    EXPECT_EQ(levelsOf(Loaded(fileOf({0, 0.02, 0.04, 1, 1}, packedFloats))),
              (std::vector<int>{0, 5, 10, 255, 255}))
        << "a caption in the night";
    // Here nothing comes near 1, and the flag tells that the numbers hold more than is shown.
    EXPECT_EQ(Loaded(fileOf({0, 0.1, 0.2}, packedFloats)).info.PictureFlags, tvkPictureHoldsMore)
        << "a dark one, or something measured";
    // -1 is the byte 0xFF, so it counts as 255 and the others keep their values.
    EXPECT_EQ(levelsOf(Loaded(fileOf({0, 50, 100, -1}, {TiffSignedSamples, 8, false, TiffDeflate, false}))),
              (std::vector<int>{0, 50, 100, 255}))
        << "bytes that are called signed";
}

// In units of light, with a sun that is far brighter than all else.
TEST(TiffLevels, LeaveALandscapeVisibleBelowTheSun)
{
    const uint32_t width = 400;
    // The unit must not matter, as the same scene is measured in larger or smaller numbers.
    for (const double unit : {1.0, 0.001, 500.0}) {
        std::vector<double> numbers;
        // Two pixels of sun are about 100000 units, the rest climbs from 0 towards 1 unit. Alpha
        // is 0.5 throughout and is not scaled with the light, so it stays 127.
        for (uint32_t x = 0; x < width; ++x)
            for (int channel = 0; channel < 4; ++channel)
                numbers.push_back(channel == 3 ? 0.5 : x < 2 ? unit * (1e5 + x) : unit * x / width);
        const Loaded loaded(fileOf(numbers, packedFloats, 4, {{TiffExtraSamples, Short, {TiffPlainAlpha}}}));
        EXPECT_EQ(colourAt(loaded.picture, 0, 0), (Colour{255, 255, 255, 127}));
        // Half way along, the light is 0.5 units and must be about half of 255. Measured against
        // the sun it would be 0.
        EXPECT_NEAR(colourAt(loaded.picture, width / 2, 0)[0], 128, 3) << unit;
        EXPECT_EQ(colourAt(loaded.picture, width / 2, 0)[3], 127) << unit;
    }
}
