#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

namespace {

std::string attribute(const char* name, const char* type, const std::string& value)
{
    return name + std::string(1, '\0') + type + std::string(1, '\0') + le32(uint32_t(value.size())) + value;
}

std::string window(int left, int top, int right, int bottom)
{
    return le32(uint32_t(left)) + le32(uint32_t(top)) + le32(uint32_t(right)) + le32(uint32_t(bottom));
}

// Numbers of 16 bits: a sign, 5 bits of exponent, 10 of fraction.
enum Half {
    zero = 0,
    half = 0x3800,
    one = 0x3C00,
    minusOne = 0xBC00,
    manyThousand = 0x7B00,
    noNumber = 0x7E00
};

// A picture of 4 x 3 pixels. Only columns -1 to 2 of the second row are stored.
std::string file(const std::string& moreAttributes = {})
{
    std::string channels, colours;
    for (const char* const name : {"A", "B", "G", "R"})
        channels += name + std::string(1, '\0') + le32(1) + le32(0) + le32(1) + le32(1);
    for (const int value : {one, one, half, one,                 // alpha
                            one, zero, zero, noNumber,           // blue
                            one, zero, one, half,                // green
                            one, manyThousand, zero, minusOne})  // red
        colours += le16(value);
    std::string text = le32(20000630) + le32(2) + attribute("channels", "chlist", channels + '\0') +
                       attribute("compression", "compression", bytes({0})) +
                       attribute("dataWindow", "box2i", window(-1, 1, 2, 1)) +
                       attribute("displayWindow", "box2i", window(0, 0, 3, 2)) +
                       attribute("lineOrder", "lineOrder", bytes({0})) +
                       attribute("pixelAspectRatio", "float", le32(0x3F800000)) +
                       attribute("screenWindowCenter", "v2f", le32(0) + le32(0)) +
                       attribute("screenWindowWidth", "float", le32(0x3F800000)) + moreAttributes + '\0';
    text += le32(uint32_t(text.size()) + 8) + le32(0);
    return text + le32(1) + le32(uint32_t(colours.size())) + colours;
}

const Colour none = {0, 0, 0, 0};

const CaseRows rows({}, {{"exr",
                          "pixels that begin left of the picture",
                          file(),
                          tvkTypeRgba,
                          4,
                          3,
                          {none,
                           none,
                           none,
                           none,  //
                           {255, 0, 0, 255},
                           {0, 255, 0, 128},
                           {0, 128, 0, 255},
                           none,  //
                           none,
                           none,
                           none,
                           none},
                          false,
                          tvkPictureFiner}});

TEST(OpenExr, DeliversThePreview)
{
    if (!tvkFormatIsSupported("exr"))
        GTEST_SKIP();
    const std::string pixels = bytes({1, 2, 3, 4, 5, 6, 7, 8});
    const MemoryFile withPreview(file(attribute("preview", "preview", le32(2) + le32(1) + pixels)));
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("exr"));
    params.Flags = tvkLoadReduced;
    Picture found;
    TVK_FILEINFO info;
    ASSERT_EQ(tvkLoad(withPreview.path().c_str(), &found, &params, &info), tvkOk);
    EXPECT_EQ(found.Width, 2);
    EXPECT_EQ(colourAt(found, 1, 0), (Colour{5, 6, 7, 8}));
    EXPECT_EQ(info.Width, 4);
    EXPECT_EQ(info.Height, 3);
    tvkFileInformationFree(&info);
}

TEST(OpenExr, KeepsTheAlphaOfAGreyPicture)
{
    std::string grey = file();
    for (const auto& [old, name] : {std::pair('R', 'Y'), {'G', 'V'}, {'B', 'U'}})
        grey[grey.find(old + bytes({0}) + le32(1))] = name;
    Picture found;
    load(MemoryFile(grey).path(), "exr", &found);
    EXPECT_EQ(colourAt(found, 0, 1), (Colour{255, 255, 255, 255}));
    EXPECT_EQ(colourAt(found, 1, 1), (Colour{0, 0, 0, 128}));
}

// Cameras' programs write an alpha channel of zeros, or of no numbers.
TEST(OpenExr, TakesUnusedAlphaForOpaque)
{
    const std::string alpha = le16(one) + le16(one) + le16(half) + le16(one);
    for (const int unused : {int(zero), int(noNumber)}) {
        std::string content = file();
        const std::string value = le16(unused);
        content.replace(content.find(alpha), alpha.size(), value + value + value + value);
        Picture found;
        load(MemoryFile(content).path(), "exr", &found);
        EXPECT_EQ(colourAt(found, 1, 1), (Colour{0, 255, 0, 255})) << unused;
    }
}

TEST(OpenExr, RefusesWhatTheLibraryWouldTakeUnchecked)
{
    // For those who go by the types of attributes, not by their sizes, another one follows.
    const std::string hidden = attribute("dataWindow", "box2i", window(-1, 1, 2, 1));
    const std::pair<std::string, short> rows[] = {
        {attribute("dataWindow", "box2i", window(-1, 1, -1, 1)) + attribute("count", "int", le32(0) + hidden),
         tvkNotRecognised},
        {attribute("count", "int", le32(0) + hidden), tvkNotRecognised},
        {attribute("layers", "chlist", '\0' + hidden), tvkNotRecognised},
        {attribute("icon", "preview", le32(0) + le32(0) + hidden), tvkNotRecognised},
        {attribute("tiles", "tiledesc", le32(300000) + le32(300000) + '\0'), tvkNoMemory},
    };
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("exr"));
    for (const auto& [attributes, answer] : rows) {
        Picture found;
        EXPECT_EQ(tvkLoad(MemoryFile(file(attributes)).path().c_str(), &found, &params, nullptr), answer);
    }
}

}  // namespace
