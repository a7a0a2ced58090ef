// Flips, turns and the size that a picture gets in a box: where does each pixel go?
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "libtvk/api/geometry.h"
#include "tests/operations/cases.h"

namespace {

// A column and a row, in this order.
typedef std::array<int, 2> Place;
// Goes backwards, from a place in the result to the place in the source that it must show. That
// way a test can walk over the result and leave no pixel of it unchecked.
typedef std::function<Place(const TVK_BITMAP& from, int x, int y)> Origin;  // of a new pixel

struct Move {
    const char* name;
    std::function<short(TVK_BITMAP* from, TVK_BITMAP* to)> run;
    Origin origin;
    // Set for turns that swap width and height, and the two resolutions with them.
    bool quarter = false;
};

// With 5 x 4 pixels the result is 4 wide, and its upper left pixel comes from 0, 3, the lower left
// one of the source.
Place turnedRight(const TVK_BITMAP& from, int x, int y)
{
    return {y, from.Height - 1 - x};
}

// With 5 x 4 pixels the upper left pixel of the result comes from 4, 0, the upper right one of the
// source.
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
    return tvkRotate(from, to, angle, nullptr, nullptr, nullptr);
}

// From column 3 and row 2 on, cut at the picture's edges.
const int rect[4] = {3, 2, 30, 17};

// Gives the source of a pixel when only the rectangle is flipped. Its start must lie within the
// picture.
Place insideRect(const TVK_BITMAP& from, int x, int y, bool columns)
{
    // The ends are 3 + 30 and 2 + 17, or the picture's edges if these come first.
    const int right = std::min(from.Width, 33), bottom = std::min(from.Height, 19);
    if (x < 3 || y < 2 || x >= right || y >= bottom)
        return {x, y};
    // Mirrors between the first and the last column or row of the part. In a picture 8 wide the
    // part ends at 8, so column 3 comes from 3 + 8 - 1 - 3 = 7.
    return columns ? Place{3 + right - 1 - x, y} : Place{x, 2 + bottom - 1 - y};
}

// Angles that mean the same turn share one origin: -270 is 90, and -720 moves nothing. An angle a
// millionth of a degree off 270 must still be an exact quarter turn, without any blending or extra
// border.
const Move moves[] = {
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

// Covers packed bits as well as pixels of one to eight bytes.
const struct {
    int type, bits;
} layouts[] = {{tvkTypeBit, 1},  {tvkTypeGrey, 8},  {tvkTypePalette, 8}, {tvkTypeRgb, 8},
               {tvkTypeBgra, 8}, {tvkTypeGrey, 16}, {tvkTypeRgb, 16},    {tvkTypeRgba, 16}};

// A failed assertion in here leaves only this function, so callers that go on must look for it
// themselves.
void makeNoise(TVK_BITMAP* bitmap, int type, int bits, int pack, int width, int height)
{
    ASSERT_TRUE(tvkAllockEx(bitmap, type, pack, width, height, bits));
    // Seeded with the width, so a failure comes back with the same pixels in the next run.
    std::mt19937 random(width);
    // Fills the padding at the end of the rows as well, so reading it by mistake gives noise and
    // not harmless zeros.
    for (int i = 0; i < bitmap->BytesPerLine * height; ++i)
        bitmap->Data[i] = (unsigned char)random();
    // Types without a palette have no map, which the condition allows for.
    for (int i = 0; i < 256 && bitmap->ColorMap; ++i)
        bitmap->ColorMap[i] = (unsigned char)(i * 7);
    // The two resolutions differ, or a quarter turn that forgot to swap them would go unnoticed.
    bitmap->Xdpi = 300;
    bitmap->Ydpi = 150;
    bitmap->TransparentIndex = 5;
}

std::string textAt(const TVK_BITMAP& bitmap, Place place)
{
    return pixelText(bitmap, place[0], place[1]);
}

void expectMoved(const Move& move, const TVK_BITMAP& from, const TVK_BITMAP& found)
{
    // The sizes must be right before the loops below use them to find pixels in the source.
    ASSERT_EQ(move.quarter ? from.Height : from.Width, found.Width);
    ASSERT_EQ(move.quarter ? from.Width : from.Height, found.Height);
    EXPECT_EQ(move.quarter ? 150 : 300, found.Xdpi);
    EXPECT_EQ(5, found.TransparentIndex);
    EXPECT_TRUE(!from.ColorMap || !memcmp(from.ColorMap, found.ColorMap, tvkColorMapSize));
    for (int y = 0; y < found.Height; ++y)
        for (int x = 0; x < found.Width; ++x)
            ASSERT_EQ(textAt(from, move.origin(from, x, y)), textAt(found, {x, y}))
                << move.name << ", type " << from.Type << " of " << from.Width << " x " << from.Height
                << " at " << x << ", " << y;
}

// Nothing here is Pointwise, as pixels change their places. No type is refused, bits included.
const OperationRows rows({
    {"resize, nearest",
     [](auto* from, auto* to, auto) { return tvkResize(from, to, 20, 50, tvkFilterNearest); }},
    {"resize, average",
     [](auto* from, auto* to, auto) { return tvkResize(from, to, 20, 50, tvkFilterAverage); }},
    {"resize, Lanczos",
     [](auto* from, auto* to, auto) { return tvkResize(from, to, 20, 50, tvkFilterLanczos); }},
    {"flip horizontally", tvkFlipHorizontal, TakesRectangle},
    {"flip vertically", tvkFlipVertical, TakesRectangle},
    {"quarter turn", [](auto* from, auto* to, auto) { return rotate(from, to, 90); }},
    {"half turn", [](auto* from, auto* to, auto) { return rotate(from, to, 180); }},
    {"turn by 30 degrees", [](auto* from, auto* to, auto) { return rotate(from, to, 30); }},
});

TEST(Geometry, EveryPixelGoesToItsPlace)
{
    // Widths such as 3, 33 and 70 leave a part of the last byte over in packed bits, while 8 fills
    // it exactly. The long, thin pictures go far beyond any small block in one direction.
    const Place sizes[] = {{1, 1}, {3, 2}, {8, 16}, {33, 47}, {70, 21}, {5, 530}, {261, 9}};
    for (const Move& move : moves)
        for (const auto& layout : layouts)
            for (const Place& size : sizes)
                for (const int pack : {1, 4}) {
                    // The part starts at column 3 and row 2, so pictures of 1 x 1 and 3 x 2 have
                    // nothing in it. Such moves are found by the word in their names, which
                    // therefore has to stay there.
                    if (size[0] <= rect[0] || size[1] <= rect[1])
                        if (strstr(move.name, "part"))
                            continue;
                    Picture from, to;
                    makeNoise(&from, layout.type, layout.bits, pack, size[0], size[1]);
                    ASSERT_EQ(tvkOk, move.run(&from, &to));
                    expectMoved(move, from, to);
                    // One wrong pixel ends the test; otherwise each remaining combination would
                    // report its own.
                    if (HasFatalFailure())
                        return;
                }
}

TEST(Geometry, BottomUpPicturesTurnTheOtherWay)
{
    Picture from, to;
    makeNoise(&from, tvkTypeRgb, 8, 1, 5, 4);
    from.Origin = 0x10;
    ASSERT_EQ(tvkOk, rotate(&from, &to, 90));
    // With the rows stored from the bottom, a turn to the right is a turn to the left in memory.
    // Pixel 1, 2 then comes from 2, 1; the usual way it would come from 2, 2.
    EXPECT_EQ(textAt(from, turnedLeft(from, 1, 2)), textAt(to, {1, 2}));
}

TEST(Geometry, TurnsCanBeStopped)
{
    Picture bitmap;
    // The turned picture has 600 rows, and this is the total that the callback is told.
    makeNoise(&bitmap, tvkTypeRgb, 8, 1, 600, 4);
    int rows = 0;
    // It captures nothing, so that it can serve as a plain function pointer; the counter arrives
    // through the data argument.
    const auto stop = [](int done, int total, void* data) {
        EXPECT_EQ(600, total);
        // The number of finished rows equals the number of earlier calls, so it starts at 0 and
        // skips none.
        EXPECT_EQ(*static_cast<int*>(data), done);
        return ++*static_cast<int*>(data) == 400 ? 1 : 0;
    };
    EXPECT_EQ(tvkStopped, tvkRotate(&bitmap, nullptr, 90, nullptr, stop, &rows));
    // The 400th call asks to stop, and no other may follow it.
    EXPECT_EQ(400, rows);
    // Stopping must leave the picture as it was: after a finished turn it would be 4 wide.
    EXPECT_EQ(600, bitmap.Width);
}

TEST(Geometry, AnyAngle)
{
    for (const auto& layout : layouts) {
        Picture from, to;
        ASSERT_TRUE(tvkAllockEx(&from, layout.type, 1, 100, 100, layout.bits));
        memset(from.Data, 0xFF, size_t(from.BytesPerLine) * 100);
        // Eight bytes, enough for the widest pixel here, four components of 16 bits.
        const unsigned char background[8] = {0, 10, 20, 30, 40, 50, 60, 70};
        ASSERT_EQ(tvkOk, tvkRotateWithFloat(&from, &to, background, 45));
        // The diagonal of the square, 100 * 1.414, cut to whole pixels.
        ASSERT_EQ(141, to.Width);
        ASSERT_EQ(141, to.Height);
        // A single pixel of background, so that both sides are turned into text in the same way.
        Picture outside;
        ASSERT_TRUE(tvkAllockEx(&outside, layout.type, 1, 1, 1, layout.bits));
        memcpy(outside.Data, background, from.BytePerPixel);
        // The turned square is a diamond around 70, 70 that reaches about 70.7 along the axes. The
        // point 30, 30 is 40 + 40 = 80 away and lies outside; 40, 40 is 60 away and lies inside.
        for (const Place& corner : {Place{0, 0}, {140, 0}, {0, 140}, {140, 140}, {30, 30}})
            EXPECT_EQ(textAt(outside, {0, 0}), textAt(to, corner)) << "type " << layout.type;
        for (const Place& inside : {Place{70, 2}, {70, 70}, {3, 70}, {137, 70}, {40, 40}, {100, 100}})
            EXPECT_EQ(textAt(from, {0, 0}), textAt(to, inside)) << "type " << layout.type;
    }
}

TEST(Geometry, NothingIsLostAtAnyAngle)
{
    // Lines one pixel thick are the hard case, since they can fall between the samples.
    for (const Place& size : {Place{1, 60}, {60, 1}, {12, 10}})
        for (const double angle : {5., -45., 89., 100., 450.}) {
            Picture from, to;
            ASSERT_TRUE(tvkAllock(&from, tvkTypeGrey, 1, size[0], size[1]));
            memset(from.Data, 200, size_t(size[0]) * size[1]);
            ASSERT_EQ(tvkOk, tvkRotateWithFloat(&from, &to, nullptr, angle));
            // Marks the columns and rows that show anything of the picture. One left unmarked
            // means that the line broke or that the result is larger than it needs to be.
            std::vector<bool> columns(to.Width), rows(to.Height);
            for (int y = 0; y < to.Height; ++y)
                for (int x = 0; x < to.Width; ++x)
                    if (tvkRow(&to, y)[x])
                        columns[x] = rows[y] = true;
            EXPECT_EQ(std::vector<bool>(to.Width, true), columns) << size[0] << " wide, " << angle;
            EXPECT_EQ(std::vector<bool>(to.Height, true), rows) << size[0] << " wide, " << angle;
        }
}

TEST(Geometry, TurnsAreClockwise)
{
    Picture bitmap;
    ASSERT_TRUE(tvkAllock(&bitmap, tvkTypeGrey, 1, 101, 41));
    // Only the right half is bright, columns 50 to 100.
    for (int y = 0; y < 41; ++y)
        memset(tvkRow(&bitmap, y) + 50, 200, 51);
    ASSERT_EQ(tvkOk, rotate(&bitmap, nullptr, 30));
    // Turning clockwise takes the bright half downwards, so it is found at the lower right, while
    // the upper right shows only background.
    EXPECT_EQ(200, tvkRow(&bitmap, bitmap.Height * 3 / 4)[bitmap.Width * 3 / 4]);
    EXPECT_EQ(0, tvkRow(&bitmap, bitmap.Height / 4)[bitmap.Width * 3 / 4]);
}

TEST(Geometry, SizesInABox)
{
    // Without the flag to enlarge, a picture that fits into the box keeps its size if its shape is
    // to be kept. Turning the box for 300 x 400 makes it 100 x 200, which gives 100 x 133. A side
    // never shrinks to nothing: 2 rows at a quarter of the size would be half a row and become 1.
    const struct {
        int width, height, boxWidth, boxHeight, flags, newWidth, newHeight;
    } cases[] = {
        {400, 300, 200, 200, tvkResizeKeepAspect, 200, 150},
        {400, 300, 1000, 1000, tvkResizeKeepAspect, 400, 300},
        {299, 300, 301, 301, tvkResizeKeepAspect, 299, 300},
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
    // The box is taken as it is and asks for 2 to the power of 40 pixels. The size must be seen to
    // be too large and may not wrap round to a small one.
    EXPECT_EQ(tvkNoMemory, tvkResizeEx(&bitmap, nullptr, 1 << 20, 1 << 20, 0, tvkFilterLanczos));
}

}  // namespace
