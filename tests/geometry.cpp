// Flips, turns and the size that a picture gets in a box: where does each pixel go?
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <random>

#include "tests/support/picture.h"

namespace {

// Column first, then row.
typedef std::array<int, 2> Place;
// Works backwards, from a place in the result to the one in the source, so that a check over the
// result misses no pixel.
typedef std::function<Place(const TVK_BITMAP& from, int x, int y)> Origin;  // of a new pixel

// With to as null, run changes from itself. The name matters as well: those with "part" are left
// out for pictures that the rectangle doesn't reach. quarter means that width and height, and the
// resolutions with them, change places.
struct Operation {
    const char* name;
    std::function<short(TVK_BITMAP* from, TVK_BITMAP* to)> run;
    Origin origin;
    bool quarter = false;
};

// A picture of 3 x 2 becomes 2 x 3, and its new top left pixel comes from {0, 1}, the old bottom
// left.
Place turnedRight(const TVK_BITMAP& from, int x, int y)
{
    return {y, from.Height - 1 - x};
}

// Here the new top left pixel of a 3 x 2 picture comes from {2, 0}, the old top right.
Place turnedLeft(const TVK_BITMAP& from, int x, int y)
{
    return {from.Width - 1 - y, x};
}

Place turnedOver(const TVK_BITMAP& from, int x, int y)
{
    return {from.Width - 1 - x, from.Height - 1 - y};
}

short rotate(TVK_BITMAP* from, TVK_BITMAP* to, int angle)
{
    // The last two nulls are the progress function and its data.
    return tvkRotate(from, to, angle, nullptr, nullptr, nullptr);
}

// From column 3 and row 2 on, cut at the picture's edges.
const int rect[4] = {3, 2, 30, 17};

Place insideRect(const TVK_BITMAP& from, int x, int y, bool columns)
{
    // 33 and 19 are the rectangle's ends, 3 + 30 and 2 + 17. Mirroring happens within the cut
    // part: in a picture 8 wide, column 3 changes places with 3 + 8 - 1 - 3 = 7, and columns 0 to
    // 2 stay.
    const int right = std::min(from.Width, 33), bottom = std::min(from.Height, 19);
    if (x < 3 || y < 2 || x >= right || y >= bottom)
        return {x, y};
    return columns ? Place{3 + right - 1 - x, y} : Place{x, 2 + bottom - 1 - y};
}

// Several rows reach the same turn by different angles. 270.000001 must still count as an exact
// quarter turn, without blending or a larger picture, and -720 must give an unchanged copy.
const Operation operations[] = {
    {"turn right", [](auto* from, auto* to) { return rotate(from, to, 90); }, turnedRight, true},
    {"turn right by -270", [](auto* from, auto* to) { return rotate(from, to, -270); }, turnedRight, true},
    {"turn left", [](auto* from, auto* to) { return rotate(from, to, -90); }, turnedLeft, true},
    {"turn left by 270",
     [](auto* from, auto* to) { return tvkRotateWithFloat(from, to, nullptr, 270.000001); }, turnedLeft,
     true},
    {"turn over", [](auto* from, auto* to) { return rotate(from, to, 180); }, turnedOver},
    {"full turn", [](auto* from, auto* to) { return rotate(from, to, -720); },
     [](const TVK_BITMAP&, int x, int y) {
         return Place{x, y};
     }},
    {"flip columns", [](auto* from, auto* to) { return tvkFlipHorizontal(from, to, nullptr); },
     [](const TVK_BITMAP& from, int x, int y) {
         return Place{from.Width - 1 - x, y};
     }},
    {"flip rows", [](auto* from, auto* to) { return tvkFlipVertical(from, to, nullptr); },
     [](const TVK_BITMAP& from, int x, int y) {
         return Place{x, from.Height - 1 - y};
     }},
    {"flip columns of a part", [](auto* from, auto* to) { return tvkFlipHorizontal(from, to, rect); },
     [](const TVK_BITMAP& from, int x, int y) { return insideRect(from, x, y, true); }},
    {"flip rows of a part", [](auto* from, auto* to) { return tvkFlipVertical(from, to, rect); },
     [](const TVK_BITMAP& from, int x, int y) { return insideRect(from, x, y, false); }},
};

const struct {
    int type, bits;
} layouts[] = {{tvkTypeBit, 1},  {tvkTypeGrey, 8},  {tvkTypePalette, 8}, {tvkTypeRgb, 8},
               {tvkTypeBgra, 8}, {tvkTypeGrey, 16}, {tvkTypeRgb, 16},    {tvkTypeRgba, 16}};

void makeNoise(TVK_BITMAP* bitmap, int type, int bits, int pack, int width, int height)
{
    ASSERT_TRUE(tvkAllockEx(bitmap, type, pack, width, height, bits));
    // The seed depends on the width alone, so a failing case can be repeated with the same pixels.
    std::mt19937 random(width);
    // Fills whole lines, the padding after the last pixel included.
    for (int i = 0; i < bitmap->BytesPerLine * height; ++i)
        bitmap->Data[i] = (unsigned char)random();
    for (int i = 0; i < 256 && bitmap->ColorMap; ++i)
        bitmap->ColorMap[i] = (unsigned char)(i * 7);
    // Two different resolutions, so that expectMoved can see whether a quarter turn exchanges
    // them.
    bitmap->Xdpi = 300;
    bitmap->Ydpi = 150;
    bitmap->TransparentIndex = 5;
}

uint64_t pixelAt(const TVK_BITMAP& bitmap, Place place)
{
    const unsigned char* const row = tvkRow(&bitmap, place[1]);
    if (bitmap.Type == tvkTypeBit)
        return uint64_t(tvkGetBitAtBuffer(row, place[0]));
    // Starts at zero because fewer than eight bytes may be copied. The widest layout, RGBA with 16
    // bits, needs all eight.
    uint64_t pixel = 0;
    memcpy(&pixel, row + place[0] * bitmap.BytePerPixel, bitmap.BytePerPixel);
    return pixel;
}

void expectMoved(const Operation& operation, const TVK_BITMAP& from, const TVK_BITMAP& found)
{
    // The sizes must be right before the loops below, or origin would lead outside the source.
    ASSERT_EQ(operation.quarter ? from.Height : from.Width, found.Width);
    ASSERT_EQ(operation.quarter ? from.Width : from.Height, found.Height);
    EXPECT_EQ(operation.quarter ? 150 : 300, found.Xdpi);
    EXPECT_EQ(5, found.TransparentIndex);
    EXPECT_TRUE(!from.ColorMap || !memcmp(from.ColorMap, found.ColorMap, tvkColorMapSize));
    for (int y = 0; y < found.Height; ++y)
        for (int x = 0; x < found.Width; ++x)
            ASSERT_EQ(pixelAt(from, operation.origin(from, x, y)), pixelAt(found, {x, y}))
                << operation.name << ", type " << from.Type << " of " << from.Width << " x " << from.Height
                << " at " << x << ", " << y;
}

TEST(Geometry, EveryPixelGoesToItsPlace)
{
    // With 8 and 16 the one-bit rows end on a whole byte, with the other sizes they don't, before
    // or after a quarter turn.
    const Place sizes[] = {{1, 1}, {3, 2}, {8, 16}, {33, 47}, {70, 21}, {37, 530}, {261, 9}};
    for (const Operation& operation : operations)
        for (const auto& layout : layouts)
            for (const Place& size : sizes)
                for (const int pack : {1, 4}) {
                    // The rectangle begins at column 3 and row 2, so it has nothing in common with
                    // the sizes 1 x 1 and 3 x 2. A flip would then return tvkUnsuitable.
                    if (size[0] <= rect[0] || size[1] <= rect[1])
                        if (strstr(operation.name, "part"))
                            continue;
                    Picture from, to, inPlace;
                    makeNoise(&from, layout.type, layout.bits, pack, size[0], size[1]);
                    // Copied before the operation, so both ways start from the same noise and from
                    // stays as the reference for both results.
                    ASSERT_EQ(tvkOk, tvkCopy(&from, &inPlace, nullptr));
                    ASSERT_EQ(tvkOk, operation.run(&from, &to));
                    expectMoved(operation, from, to);
                    ASSERT_EQ(tvkOk, operation.run(&inPlace, nullptr));
                    expectMoved(operation, from, inPlace);
                    // A failed ASSERT in a helper ends only that helper. Without this the loops
                    // would go on and repeat the failure for many sizes.
                    if (HasFatalFailure())
                        return;
                }
}

TEST(Geometry, NothingHappensOutsideThePicture)
{
    // Starts at column 50 of a picture 10 wide.
    const int outside[4] = {50, 0, 5, 5};
    Picture bitmap;
    makeNoise(&bitmap, tvkTypeRgb, 8, 1, 10, 10);
    EXPECT_EQ(tvkUnsuitable, tvkFlipHorizontal(&bitmap, nullptr, outside));
    EXPECT_EQ(tvkUnsuitable, tvkFlipVertical(&bitmap, nullptr, outside));
}

TEST(Geometry, BottomUpPicturesTurnTheOtherWay)
{
    Picture from, to;
    makeNoise(&from, tvkTypeRgb, 8, 1, 5, 4);
    from.Origin = 0x10;
    ASSERT_EQ(tvkOk, rotate(&from, &to, 90));
    // Turned the usual way, {1, 2} would come from {2, 2}; with this Origin it must come from {2,
    // 1}, as in a left turn of the stored rows.
    EXPECT_EQ(pixelAt(from, turnedLeft(from, 1, 2)), pixelAt(to, {1, 2}));
}

TEST(Geometry, TurnsCanBeStopped)
{
    Picture bitmap;
    makeNoise(&bitmap, tvkTypeRgb, 8, 1, 600, 4);
    int rows = 0;
    // Captures nothing and gets its counter through data. The calls count from 0 to 600, the rows
    // of the turned picture, and the 400th returns 1.
    const auto stop = [](int done, int total, void* data) {
        EXPECT_EQ(600, total);
        EXPECT_EQ(*static_cast<int*>(data), done);
        return ++*static_cast<int*>(data) == 400 ? 1 : 0;
    };
    EXPECT_EQ(tvkStopped, tvkRotate(&bitmap, nullptr, 90, nullptr, stop, &rows));
    EXPECT_EQ(400, rows);
    // A turn in place that was stopped leaves the old picture, which would be 4 wide if it had
    // been replaced.
    EXPECT_EQ(600, bitmap.Width);
}

TEST(Geometry, AnyAngle)
{
    for (const auto& layout : layouts) {
        Picture from, to;
        ASSERT_TRUE(tvkAllockEx(&from, layout.type, 1, 100, 100, layout.bits));
        memset(from.Data, 0xFF, size_t(from.BytesPerLine) * 100);
        // Eight bytes are enough for the widest pixel. The first is 0, so one-bit pictures get a
        // clear background against their set pixels.
        const unsigned char background[8] = {0, 10, 20, 30, 40, 50, 60, 70};
        ASSERT_EQ(tvkOk, tvkRotateWithFloat(&from, &to, background, 45));
        // The diagonal of 100 x 100 is 141.4.
        ASSERT_EQ(141, to.Width);
        ASSERT_EQ(141, to.Height);
        uint64_t outside = 0;
        memcpy(&outside, background, from.BytePerPixel);
        // The square now stands on its corner and reaches about 70.7 from the centre, measured as
        // columns plus rows. {30, 30} is 40 + 40 = 80 away and so outside, while {40, 40} below,
        // at 60, is inside.
        for (const Place& corner : {Place{0, 0}, {140, 0}, {0, 140}, {140, 140}, {30, 30}})
            EXPECT_EQ(outside, pixelAt(to, corner)) << "type " << layout.type;
        for (const Place& inside : {Place{70, 2}, {70, 70}, {3, 70}, {137, 70}, {40, 40}, {100, 100}})
            EXPECT_EQ(pixelAt(from, {0, 0}), pixelAt(to, inside)) << "type " << layout.type;
    }
}

TEST(Geometry, TurnsAreClockwise)
{
    Picture bitmap;
    ASSERT_TRUE(tvkAllock(&bitmap, tvkTypeGrey, 1, 101, 41));
    for (int y = 0; y < 41; ++y)
        memset(tvkRow(&bitmap, y) + 50, 200, 51);
    ASSERT_EQ(tvkOk, rotate(&bitmap, nullptr, 30));
    EXPECT_EQ(200, tvkRow(&bitmap, bitmap.Height * 3 / 4)[bitmap.Width * 3 / 4]);
    EXPECT_EQ(0, tvkRow(&bitmap, bitmap.Height / 4)[bitmap.Width * 3 / 4]);
}

TEST(Geometry, SizesInABox)
{
    // With the aspect kept, the tighter side decides: 300 x 400 in a box turned to 100 x 200 is
    // scaled by 1/3 to 100 x 133. Without tvkResizeEnlarge a larger box changes nothing there, and
    // 400 x 2 keeps one row although a quarter of 2 is less.
    const struct {
        int width, height, boxWidth, boxHeight, flags, newWidth, newHeight;
    } cases[] = {
        {400, 300, 200, 200, tvkResizeKeepAspect, 200, 150},
        {400, 300, 1000, 1000, tvkResizeKeepAspect, 400, 300},
        {400, 300, 1000, 1000, tvkResizeKeepAspect | tvkResizeEnlarge, 1000, 750},
        {300, 400, 200, 100, tvkResizeKeepAspect | tvkResizeOrientBox, 100, 133},
        {400, 300, 50, 70, tvkResizeOrientBox, 70, 50},
        {400, 2, 100, 100, tvkResizeKeepAspect, 100, 1},
        {40, 30, 100, 10, 0, 100, 10},
    };
    for (const auto& one : cases) {
        Picture from, to;
        paint(&from, tvkTypePalette, one.width, one.height);
        ASSERT_EQ(tvkOk, tvkResizeEx(&from, &to, one.boxWidth, one.boxHeight, one.flags, tvkFilterNearest));
        EXPECT_EQ(one.newWidth, to.Width);
        EXPECT_EQ(one.newHeight, to.Height);
    }
    Picture bitmap;
    paint(&bitmap, tvkTypeRgb, 4, 3);
    // 2^40 pixels of three bytes each: the size mustn't wrap round to a small number that could be
    // allocated.
    EXPECT_EQ(tvkNoMemory, tvkResizeEx(&bitmap, nullptr, 1 << 20, 1 << 20, 0, tvkFilterLanczos));
}

}  // namespace
