// What holds for every operation on pictures, whatever it does.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/core/bitmap/memory.h"
#include "tests/operations/cases.h"

// Holds the lists of operations and examples and runs the checks that apply to whole lists. Each
// operation meets each sample type at three sizes, and its traits and refused types decide which
// checks apply and which result is right. The lists are static inside functions, so they are built
// on the first call, even if that comes while another file's globals are being initialised.
std::vector<OperationCase>& operationCases()
{
    static std::vector<OperationCase> cases;
    return cases;
}

std::vector<ExampleCase>& exampleCases()
{
    static std::vector<ExampleCase> cases;
    return cases;
}

namespace {

// Describes a source picture that make() paints afresh for each check, so no check sees what
// another has changed.
struct Sample {
    int type;
    int used = 256;  // levels or colours
    // The index of the transparent colour, or -1 for none.
    int transparent = -1;

    Picture make(int width, int height) const;
};

const Sample samples[] = {
    {tvkTypeBit}, {tvkTypeGrey}, {tvkTypeGrey, 16}, {tvkTypePalette, 200}, {tvkTypePalette, 20, 3},
    {tvkTypeRgb}, {tvkTypeRgba}, {tvkTypeBgr},      {tvkTypeAbgr},         {tvkTypeBgra},
    {tvkTypeArgb}};

// Fills in more than pixels: padding, resolution, a comment and metadata, so that the checks
// notice when an operation reads the first or loses the others.
Picture Sample::make(int width, int height) const
{
    Picture picture;
    paint(&picture, type, width, height, used);
    picture.transparent(transparent);
    if (type == tvkTypeGrey)
        picture.used(used);
    for (int y = 0; y < height; ++y) {
        unsigned char* const row = tvkRow(&picture, y);
        for (int x = 0; type == tvkTypeGrey && x < width; ++x)
            row[x] = (unsigned char)(row[x] % used);
        // What lies behind a row must not matter.
        const int end = type == tvkTypeBit ? (width + 7) / 8 : width * picture.BytePerPixel;
        // Rows of bits are rounded up to whole bytes, so 47 pixels take (47 + 7) / 8 = 6, and the
        // filling starts behind them. An operation that reads on into it gives itself away by a
        // wrong result.
        memset(row + end, 0xa5, size_t(picture.BytesPerLine - end));
    }
    picture.Ydpi = 200;
    // Five bytes hold the four letters and the closing zero. The memory comes from the library's
    // own allocator because the picture takes over the pointer.
    picture.Comment = static_cast<char*>(tvkMemoryAlloc(5));
    memcpy(picture.Comment, "text", 5);
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaXmp, true), "<x/>", 4);
    return picture;
}

// Calls check(operation, source) for every type at sizes that leave bits and bytes over.
template <class Check>
void onAllPictures(const Check& check)
{
    const int sizes[][2] = {{1, 1}, {3, 2}, {47, 33}};
    for (const OperationCase& operation : operationCases())
        for (const Sample& sample : samples)
            for (const auto& size : sizes) {
                SCOPED_TRACE(operation.name + ", type " + std::to_string(sample.type) + ", " +
                             std::to_string(sample.used) + " colours, " + std::to_string(size[0]) + " x " +
                             std::to_string(size[1]));
                check(operation, sample.make(size[0], size[1]));
            }
}

bool refuses(const OperationCase& operation, const Picture& source)
{
    // Types are single bits, so one mask can name several, as ~tvkAlphaTypes does.
    return operation.refusedTypes & source.Type;
}

// Runs the operation once with a destination and once without. The first run must leave the source
// alone, and the second must turn the source into the same picture as the first produced, or leave
// it alone if the type is refused. Operations with chance in them therefore have to repeat
// themselves.
TEST(Operations, ReplaceTheSourceOnlyWithoutDestination)
{
    onAllPictures([](const OperationCase& operation, const Picture& source) {
        const bool refused = refuses(operation, source);
        Picture from = source, changed = source, to;
        EXPECT_EQ(operation.run(&from, &to, nullptr), refused ? operation.refusal : short(tvkOk));
        EXPECT_EQ(exactDifference(source, from), "");
        EXPECT_EQ(operation.run(&changed, nullptr, nullptr), refused ? operation.refusal : short(tvkOk));
        EXPECT_EQ(exactDifference(refused ? source : to, changed), "");
    });
}

TEST(Operations, KeepWhatTravelsWithThePixels)
{
    onAllPictures([](const OperationCase& operation, const Picture& source) {
        Picture picture = source;
        if (operation.run(&picture, nullptr, nullptr))
            return;
        EXPECT_EQ(picture.Xdpi + picture.Ydpi, source.Xdpi + source.Ydpi);  // a turn may exchange them
        EXPECT_STREQ(picture.Comment, source.Comment);
        EXPECT_TRUE(tvkMetadataGetConst(picture.Metadata, tvkMetaXmp));
    });
}

TEST(Operations, ChangeNothingWithoutMemory)
{
    onAllPictures([](const OperationCase& operation, const Picture& source) {
        Picture from = source, to;
        const int64_t limit = tvkMemoryLimit;
        tvkMemoryLimit = 0;
        const short result = operation.run(&from, &to, nullptr);
        const short inPlace = operation.run(&from, nullptr, nullptr);
        // The limit is global, so it is put back before the comparisons and before the next sample
        // is made.
        tvkMemoryLimit = limit;
        // A refused type must be reported as such even without memory, so the type has to be
        // checked before anything is allocated.
        EXPECT_EQ(result, refuses(operation, source) ? operation.refusal : short(tvkNoMemory));
        EXPECT_EQ(to.Data, nullptr);
        // Working in place may succeed without new memory. The source is then compared with
        // itself, which passes; only after a failure must it be unchanged.
        EXPECT_EQ(exactDifference(inPlace ? source : from, from), "");
    });
}

TEST(Operations, StayInsideTheRectangle)
{
    onAllPictures([](const OperationCase& operation, const Picture& source) {
        if (!(operation.traits & TakesRectangle) || refuses(operation, source))
            return;
        Picture part = source, whole, nothing;
        // Starts at the first column past the right edge and so shares no pixel with the picture,
        // which has to be refused.
        const int beside[4] = {source.Width, 0, 2, 2};
        EXPECT_EQ(operation.run(&part, &nothing, beside), tvkUnsuitable);
        EXPECT_EQ(operation.run(&part, nullptr, beside), tvkUnsuitable);
        EXPECT_EQ(exactDifference(source, part), "");
        EXPECT_EQ(nothing.Data, nullptr);

        // For 47 x 33 this gives left 15, top 11 and right 47 - 7 = 40. The height of 33 reaches
        // past the last row, so the rectangle must be clipped there, and the test for inside needs
        // no lower edge.
        const int left = source.Width / 3, top = source.Height / 3, right = source.Width - left / 2;
        const int rect[4] = {left, top, right - left, source.Height};  // reaches out at the bottom
        EXPECT_EQ(operation.run(&part, &whole, nullptr), tvkOk);
        EXPECT_EQ(operation.run(&part, nullptr, rect), tvkOk);
        for (int y = 0; y < source.Height; ++y)
            for (int x = 0; x < source.Width; ++x) {
                const bool inside = x >= left && x < right && y >= top;
                const Picture& expected = inside ? whole : source;
                // Without Pointwise, a pixel near the border of the rectangle may differ from the
                // run on the whole picture, so only the pixels outside are compared.
                if (inside && !(operation.traits & Pointwise))
                    continue;
                // Palettes and the like may have become colours.
                if (part.Type != expected.Type || part.ColorUsed != expected.ColorUsed) {
                    // Stored values mean different things once the type or palette differs, so the
                    // colours they stand for are compared.
                    ASSERT_EQ(colourAt(part, x, y), colourAt(expected, x, y)) << x << ", " << y;
                } else {
                    ASSERT_EQ(pixelText(part, x, y), pixelText(expected, x, y)) << x << ", " << y;
                }
            }
    });
}

TEST(Operations, TreatAPixelAloneAsInAPicture)
{
    onAllPictures([](const OperationCase& operation, const Picture& source) {
        // The largest size is left out, as each pixel costs a copy and a run of its own.
        if (!(operation.traits & Pointwise) || refuses(operation, source) || source.Width > 3)
            return;
        Picture from = source, whole;
        EXPECT_EQ(operation.run(&from, &whole, nullptr), tvkOk);
        for (int y = 0; y < source.Height; ++y)
            for (int x = 0; x < source.Width; ++x) {
                const int pixel[4] = {x, y, 1, 1};
                Picture alone;
                ASSERT_EQ(tvkCopy(&source, &alone, pixel), tvkOk);
                EXPECT_EQ(operation.run(&alone, nullptr, nullptr), tvkOk);
                EXPECT_EQ(pixelText(alone, 0, 0), pixelText(whole, x, y)) << x << ", " << y;
            }
    });
}

// Examples run with a destination only; that working in place gives the same is checked for the
// operations above.
TEST(Operations, GiveExactlyWhatIsExpected)
{
    for (const ExampleCase& example : exampleCases()) {
        Picture from = example.source, to;
        EXPECT_EQ(example.run(&from, &to, nullptr), tvkOk) << example.name;
        EXPECT_EQ(exactDifference(example.expected, to), "") << example.name;
    }
}

}  // namespace
