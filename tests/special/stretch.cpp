/*
 * Checks that samples of several planes are stretched over one common range, which NaN, infinity
 * and the bytes between rows must not widen.
 */
#include "libtvk/formats-special/shared/stretch.h"

#include <gtest/gtest.h>

#include "tests/special/cases.h"

namespace {

TEST(Stretch, SpansTheFiniteSamplesOfAllPlanes)
{
    const std::string nan = be32(0x7FC00000), infinity = be32(0x7F800000), gap = be32(0x47000000);
    const std::string minusTwo = be32(0xC0000000), zero = be32(0), two = be32(0x40000000);
    const std::string file = gap + minusTwo + nan + gap + zero + infinity + gap + two + zero + gap;
    const MemoryStream stream(file.data(), file.size());
    Picture picture;
    TVK_FILEINFO info = {};
    _ld_fileio context = {};
    tvkDefaultLoadParams(&context.Params);
    context.Bitmap = &picture;
    context.Info = &info;
    Raster raster("", 2, 1, 8, 3, FlagSeparatePlanes);
    // Rows start at 4 and lie 12 bytes apart, a gap and two floats. From -2 to 2, 0 becomes 127;
    // NaN gives 0 and infinity 255.
    ASSERT_EQ(readStretchedRows(stream, &context, raster, {4, 12}, {SampleType::Float, Endian::Big}), tvkOk);
    EXPECT_EQ(colourAt(picture, 0, 0), (Colour{0, 127, 255, 255}));
    EXPECT_EQ(colourAt(picture, 1, 0), (Colour{0, 255, 127, 255}));
    EXPECT_EQ(info.BitsPerComponent, 32);
}

}  // namespace
