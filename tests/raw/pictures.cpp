// Our developed pictures are those of LibRaw.
#include "libtvk/api/library.h"
#include "tests/raw/made.h"
#include "tests/raw/support.h"
#include "tests/support/samples.h"

namespace {

// Develops each picture twice, once with our code and once through LibRaw, and limits the mean
// difference between the two. The functions at the top each change the load parameters in one way,
// and compare runs a file through a list of them. Most files are made up by photograph and wrapped
// in a DNG with the tags under test; the real cameras need the sample files. Two tests go without
// compare: one sets striped black levels against a plain sensor, the other one thread against two.
void asItIs(TVK_LOAD_PARAMS&) {}
void halfSize(TVK_LOAD_PARAMS& params)
{
    params.CRAWHighResolution = 0;
}
void cameraBalance(TVK_LOAD_PARAMS& params)
{
    params.CameraRawAutomaticBalance = 0;
    params.CameraRawCameraBalance = 1;
}
void plainLook(TVK_LOAD_PARAMS& params)
{
    params.CameraRawAutomaticBalance = params.CameraRawAutoBright = params.CameraRawSrgb = 0;
    params.CameraRawBrightness = 1.3f;
}
// The mode is a template argument, so that each instance is a plain function that fits the Options
// pointer.
template <int mode, bool fullSize = true>
void highlights(TVK_LOAD_PARAMS& params)
{
    params.CameraRawHighlight = mode;
    params.CRAWHighResolution = fullSize;
}

typedef void (*Options)(TVK_LOAD_PARAMS&);

void compare(const Bytes& file, const std::vector<Options>& choices, double tolerance = 0.1)
{
    RawBench bench(file);
    ASSERT_TRUE(bench.identify() && bench.raw->raw_decoder) << "LibRaw would be compared with itself";
    for (size_t i = 0; i < choices.size(); ++i) {
        // Both loads get the same choice; the switch to LibRaw is set after it, so that no choice
        // can undo it.
        const RawLoad ours(file, choices[i]), theirs(file, [&](TVK_LOAD_PARAMS&params) {
            choices[i](params);
            params.CameraRawUseLibRaw = 1;
        });
        ASSERT_TRUE(ours.isWhole() && theirs.isWhole())
            << "options " << i << ": " << ours.info.ErrorText << theirs.info.ErrorText;
        EXPECT_LE(meanDifference(ours.picture, theirs.picture), tolerance) << "options " << i;
        EXPECT_EQ(ours.info.Width, theirs.info.Width);
    }
}

const std::vector<Options> allOptions = {
    asItIs,        halfSize,      cameraBalance,        plainLook,
    highlights<2>, highlights<5>, highlights<2, false>, highlights<5, false>};

TEST(RawPictures, OfBayerSensors)
{
    compare(Dng{photograph(540, 410)}.file(), allOptions);
    // The odd sides of 77 x 51 end the picture in the middle of a 2 x 2 pattern.
    for (const std::vector<uint32_t>& pattern :
         {std::vector<uint32_t>{1, 0, 2, 1}, {1, 2, 0, 1}, {2, 1, 1, 0}})
        compare(Dng{photograph(77, 51, pattern)}.file(), {asItIs});
}

TEST(RawPictures, OfFourColours)
{
    compare(Dng{photograph(530, 64, fourColourPattern)}.file(),
            {asItIs, halfSize, highlights<2>, highlights<5>});
}

TEST(RawPictures, OfXTransSensors)
{
    compare(Dng{photograph(540, 528, xtransPattern)}.file(), {asItIs, halfSize}, 0.2);
}

TEST(RawPictures, WithoutAMosaic)
{
    compare(Dng{photograph(90, 60, {}, 3)}.file(), allOptions);
    compare(Dng{photograph(90, 60, {}, 1)}.file(), {asItIs, plainLook});
    // The area is given as top, left, bottom and right, which leaves 74 x 52 of the 90 x 60
    // pixels.
    compare(Dng{photograph(90, 60, {}, 3), {{50829, Long, {4, 6, 56, 80}}}}.file(),
            {asItIs});  // an active area
}

TEST(RawPictures, AreUprightWithSquarePixels)
{
    // The sides differ, so an orientation that fails to swap them shows in the width as well.
    for (int orientation = 1; orientation <= 8; ++orientation)
        compare(Dng{photograph(150, 70), {}, orientation}.file(), {asItIs});
    const int pixelScale = 50718;
    // The scale is two fractions, across and then down: 3/2 and 1/1 here. The next line stretches
    // the other way and also turns the picture.
    compare(Dng{photograph(90, 60), {{pixelScale, Rational, {3, 2, 1, 1}}}}.file(), {asItIs, halfSize}, 0.5);
    compare(Dng{photograph(90, 60), {{pixelScale, Rational, {1, 1, 3, 2}}}, 6}.file(), {asItIs, halfSize},
            0.5);
}

// Not with the automatic balance: LibRaw looks for full cells after it has taken black off, and misses some.
TEST(RawPictures, WithBlackLevels)
{
    // The repeat is given as rows and then columns, so square needs 4 levels and wide needs 3.
    const Field square = {50713, Short, {2, 2}}, wide = {50713, Short, {1, 3}};
    compare(Dng{photograph(90, 60), {square, {50714, Short, {100, 120, 130, 110}}}}.file(),
            {plainLook, cameraBalance});
    compare(Dng{photograph(90, 60), {wide, {50714, Short, {100, 120, 130}}}}.file(), {plainLook});
}

TEST(RawPictures, WithBlackLevelsOfRowsAndColumns)
{
    for (const int samples : {1, 3}) {
        Sensor plain = photograph(90, 60, samples == 1 ? bayerPattern : std::vector<uint32_t>(), samples);
        for (uint16_t& value : plain.values)
            value = uint16_t(value * 9 / 10);  // below white with every black level
        Sensor striped = plain;
        std::vector<uint32_t> ofRow, ofColumn;
        for (uint32_t row = 0; row < 60; ++row)
            ofRow.insert(ofRow.end(), {row % 7 * 20, 2});
        for (uint32_t col = 0; col < 90; ++col)
            ofColumn.insert(ofColumn.end(), {col % 5 * 20, 1});
        // Adds to each sample what the two tags tell the reader to take off. The pixel in row 8
        // and column 7 gets 1 * 10 + 2 * 20 = 50, and the tags hold 20/2 for that row and 40/1 for
        // that column. Dividing by samples first gives the three samples of a pixel the same
        // level.
        for (int i = 0; i < int(striped.values.size()); ++i)
            striped.values[i] =
                uint16_t(striped.values[i] + i / samples / 90 % 7 * 10 + i / samples % 90 % 5 * 20);
        const Dng dng = {striped,
                         {{TiffBlackLevelOfRow, SignedRational, ofRow},
                          {TiffBlackLevelOfColumn, SignedRational, ofColumn}}};
        for (const bool withLibRaw : {false, true}) {
            // Both developers have to bring the striped sensor back to the picture of the plain
            // one.
            const RawLoad load(dng.file(),
                               [&](TVK_LOAD_PARAMS& params) { params.CameraRawUseLibRaw = withLibRaw; });
            EXPECT_LE(meanDifference(load.picture, RawLoad(Dng{plain}.file()).picture), 1);
        }
    }
}

TEST(RawPictures, OfRealCameras)
{
    SKIP_WITHOUT_SAMPLES();
    compare(rawSample("canon-550d-packed.dng"), {asItIs, cameraBalance});
    compare(rawSample("canon-d30.crw"), {halfSize});
    compare(rawSample("canon-30d.cr2"), {highlights<5, false>});
    for (const char* const name :
         {"made/masked.dng", "canon-6d-lossy.dng", "kodak-dc50-small.kdc", "kodak-c330.raw"})
        compare(rawSample(name), {asItIs});
}

TEST(RawPictures, OfADiagonalSensor)
{
    SKIP_WITHOUT_SAMPLES();
    Bytes file = rawSample("cut/fuji-s5pro.raf");
    RawBench described(file);
    ASSERT_TRUE(described.identify() && described.raw->fuji_diagonal);
    RAW& raw = *described.raw;
    // Keeps the camera's own header and replaces the cells behind it. They must fill the raw size,
    // not the visible one, and follow the byte order that the header states.
    file.resize(size_t(raw.data_offset));
    for (const uint16_t cell : photograph(raw.raw_width, raw.raw_height).values)
        file.append({char(raw.byte_order == RAW::littleEndian ? cell : cell >> 8),
                     char(raw.byte_order == RAW::littleEndian ? cell >> 8 : cell)});
    compare(file, {asItIs});
}

TEST(RawPictures, DoNotDependOnThreads)
{
    const Bytes file = Dng{photograph(1300, 900)}.file();
    tvkSetOmpMaxThread(1);
    // This picture is loaded before the limit is raised, and the two must then agree exactly.
    const RawLoad alone(file);
    tvkSetOmpMaxThread(2);
    EXPECT_EQ(meanDifference(RawLoad(file).picture, alone.picture), 0);
}

}  // namespace
