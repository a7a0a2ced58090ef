// Changes of tones and colours.
#include "libtvk/api/tone.h"

#include <gtest/gtest.h>

#include <numeric>

#include "libtvk/api/histogram.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/tone/percentiles.h"
#include "tests/operations/cases.h"

namespace {

// One row of pixels, so that a table line shows source and expected result byte under byte.
// "levels" spreads 50 to 200 over 0 to 255, so 125 gives 75 * 255 / 150 = 127.5 and expects 127,
// while "percentiles" expects 128 for its own 127.5. The rounding belongs to each operation, so a
// value worked out for one row cannot be carried over to another.
Picture grey(const std::vector<int>& row)
{
    return Picture(tvkTypeGrey, {row});
}
// Three bytes to a pixel, red first. "desaturate yellow" shows that the grey is the middle of the
// largest and smallest channel and not the luminance: 100, 10, 200 gives (200 + 10) / 2 = 105.
Picture rgb(const std::vector<int>& row)
{
    return Picture(tvkTypeRgb, {row});
}
// Alpha comes first, then blue, green and red, so an operation that takes the bytes for RGB shows
// up at once. In the normalize row the alphas 50, 60, 70 and the flat blue 7 stay, while green 20,
// 30, 40 and red 0, 51, 102 both stretch to 0, 127, 255.
Picture abgr(const std::vector<int>& row)
{
    return Picture(tvkTypeAbgr, {row});
}
// The left pixel shows entry 1 and the right one entry 0. Results given as RGB therefore read in
// the opposite order to the colours: in the automatic levels row, entry 1 with 10, 9, 20 becomes
// the first pixel 0, 9, 255, and entry 0 with 90, 9, 9 the second, 255, 9, 0.
Picture palette(const Numbers& colours)
{
    return Picture(tvkTypePalette, {{1, 0}}).colours(colours);
}

// The gains go red, green, blue, also for ABGR pixels: red 100 with gain 255 doubles to 200, and
// blue 255 with -100 drops to 155. The arrays of six set just their first entry, the one for red,
// and the rest are zero. Orange 200, 100, 0 lies halfway out of the red range and loses half its
// colour, which gives 149, 100, 51.
const int gains[3] = {255, 0, -100}, none[6] = {}, redOff[6] = {-100}, redTurned[6] = {120};
// Each triple has a single entry that is not zero, in a different place each time. The row that
// uses it expects red 16 to rise by 11, green 127 to rise by 20 and blue 239 to fall by 23, in
// line with the signs of the entries.
const TVK_BALANCE stages = {{20, 0, 0}, {0, 30, 0}, {0, 0, -40}};
// The tint is added to the mixed grey and cut off at 255. Red 100 taken whole gives grey 100, and
// the full tint makes it 355, 228, 100, stored as 255, 228, 100.
const unsigned char orange[3] = {255, 128, 0};
// The exponent is 1 / 2.2 over the range in use: 255 * (128 / 255) ^ (1 / 2.2) is 186, but with 16
// levels in use 5 becomes 15 * (5 / 15) ^ (1 / 2.2), which is 9.
const Run brighten = with(tvkGamma, 2.2);
const int everyPixel = TakesRectangle | Pointwise;

// A change of a colour map takes no notice of the rectangle.
const OperationRows rows(
    {{"gamma", brighten, everyPixel, tvkTypeBit},
     {"negate", tvkNegate, Pointwise},
     {"temperature", with(tvkTemperature, 50), everyPixel, tvkTypeBit},
     {"shadow and highlight", with(tvkAdjustShadowHighlight, -50, 70), everyPixel, tvkTypeBit},
     {"desaturate", tvkDesaturate, everyPixel, tvkTypeBit},
     {"gammasat", with(tvkGammasat, 2.0), Pointwise, tvkTypeBit},
     {"swap", with(tvkSwapColors, 2), Pointwise, tvkTypeBit},
     {"colorize", with(tvkColorize, 200, 10, 40), Pointwise, tvkTypeBit},
     {"HLS", with(tvkAdjustHLS, -20, 10, 40), Pointwise, tvkTypeBit, tvkUnsuitable},
     {"HLS by range", with(tvkAdjustHLS2, none, none, redOff), Pointwise, tvkTypeBit, tvkUnsuitable},
     {"sepia", with(tvkSepia, 60), everyPixel, tvkTypeBit, tvkUnsuitable},
     {"automatic levels", tvkAutoLevels, TakesRectangle, tvkTypeBit},
     {"equalize luminance", tvkEqualizeOnLuminance, TakesRectangle, tvkTypeBit},
     {"normalise histogram", whole(tvkNormaliseHistogram, 5, 5, 20), 0, tvkTypeBit, tvkUnsuitable},
     {"extract", whole(tvkExtractChannel, 3), Pointwise, tvkTypeBit},
     {"add alpha", whole(tvkAddAlpha, 100), Pointwise}},
    {{"gamma leaves alpha", brighten, Picture(tvkTypeArgb, {{128, 0, 128, 255}}),
      Picture(tvkTypeArgb, {{128, 0, 186, 255}})},
     {"gamma of few levels", brighten, Picture(tvkTypeGrey, {{0, 5, 15}}).used(16),
      Picture(tvkTypeGrey, {{0, 9, 15}}).used(16)},
     {"gamma keeps a transparent grey", brighten, Picture(tvkTypeGrey, {{128, 255}}).transparent(128),
      Picture(tvkTypeRgba, {{186, 186, 186, 0, 255, 255, 255, 255}})},
     {"gamma of a palette", brighten, Picture(tvkTypePalette, {{1, 0}}).colours({{0, 0, 0}, {128, 0, 255}}),
      Picture(tvkTypePalette, {{1, 0}}).colours({{0, 0, 0}, {186, 0, 255}})},
     {"negative of few levels", tvkNegate, grey({0, 4, 15}).used(16), grey({15, 11, 0}).used(16)},
     {"negative leaves alpha", tvkNegate, abgr({9, 0, 100, 255}), abgr({9, 255, 155, 0})},
     {"levels", with(tvkLevels, 50, 200), grey({50, 125, 200}), grey({0, 127, 255})},
     {"least contrast", with(tvkContrast, -127), grey({0, 255}), grey({127, 128})},
     {"adjust", with(tvkAdjust, 10, 20, 2.0), grey({0, 64, 230}), grey({0, 128, 255})},
     {"logarithm", tvkLog, grey({0, 1, 255}), grey({0, 31, 255})},
     {"towards white", with(tvkContraBrightness, 100), grey({0, 255}), grey({100, 255})},
     {"towards black", with(tvkContraBrightness, -100), grey({0, 255}), grey({0, 155})},
     {"solarize", with(tvkSolarize, 127), grey({127, 128, 200}), grey({127, 127, 55})},
     {"solarize both ends", tvkSolarize2, grey({0, 128, 255}), grey({255, 0, 254})},
     {"posterize", with(tvkPosterize, 3), grey({84, 85, 169, 170, 255}), grey({0, 127, 127, 255, 255})},
     {"exposure", with(tvkExposure, 50), grey({0, 103, 255}), grey({0, 153, 255})},
     {"cross processing", with(tvkCrossProcessing, 60, 0, -60), rgb({73, 73, 53}), rgb({53, 73, 73})},
     {"shadows and highlights fade in", with(tvkAdjustShadowHighlight, 100, -100),
      grey({40, 64, 79, 80, 176, 178, 255}), grey({13, 54, 79, 80, 176, 178, 219})},
     {"normalize leaves alpha and flat channels", tvkNormalize,
      abgr({50, 7, 20, 0, 60, 7, 30, 51, 70, 7, 40, 102}),
      abgr({50, 7, 0, 0, 60, 7, 127, 127, 70, 7, 255, 255})},
     {"levels of a palette go by its colours", tvkAutoLevels, palette({{90, 9, 9}, {10, 9, 20}}),
      rgb({0, 9, 255, 255, 9, 0})},
     {"levels by luminance", tvkAutoLevels2, rgb({50, 50, 50, 200, 125, 200}), rgb({0, 0, 0, 255, 180, 255})},
     {"automatic contrast", tvkAutoContrast, grey({20, 70, 121}), grey({2, 128, 255})},
     {"automatic contrast of black", tvkAutoContrast, grey({0, 0}), grey({0, 0})},
     {"equalize", tvkEqualize, rgb({0, 9, 1, 1, 9, 2, 2, 9, 3}), rgb({0, 9, 85, 127, 9, 170, 255, 9, 255})},
     {"white balance", with(tvkWhiteBalance, 0.0), rgb({100, 50, 9, 200, 100, 9}),
      rgb({127, 127, 9, 255, 255, 9})},
     {"white balance that leaves nothing", with(tvkWhiteBalance, 0.5), grey({1, 2, 3}), grey({1, 2, 3})},
     {"percentiles", whole(tvkNormaliseHistogram, 40, 40, 0), grey({20, 110, 200}), grey({0, 128, 255})},
     {"limited expansion", whole(tvkNormaliseHistogram, 50, 50, 10), grey({20, 200}), grey({15, 214})},
     {"align", whole(tvkAlignHistogram, 50, 50, 0.5), grey({20, 200}), grey({37, 217})},
     {"align up to white", whole(tvkAlignHistogram, 50, 50, 1), grey({20, 200}), grey({75, 255})},
     {"balance", with(tvkBalance, gains), abgr({9, 255, 100, 100}), abgr({9, 155, 100, 200})},
     {"balance in stages", with(tvkBalanceEx, &stages), rgb({16, 127, 239}), rgb({27, 147, 216})},
     {"warmer", with(tvkTemperature, 100), grey({128}), rgb({191, 143, 65})},
     {"cooler", with(tvkTemperature, -100), grey({128}), rgb({65, 128, 191})},
     {"swap", with(tvkSwapColors, 2), abgr({9, 30, 20, 10}), abgr({9, 10, 30, 20})},
     {"swap in a palette", with(tvkSwapColors, 4), palette({{1, 2, 3}, {4, 5, 6}}),
      palette({{3, 1, 2}, {6, 4, 5}})},
     {"extract blue", whole(tvkExtractChannel, 2), abgr({9, 30, 20, 10}), grey({30})},
     {"no alpha is white", whole(tvkExtractChannel, 3), rgb({1, 2, 3}), grey({255})},
     {"add alpha", whole(tvkAddAlpha, 7), grey({50}), Picture(tvkTypeRgba, {{50, 50, 50, 7}})},
     {"desaturate yellow", tvkDesaturate, rgb({255, 255, 0, 100, 10, 200}),
      rgb({127, 127, 127, 105, 105, 105})},
     {"gammasat", with(tvkGammasat, 2.0), rgb({100, 150, 200, 0, 5, 9}), rgb({50, 125, 200, 0, 5, 9})},
     {"sepia", with(tvkSepia, 100), grey({128, 255}), rgb({192, 160, 128, 255, 255, 255})},
     {"mixer", with(tvkChannelMixer, 100, -50, 0, 20), rgb({100, 40, 9}), rgb({131, 131, 131})},
     {"tinted mixer", with(tvkDesaturate2, 100, 0, 0, 100, orange), rgb({100, 1, 2}), rgb({255, 228, 100})},
     {"colorize", with(tvkColorize, 480, 0, 127), grey({0, 100, 255}),
      rgb({0, 0, 0, 0, 200, 0, 255, 255, 255})},
     {"half a turn", with(tvkAdjustHLS, 50, 0, 0), abgr({9, 0, 0, 255}), abgr({9, 255, 255, 0})},
     {"no HLS", with(tvkAdjustHLS, 0, 0, 0), rgb({128, 3, 77}), rgb({128, 3, 77})},
     {"grey has no hue to strengthen", with(tvkAdjustHLS, 0, 0, 50), rgb({128, 128, 128}),
      rgb({127, 127, 127})},
     {"nor in a palette", with(tvkAdjustHLS, 0, 0, 100), palette({{99, 99, 99}, {150, 50, 50}}),
      palette({{99, 99, 99}, {200, 0, 0}})},
     {"red loses its colour, orange half of it", with(tvkAdjustHLS2, none, none, redOff),
      rgb({255, 0, 0, 0, 255, 0, 200, 100, 0}), rgb({127, 127, 127, 0, 254, 0, 149, 100, 51})},
     {"so do a palette's", with(tvkAdjustHLS2, none, none, redOff), palette({{255, 0, 40}, {200, 100, 0}}),
      palette({{127, 127, 127}, {149, 100, 51}})},
     {"a palette's red turns", with(tvkAdjustHLS2, redTurned, none, none),
      palette({{255, 0, 0}, {3, 77, 201}}), palette({{0, 255, 0}, {3, 77, 201}})}});

// Works in place, as no result picture is passed. The rectangle starts at bit 3, and the widths
// end it inside the first byte (bits 3 and 4), exactly at its end (bits 3 to 7), and in the third
// byte after a whole one in between (bits 3 to 16).
TEST(Negate, StaysInsideItsRectangleOfBits)
{
    for (const int width : {2, 5, 14}) {
        std::vector<int> bits(20);
        Picture picture(tvkTypeBit, {bits});
        const int rect[4] = {3, 0, width, 1};
        EXPECT_EQ(tvkNegate(&picture, nullptr, rect), tvkOk);
        // The row was all zeros, so the negative is ones inside the rectangle and nothing changed
        // around it.
        std::fill_n(bits.begin() + 3, width, 1);
        EXPECT_EQ(exactDifference(Picture(tvkTypeBit, {bits}), picture), "");
    }
}

// One pixel of 1000 is dark and two are bright. The single 10 is just a thousandth and is passed
// over, so the 100 that follows it becomes black; two pixels at 200 are more than a thousandth, so
// 200 remains the upper end and becomes 255.
TEST(AutoLevels, IgnoresTheOuterThousandths)
{
    std::vector<int> row(1000, 100);
    row[0] = 10;
    row[1] = row[2] = 200;
    Picture picture = grey(row);
    EXPECT_EQ(tvkAutoLevels(&picture, nullptr, nullptr), tvkOk);
    EXPECT_EQ(picture.Data[3], 0);
    EXPECT_EQ(picture.Data[2], 255);
}

TEST(ToneCurves, PassThroughTheirPoints)
{
    typedef std::vector<unsigned char> Table;
    Table identity(256), table(256), three(768);
    std::iota(identity.begin(), identity.end(), 0);
    // Points are pairs of input and output with rising input, so the count passed with them is
    // half the length of the array. The last array has the same input twice, which leaves no
    // distance to interpolate over.
    const int line[] = {0, 0, 255, 255}, bent[] = {10, 5, 60, 200, 128, 90, 200, 250},
              step[] = {99, 1, 99, 2};
    computeLut(line, 2, table.data());
    EXPECT_EQ(table, identity);
    // The exposure table holds three runs of 256 entries. Looking at the last run shows that the
    // filling reaches the end.
    tvkGetExposureLut(0, three.data(), true);
    EXPECT_EQ(Table(three.begin() + 512, three.end()), identity);

    // Before the first point and after the last the table stays level, at 5 and 250. Entry 35 lies
    // midway between the points at 10 and 60, where a straight line would give about 102; 140
    // shows that a curve is drawn.
    computeCurveLut(bent, 4, table.data(), false);
    EXPECT_EQ(Table({table[0], table[10], table[35], table[60], table[128], table[255]}),
              Table({5, 5, 140, 200, 90, 250}));
    // With both points at 99 the first one holds up to and including 99 and the second from 100
    // on.
    computeCurveLut(step, 2, table.data(), true);
    EXPECT_EQ(Table({table[98], table[99], table[100]}), Table({1, 1, 2}));
}

TEST(Histograms, GivenLevelsTakeThePlaceOfPercentilesOrLowerThem)
{
    const auto found = [](const LevelRequest& request) {
        const LevelRange levels = histogramLevels(grey({20, 200}), request);
        return std::pair(levels.low, levels.high);
    };
    // Without percentiles the given levels are taken as they are, even though the picture holds
    // just 20 and 200.
    EXPECT_EQ(found({{30, {}}, {210, {}}, {}}), std::pair(30, 210));
    // With both given, the lower value wins at either end: the percentile finds 20, below 30, and
    // at the top 190 is below the 200 that was found.
    EXPECT_EQ(found({{30, 50}, {190, 50}, {}}), std::pair(20, 190));
}

TEST(Histograms, CountWhatIsSeen)
{
    // Four histograms of 256 counts in a row: luminance, red, green, blue. The array starts
    // uninitialised and is used again below, so the library has to set the counts and not add to
    // them.
    int counts[1024];
    Picture picture;
    paint(&picture, tvkTypeAbgr, 47, 33);
    std::vector<int> expected(1024);
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x) {
            const Colour colour = colourAt(picture, x, y);
            // The weights add up to 256, so white gives exactly 255 and the index stays inside the
            // first histogram.
            ++expected[size_t(77 * colour[0] + 150 * colour[1] + 29 * colour[2]) >> 8];
            for (size_t channel = 0; channel < 3; ++channel)
                ++expected[256 * (channel + 1) + size_t(colour[channel])];
        }
    tvkCreateAllHistogram(&picture, counts);
    EXPECT_EQ(std::vector<int>(counts, counts + 1024), expected);
    // The second argument limits the count, and the expected answer is one more than that limit.
    EXPECT_EQ(tvkGetCountColors(&picture, 100), 101);

    // The two pixels use entries 1 and 0, which hold the same colour, so level 50 counts both.
    // Entry 2 is used by neither pixel.
    const Picture twins = palette({{50, 50, 50}, {50, 50, 50}, {1, 2, 3}});
    tvkCreateHistogramOnLuminance(&twins, counts);
    EXPECT_EQ(counts[50], 2);
    EXPECT_EQ(tvkGetCountColors(&twins, 0), 1);
}

}  // namespace
