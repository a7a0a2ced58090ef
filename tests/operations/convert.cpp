// From one pixel type to another.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/api/pixeltype.h"
#include "tests/operations/cases.h"

namespace {

// Binds a conversion code and a dither mode to the signature that the tables want. The rectangle
// is dropped because tvkConvert takes none and works on the whole picture, so no row made with
// this may claim TakesRectangle.
Run convert(short code, short dither = tvkDitherNone)
{
    return [=](TVK_BITMAP* from, TVK_BITMAP* to, const int*) { return tvkConvert(from, to, code, dither); };
}

// Two rows of two pixels. The last pixel repeats the first, so there are only three different
// colours, and a palette made from them in order of appearance must give the indices 0, 1 and 2,
// 0.
const Numbers fourRgb = {{10, 20, 30, 40, 50, 60}, {70, 80, 90, 10, 20, 30}};
const Numbers threeColours = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};

// Only undithered conversions to bits, greys or channels are Pointwise: dithering depends on the
// position or on neighbours, and an adaptive palette on the whole picture. Some expected numbers
// can be worked out. Level 7 of 16 greys looks like 7 * 17 = 119 and stays black under the limit
// of 127, while 8 * 17 = 136 is white. From 64 greys to 8, level 9 gives 9 * 7 / 63 = 1 in one
// step; going through 0 to 255 would give 36, then 36 * 7 / 255, which is cut to 0. Pure red has
// luminance 77 * 255 / 256, cut to 76.
const OperationRows rows(
    {
        {"to bits", convert(tvkToBits), Pointwise},
        {"to bits, ordered", convert(tvkToBits, tvkDitherOrdered)},
        {"to bits, halftone 45", convert(tvkToBits, tvkDitherHalftone45)},
        {"to bits, halftone 90", convert(tvkToBits, tvkDitherHalftone90)},
        {"to bits, diffused", convert(tvkToBits, tvkDitherDiffusion)},
        {"to 4 greys", convert(tvkToGrey4), Pointwise},
        {"to 8 greys, ordered", convert(tvkToGrey8, tvkDitherOrdered)},
        {"to 16 greys, diffused", convert(tvkToGrey16, tvkDitherDiffusion)},
        {"to grey", convert(tvkToGrey), Pointwise},
        {"to 8 colours", convert(tvkToPalette8)},
        {"to 216 colours, ordered", convert(tvkToPalette216, tvkDitherOrdered)},
        {"to 16 colours, diffused", convert(tvkToPalette16, tvkDitherDiffusion)},
        {"to 256 colours", convert(tvkToPalette)},
        {"to RGB", convert(tvkToRgb), Pointwise},
        {"to RGBA", convert(tvkToRgba), Pointwise},
        {"to BGR", convert(tvkToBgr), Pointwise},
        {"to ABGR", convert(tvkToAbgr), Pointwise},
        {"to BGRA", convert(tvkToBgra), Pointwise},
        {"to ARGB", convert(tvkToArgb), Pointwise},
    },
    {
        {"grey is white from 127",
         convert(tvkToBits),
         {tvkTypeGrey, {{0, 126, 127, 255}}},
         {tvkTypeBit, {{0, 0, 1, 1}}}},
        {"few greys are white by what they look like",
         convert(tvkToBits),
         Picture(tvkTypeGrey, {{0, 7, 8, 15}}).used(16),
         {tvkTypeBit, {{0, 0, 1, 1}}}},
        {"green is brighter than blue",
         convert(tvkToBits),
         {tvkTypeBgr, {{0, 255, 0, 255, 0, 0, 0, 0, 255, 127, 127, 127}}},
         {tvkTypeBit, {{1, 0, 0, 1}}}},
        {"ordered bits",
         convert(tvkToBits, tvkDitherOrdered),
         {tvkTypeGrey, {{32, 32, 32, 32, 32, 32, 32, 32, 32}, {192, 192, 192, 192, 192, 192, 192, 192, 192}}},
         {tvkTypeBit, {{1, 0, 1, 0, 1, 0, 0, 0, 1}, {1, 1, 0, 1, 0, 1, 0, 1, 0}}}},
        {"halftone 45",
         convert(tvkToBits, tvkDitherHalftone45),
         {tvkTypeGrey, {{127, 127, 127, 127, 127, 127, 127}}},
         {tvkTypeBit, {{1, 1, 1, 0, 0, 0, 1}}}},
        {"halftone 90",
         convert(tvkToBits, tvkDitherHalftone90),
         {tvkTypeGrey, {{127, 127, 127, 127, 127, 127, 127}}},
         {tvkTypeBit, {{0, 0, 1, 0, 0, 0, 0}}}},
        {"diffused grey",
         convert(tvkToBits, tvkDitherDiffusion),
         {tvkTypeGrey, {{100, 100, 100}, {100, 100, 100}}},
         {tvkTypeBit, {{0, 1, 0}, {1, 0, 0}}}},

        {"bits become the outer greys",
         convert(tvkToGrey16),
         {tvkTypeBit, {{0, 1}}},
         Picture(tvkTypeGrey, {{0, 15}}).used(16)},
        {"levels round once", convert(tvkToGrey8), Picture(tvkTypeGrey, {{8, 9, 63}}).used(64),
         Picture(tvkTypeGrey, {{0, 1, 7}}).used(8)},
        {"levels above the last count as the last",
         convert(tvkToGrey),
         Picture(tvkTypeGrey, {{0, 1, 9}}).used(0),
         {tvkTypeGrey, {{0, 255, 255}}}},
        {"greys that suit already stay as they are", convert(tvkToGrey),
         Picture(tvkTypeGrey, {{7, 9}}).transparent(9), Picture(tvkTypeGrey, {{7, 9}}).transparent(9)},
        {"luminance",
         convert(tvkToGrey),
         {tvkTypeArgb, {{9, 255, 0, 0, 9, 0, 255, 0, 9, 0, 0, 255}}},
         {tvkTypeGrey, {{76, 149, 28}}}},
        {"ordered greys",
         convert(tvkToGrey4, tvkDitherOrdered),
         {tvkTypeGrey, {{42, 42, 42, 42, 42, 42, 255, 0}}},
         Picture(tvkTypeGrey, {{1, 0, 1, 0, 1, 0, 3, 0}}).used(4)},

        {"bits keep their numbers in a palette",
         convert(tvkToPalette16),
         {tvkTypeBit, {{1, 0, 1}}},
         Picture(tvkTypePalette, {{1, 0, 1}}).colours({{0, 0, 0}, {255, 255, 255}}).used(16)},
        {"few colours stay exact, in the order of their appearance",
         convert(tvkToPalette8, tvkDitherDiffusion),
         {tvkTypeRgb, fourRgb},
         Picture(tvkTypePalette, {{0, 1}, {2, 0}})
             .colours({{10, 20, 30}, {40, 50, 60}, {70, 80, 90}})
             .used(8)},
        {"the colour that is used most comes first", convert(tvkToPalette8),
         Picture(tvkTypePalette, {{2, 1, 2}, {0, 1, 2}}).colours(threeColours).used(9),
         Picture(tvkTypePalette, {{0, 1, 0}, {2, 1, 0}}).colours({{7, 8, 9}, {4, 5, 6}, {1, 2, 3}}).used(8)},
        {"a small palette only gets room", convert(tvkToPalette8),
         Picture(tvkTypePalette, {{2, 1, 0}}).colours(threeColours).transparent(1),
         Picture(tvkTypePalette, {{2, 1, 0}}).colours(threeColours).transparent(1).used(8)},
        {"few greys keep their brightness", convert(tvkToPalette), Picture(tvkTypeGrey, {{0, 15}}).used(16),
         Picture(tvkTypeGrey, {{0, 15}}).used(16)},

        {"errors go on to the right and down",
         [](TVK_BITMAP* from, TVK_BITMAP* to, const int*) { return tvkToColorsAdaptive(from, to, 2, 1); },
         {tvkTypeGrey,
          {{0, 250, 250, 250, 250, 250, 250, 250},
           {250, 60, 60, 60, 60, 60, 60, 60},
           {130, 130, 130, 130, 130, 130, 130, 130},
           {60, 60, 60, 60, 60, 60, 60, 60}}},
         Picture(tvkTypePalette, {{0, 1, 1, 1, 1, 1, 1, 1},
                                  {1, 0, 0, 0, 0, 0, 0, 0},
                                  {1, 1, 0, 1, 1, 1, 0, 1},
                                  {0, 0, 0, 0, 0, 0, 0, 0}})
             .colours({{58, 58, 58}, {190, 190, 190}})},

        {"few greys in RGB",
         convert(tvkToRgb),
         Picture(tvkTypeGrey, {{1, 15}}).used(16),
         {tvkTypeRgb, {{17, 17, 17, 255, 255, 255}}}},
        {"channels find their places",
         convert(tvkToArgb),
         {tvkTypeBgra, {{1, 2, 3, 4, 5, 6, 7, 8}}},
         {tvkTypeArgb, {{4, 3, 2, 1, 8, 7, 6, 5}}}},
        {"colours without alpha are opaque",
         convert(tvkToAbgr),
         {tvkTypeRgb, fourRgb},
         {tvkTypeAbgr, {{255, 30, 20, 10, 255, 60, 50, 40}, {255, 90, 80, 70, 255, 30, 20, 10}}}},
        {"a transparent colour needs alpha",
         convert(tvkToRgb),
         Picture(tvkTypePalette, {{0, 1}}).colours(threeColours).transparent(1),
         {tvkTypeRgba, {{1, 2, 3, 255, 4, 5, 6, 0}}}},
        {"so does a transparent grey",
         convert(tvkToRgb),
         Picture(tvkTypeGrey, {{7, 9}}).transparent(9),
         {tvkTypeRgba, {{7, 7, 7, 255, 9, 9, 9, 0}}}},
        {"a palette's alpha reaches every layout",
         convert(tvkToAbgr),
         Picture(tvkTypePalette, {{0, 1}}).colours({{1, 2, 3, 100}, {4, 5, 6, 200}}),
         {tvkTypeAbgr, {{100, 3, 2, 1, 200, 6, 5, 4}}}},
    });

TEST(Convert, RefusesUnknownCodesAndInks)
{
    // One empty target serves all the refused calls, so a single check at the end shows whether
    // any of them allocated something.
    Picture rgb(tvkTypeRgb, fourRgb), ink(tvkTypeCmyk, {{1, 2, 3, 4}}), to;
    for (const int code : {-1, 0, 10, 11, 25})
        EXPECT_EQ(tvkConvert(&rgb, &to, short(code), 0), tvkUnsuitable) << code;
    EXPECT_EQ(tvkConvert(&ink, &to, tvkToRgb, 0), tvkUnsuitable);
    EXPECT_EQ(to.Data, nullptr);
    // A refusal must leave the source alone too, so it is compared with a picture freshly made
    // from the same numbers.
    EXPECT_EQ(exactDifference(Picture(tvkTypeRgb, fourRgb), rgb), "");
}

TEST(Convert, KeepsTheProfileWhileItFits)
{
    // The profile stays while source and result are of the same kind: the channel orders and
    // palettes count as one kind, grey as another. Crossing between the two drops it, in either
    // direction.
    const struct {
        int type;
        short code;
        bool kept;
    } cases[] = {
        {tvkTypeRgb, tvkToRgb, true},     {tvkTypeRgb, tvkToBgra, true},    {tvkTypeArgb, tvkToRgb, true},
        {tvkTypePalette, tvkToRgb, true}, {tvkTypeRgb, tvkToPalette, true}, {tvkTypeGrey, tvkToGrey, true},
        {tvkTypeRgb, tvkToGrey, false},   {tvkTypeGrey, tvkToRgb, false},
    };
    for (const auto& row : cases) {
        Picture from, to;
        paint(&from, row.type, 2, 2);
        // The XMP entry is the control. It has to survive each conversion, which shows that only
        // the profile is taken out and not the metadata as a whole.
        tvkMetadataSet(tvkMetadataGet(&from.Metadata, tvkMetaXmp, true), "xmp", 3);
        tvkMetadataSet(tvkMetadataGet(&from.Metadata, tvkMetaIcc, true), "icc", 3);
        EXPECT_EQ(tvkConvert(&from, &to, row.code, 0), tvkOk);
        // The conversion in place comes second because it overwrites the source that the first
        // call still needs. Afterwards both pictures hold a result, and the loop below puts the
        // same questions to them.
        EXPECT_EQ(tvkConvert(&from, nullptr, row.code, 0), tvkOk);
        for (const TVK_BITMAP* result : {static_cast<TVK_BITMAP*>(&from), static_cast<TVK_BITMAP*>(&to)}) {
            EXPECT_EQ(tvkHasIccProfile(result->Metadata) != nullptr, row.kept) << row.type << " " << row.code;
            EXPECT_NE(tvkMetadataGetConst(result->Metadata, tvkMetaXmp), nullptr);
        }
    }
}

// The source is converted twice, first into another picture and then in place, and both results
// must have the same bytes.
TEST(Convert, CutsDeepComponentsToTheirHighBits)
{
    for (const auto& [bits, white] : {std::pair(10, 0x3ff), std::pair(12, 0xfff), std::pair(16, 0xffff)}) {
        Picture deep, to;
        // The test has to stop here if this fails, since the copy below would write through a null
        // pointer.
        ASSERT_TRUE(tvkAllockEx(&deep, tvkTypeRgb, 4, 1, 1, bits));
        // A component takes a 16-bit word at each of these depths, with its value in the low bits.
        // Half of white is 511, 2047 or 32767; shifted right by 2, 4 or 8 bits, each of them
        // becomes 127.
        const uint16_t pixel[3] = {uint16_t(white), uint16_t(white / 2), 0};
        memcpy(deep.Data, pixel, sizeof pixel);
        // RGB has no alpha, so the converted pixel must come out opaque.
        const Picture expected(tvkTypeRgba, {{255, 127, 0, 255}});
        EXPECT_EQ(tvkConvert(&deep, &to, tvkToRgba, 0), tvkOk);
        EXPECT_EQ(exactDifference(expected, to), "") << bits;
        // Checked before the call in place: the first conversion may not shorten its source while
        // it writes to another picture.
        EXPECT_EQ(deep.BitsPerComponent, bits);
        EXPECT_EQ(tvkConvert(&deep, nullptr, tvkToRgba, 0), tvkOk);
        EXPECT_EQ(exactDifference(expected, deep), "") << bits;
    }
}

// A smooth change of colours in two directions.
Picture gradient(int type, int darkest, int brightest)
{
    // The type may have at most three bytes per pixel, because the colour array below has three
    // entries and the inner loop runs up to BytePerPixel.
    Picture picture;
    paint(&picture, type, 96, 64);
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x) {
            // The picture is 96 wide, so dividing by 95 makes the last column reach the brightest
            // value exactly. From 150 to 230, column 19 gets 150 + 80 * 19 / 95 = 166.
            const int along = darkest + (brightest - darkest) * x / 95;
            // The second component grows with the row and the third falls as the first one rises,
            // so colours differ in both directions. Row 63 adds 63 to the darkest value, which
            // stays within a byte for the values used here.
            const int colour[3] = {along, type == tvkTypeGrey ? along : darkest + y, 255 - along};
            for (int i = 0; i < picture.BytePerPixel; ++i)
                tvkRow(&picture, y)[x * picture.BytePerPixel + i] = (unsigned char)colour[i];
        }
    return picture;
}

// Takes a copy on purpose: the conversion to grey happens in place, and the callers go on using
// their pictures.
double meanLuminance(Picture picture)
{
    // Grey is the common scale. Bits, few greys, palettes and RGB all become one byte per pixel
    // here, which is what the sum below reads.
    EXPECT_EQ(tvkConvert(&picture, nullptr, tvkToGrey, 0), tvkOk);
    double sum = 0;
    for (int y = 0; y < picture.Height; ++y)
        for (int x = 0; x < picture.Width; ++x)
            sum += tvkRow(&picture, y)[x];
    return sum / picture.Width / picture.Height;
}

// Diffusion changes single pixels but hands their errors on, so the average has to survive.
// Without it the gradient from 150 to 230, about 190 on average, would turn completely white,
// since all of it lies above the limit of 127.
TEST(Convert, DiffusionKeepsTheBrightness)
{
    const struct {
        Picture source;
        short code;
    } cases[] = {
        {gradient(tvkTypeGrey, 0, 255), tvkToBits},      {gradient(tvkTypeGrey, 150, 230), tvkToBits},
        {gradient(tvkTypeRgb, 20, 90), tvkToBits},  // dark colours only: not an empty page
        {gradient(tvkTypeGrey, 0, 255), tvkToGrey4},     {gradient(tvkTypeRgb, 0, 255), tvkToPalette8},
        {gradient(tvkTypeRgb, 0, 255), tvkToPalette128},
    };
    for (const auto& row : cases) {
        // The row is const but tvkConvert wants a picture that it could change, hence the copy.
        Picture from = row.source, to;
        EXPECT_EQ(tvkConvert(&from, &to, row.code, tvkDitherDiffusion), tvkOk);
        // A difference of up to 3 in 255 is allowed, as errors that run off the edges are lost and
        // the palette's colours are rounded.
        EXPECT_NEAR(meanLuminance(to), meanLuminance(from), 3) << row.code;
    }
}

TEST(AdaptivePalette, GivesEachPixelTheNearestColour)
{
    Picture from = gradient(tvkTypeRgb, 0, 255), to;
    // Undithered, because diffusion would choose colours for the sum of pixel and error, and these
    // need not be the nearest ones to the pixel itself.
    EXPECT_EQ(tvkToColorsAdaptive(&from, &to, 100, 0), tvkOk);
    // The weighted squared distance that the palette search has to minimise. The differences count
    // 2, 3 and 1 times for red, green and blue before squaring, so a difference of 10 adds 400,
    // 900 or 100. The colour map holds 256 reds, then 256 greens, then 256 blues.
    const auto distance = [&](const unsigned char* pixel, int index) {
        // Colours are compared from the middle of their cells.
        const int red = 2 * ((pixel[0] & ~7) + 4 - to.ColorMap[index]);
        // Green cells are 4 wide, those of red and blue 8. A green of 77 lies in the cell from 76
        // to 79 and counts as 78; a red of 77 lies in the cell from 72 to 79 and counts as 76.
        const int green = 3 * ((pixel[1] & ~3) + 2 - to.ColorMap[256 + index]);
        const int blue = (pixel[2] & ~7) + 4 - to.ColorMap[512 + index];
        return red * red + green * green + blue * blue;
    };
    // Each pixel is held against the whole palette. Equal distances pass, so the test does not fix
    // which of two equally near colours is taken.
    for (int y = 0; y < from.Height; ++y)
        for (int x = 0; x < from.Width; ++x)
            for (int i = 0; i < to.ColorUsed; ++i)
                ASSERT_GE(distance(tvkRow(&from, y) + 3 * x, i),
                          distance(tvkRow(&from, y) + 3 * x, tvkRow(&to, y)[x]))
                    << x << "," << y;
}

TEST(AdaptivePalette, MakesNoMoreColoursThanThereAreCells)
{
    Picture from, to;
    paint(&from, tvkTypeRgb, 100, 3);
    // The digits of i spread over the three channels, so the hundred pixels of a row all differ.
    // Pixel 150 lies in row 1 and gets red 64 + 6, green 2 and blue 4. Green stays below 4 and
    // blue below 8, so only the row decides the cell.
    for (int i = 0; i < 300; ++i) {  // a hundred colours in each of three cells
        unsigned char* const pixel = tvkRow(&from, i / 100) + i % 100 * 3;
        pixel[0] = (unsigned char)(i / 100 * 64 + i % 8);
        pixel[1] = (unsigned char)(i / 8 % 4);
        pixel[2] = (unsigned char)(i / 32 % 8);
    }
    EXPECT_EQ(tvkToColorsAdaptive(&from, &to, 8, 0), tvkOk);
    // The count that was asked for is kept although only three entries can be filled.
    EXPECT_EQ(to.ColorUsed, 8);
    // The reds are the middles of the cells that start at 0, 128 and 64, and the entries left over
    // are black. The order of the three is part of the expectation.
    const std::vector<int> reds(to.ColorMap, to.ColorMap + 8);
    EXPECT_EQ(reds, std::vector<int>({4, 132, 68, 0, 0, 0, 0, 0}));
}

TEST(AdaptivePalette, LeavesGreyNeutral)
{
    Picture from = gradient(tvkTypeGrey, 0, 255), to;
    EXPECT_EQ(tvkToColorsAdaptive(&from, &to, 16, 0), tvkOk);
    // Comparing the green and blue planes with the red one covers all 256 entries, so those that
    // are not in use have to be neutral as well.
    EXPECT_EQ(memcmp(to.ColorMap, to.ColorMap + 256, 256), 0);
    EXPECT_EQ(memcmp(to.ColorMap, to.ColorMap + 512, 256), 0);
}

}  // namespace
