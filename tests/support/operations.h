// What must hold for every operation on pictures, whatever it does. A new operation is a row:
//
//     {"mosaic", [](auto... a) { return tvkMosaic(a..., 3); }, TakesRectangle, tvkTypeBit},
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "libtvk/core/memory.h"
#include "pictures.h"

enum OperationTraits {
    TakesRectangle = 1,  // pixels outside stay as they are
    Pointwise = 2,       // a pixel's result depends on nothing but the pixel
};

// A null `to` asks for the change in place, and a null `rect` means the whole picture. The
// rectangle is left, top, width and height.
typedef std::function<short(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])> Run;

struct Operation {
    std::string name;
    Run run;
    int traits = 0;        // OperationTraits
    int refusedTypes = 0;  // answered with tvkNeverSuitable
};

// GoogleTest finds this by its name and shows the row's name in messages instead of the object's
// raw bytes.
inline void PrintTo(const Operation& operation, std::ostream* out)
{
    *out << operation.name;
}

class Operations : public testing::TestWithParam<Operation> {
protected:
    // Calls check(source) for every type at sizes that leave bytes over.
    template <class Check>
    void onAllPictures(const Check& check)
    {
        // The odd widths end within a byte in one-bit pictures: 47 pixels are five whole bytes and
        // seven bits.
        const int sizes[][2] = {{1, 1}, {3, 2}, {47, 33}};
        for (const Sample& sample : samples)
            for (const auto& size : sizes) {
                SCOPED_TRACE(std::string(sample.name) + ", " + std::to_string(size[0]) + " x " +
                             std::to_string(size[1]));
                // refusedTypes is a mask of type bits, so one row can refuse several types.
                const bool refused = GetParam().refusedTypes & sample.type;
                check(sample.make(size[0], size[1]), refused);
            }
    }
};

// Runs the operation once into an empty destination and once in place, each on its own copy of the
// source. Both must return the same code and give the same picture. A refusal has to leave the
// source as it was and the destination without data.
TEST_P(Operations, InPlaceIsAsWithDestination)
{
    onAllPictures([&](const Picture& source, bool refused) {
        Picture from = source, to, changed = source;
        const short result = GetParam().run(&from, &to, nullptr);
        EXPECT_EQ(result, refused ? tvkNeverSuitable : tvkOk);
        EXPECT_EQ(difference(from, source), "") << "the source changed";
        EXPECT_EQ(GetParam().run(&changed, nullptr, nullptr), result);
        EXPECT_EQ(difference(changed, refused ? source : to), "");
        EXPECT_EQ(!to.Data, refused);
    });
}

TEST_P(Operations, WithoutMemoryNothingChanges)
{
    onAllPictures([&](const Picture& source, bool refused) {
        Picture from = source, to;
        const int64_t limit = tvkMemoryLimit;
        // Lowered after `from` has been copied and restored before the next picture is made, so
        // that the limit hits just the two runs.
        tvkMemoryLimit = 0;
        const short result = GetParam().run(&from, &to, nullptr);
        const short inPlace = GetParam().run(&from, nullptr, nullptr);
        tvkMemoryLimit = limit;
        EXPECT_EQ(result, refused ? tvkNeverSuitable : tvkNoMemory);
        EXPECT_EQ(to.Data, nullptr);
        // An operation that needs no memory may succeed in place even now. The picture must be
        // untouched only if an error was returned.
        EXPECT_TRUE(!inPlace || difference(from, source) == "");
    });
}

TEST_P(Operations, RectangleLimitsTheChange)
{
    if (!(GetParam().traits & TakesRectangle))
        return;
    onAllPictures([&](const Picture& source, bool refused) {
        if (refused)
            return;
        Picture part = source, whole, to;
        // Starts one column beyond the right edge and so covers no pixel, which has to be reported
        // without changing or allocating anything.
        const int beside[4] = {source.Width, 0, 2, 2};
        EXPECT_EQ(GetParam().run(&part, &to, beside), tvkUnsuitable);
        EXPECT_EQ(GetParam().run(&part, nullptr, beside), tvkUnsuitable);
        EXPECT_EQ(difference(part, source), "");
        EXPECT_EQ(to.Data, nullptr);

        // At 47 x 33 this gives left 15, top 11 and right 40. The rectangle is 25 wide and 33
        // high, so it would end at row 44 and has to be cut at 33.
        const int left = source.Width / 3, top = source.Height / 3, right = source.Width - left / 2;
        const int rect[4] = {left, top, right - left, source.Height};  // reaches out below
        EXPECT_EQ(GetParam().run(&part, &whole, nullptr), tvkOk);
        EXPECT_EQ(GetParam().run(&part, nullptr, rect), tvkOk);
        for (int y = 0; y < source.Height; ++y)
            for (int x = 0; x < source.Width; ++x) {
                const bool inside = x >= left && x < right && y >= top;
                // Outside, the source must remain. Inside, the result is compared with the whole
                // run for pointwise operations alone, since others may see different neighbours at
                // the rectangle's border.
                if (!inside || GetParam().traits & Pointwise) {
                    ASSERT_EQ(pixelAt(part, x, y), pixelAt(inside ? whole : source, x, y)) << x << "," << y;
                }
            }
    });
}

TEST_P(Operations, OnePixelAloneGivesTheSame)
{
    if (!(GetParam().traits & Pointwise))
        return;
    onAllPictures([&](const Picture& source, bool refused) {
        // Every pixel costs a copy and a run of its own, so the largest size is left out.
        if (refused || source.Width > 3)
            return;
        Picture from = source, whole;
        EXPECT_EQ(GetParam().run(&from, &whole, nullptr), tvkOk);
        for (int y = 0; y < source.Height; ++y)
            for (int x = 0; x < source.Width; ++x) {
                // Cuts out one pixel as a 1 x 1 picture. If its result differs from that within
                // the whole, the operation depends on the position or on neighbours.
                const int pixel[4] = {x, y, 1, 1};
                Picture alone;
                ASSERT_EQ(tvkCopy(&source, &alone, pixel), tvkOk);
                EXPECT_EQ(GetParam().run(&alone, nullptr, nullptr), tvkOk);
                EXPECT_EQ(pixelAt(alone, 0, 0), pixelAt(whole, x, y)) << x << "," << y;
            }
    });
}

// An operation on a picture whose result is known.
struct Example {
    std::string name;
    Run run;
    Picture source, expected;
};

inline void PrintTo(const Example& example, std::ostream* out)
{
    *out << example.name;
}

class Examples : public testing::TestWithParam<Example> {};

TEST_P(Examples, GiveWhatIsWritten)
{
    // Parameters are const while run takes a plain pointer, hence the copy.
    Picture from = GetParam().source, to;
    EXPECT_EQ(GetParam().run(&from, &to, nullptr), tvkOk);
    EXPECT_EQ(difference(to, GetParam().expected), "");
}

// The row's name as test names may be written.
template <class Row>
std::string testName(const testing::TestParamInfo<Row>& info)
{
    // GoogleTest wants names of letters, digits and underscores, so "one bit" becomes "one_bit".
    // Rows must still differ after this, as test names have to be unique. The cast is needed
    // because isalnum is undefined for negative characters.
    std::string name;
    for (const char c : info.param.name)
        name += isalnum(static_cast<unsigned char>(c)) ? c : '_';
    return name;
}
