/*
 * Builds small OpenEXR files byte by byte and checks what the reader makes of them. The function
 * file() joins a header from headerOf, a table with one offset and the single row from rowOf;
 * tests add attributes, choose channel names or replace bytes in the result. Replacements keep the
 * length, because the offset in the table would otherwise point to the wrong place. Expected
 * colours follow from the numbers in rowOf, so a change there affects nearly all tests.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"
#include "tests/support/memoryfile.h"

namespace {

// Layout: name, zero byte, type, zero byte, size of the value, value. The zeros are made as
// strings of length 1, since a literal "\0" would be taken as empty. An attribute "compression" of
// the same type with one byte takes 12 + 12 + 4 + 1 = 29 bytes.
std::string attribute(const char* name, const char* type, const std::string& value)
{
    return name + std::string(1, '\0') + type + std::string(1, '\0') + le32(uint32_t(value.size())) + value;
}

// Right and bottom belong to the window: (-1, 1, 2, 1) is 4 columns by 1 row. Negative edges are
// stored in two's complement, which the casts give.
std::string window(int left, int top, int right, int bottom)
{
    return le32(uint32_t(left)) + le32(uint32_t(top)) + le32(uint32_t(right)) + le32(uint32_t(bottom));
}

// Numbers of 16 bits: a sign, 5 bits of exponent, 10 of fraction.
enum Half {
    zero = 0,
    // Exponent 14 less the bias of 15 is -1, so this is 2 to the power -1.
    half = 0x3800,
    one = 0x3C00,
    minusOne = 0xBC00,
    // Exponent 30 stands for 2 to the power 15 and the fraction adds 768 / 1024: 32768 * 1.75 =
    // 57344, far above white.
    manyThousand = 0x7B00,
    // The highest exponent with a fraction other than zero is a NaN.
    noNumber = 0x7E00
};

// Names of channels in ascending order of their bytes, the order in which the file lists them. The
// rows of numbers in rowOf go to them in the same order, whatever they are called.
typedef std::vector<std::string> Names;

// A picture of 4 x 3 pixels. Only columns -1 to 2 of the second row are stored.
std::string headerOf(const Names& names, const std::string& moreAttributes)
{
    std::string channels;
    // After the name come the type (1 is half), a flag with three reserved bytes, and the sampling
    // steps across and down.
    for (const std::string& name : names)
        channels += name + '\0' + le32(1) + le32(0) + le32(1) + le32(1);
    // A zero byte ends the list of channels, and another one after moreAttributes ends the header.
    // 0x3F800000 is 1.0 as a float.
    return attribute("channels", "chlist", channels + '\0') +
           attribute("compression", "compression", bytes({0})) +
           attribute("dataWindow", "box2i", window(-1, 1, 2, 1)) +
           attribute("displayWindow", "box2i", window(0, 0, 3, 2)) +
           attribute("lineOrder", "lineOrder", bytes({0})) +
           attribute("pixelAspectRatio", "float", le32(0x3F800000)) +
           attribute("screenWindowCenter", "v2f", le32(0) + le32(0)) +
           attribute("screenWindowWidth", "float", le32(0x3F800000)) + moreAttributes + '\0';
}

std::string rowOf(size_t channels)
{
    std::string colours;
    for (const int value : {one, one, half, one,                 // alpha
                            one, zero, zero, noNumber,           // blue
                            one, zero, half, half,               // green
                            one, manyThousand, zero, minusOne})  // red
        colours += le16(value);
    // Keeps the first channels' numbers, 4 pixels of 2 bytes each. One channel leaves 8 bytes, the
    // row meant for alpha; four keep all 32.
    colours.resize(channels * 4 * 2);
    // The leading 1 is the row's y coordinate and has to lie in the dataWindow of headerOf.
    return le32(1) + le32(uint32_t(colours.size())) + colours;
}

std::string file(const std::string& moreAttributes = {}, const Names& names = {"A", "B", "G", "R"})
{
    const std::string text = le32(20000630) + le32(2) + headerOf(names, moreAttributes);
    // The table's single entry has 8 bytes, written as a low and a high half. The row begins right
    // behind it, hence size + 8.
    return text + le32(uint32_t(text.size()) + 8) + le32(0) + rowOf(names.size());
}

// What pixels look like that the picture has but the file does not store.
const Colour none = {0, 0, 0, 0};

// Column -1 is cut off, so the second row shows the stored pixels 1 to 3 and then an empty one.
// Pixel 1 has red 57344, limited to 255. Pixel 2 has green 0.5 and alpha 0.5; the colour is
// divided by alpha, giving 255 and 128. In pixel 3 the negative red and the NaN in blue become 0,
// and green 0.5 becomes 128.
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
                          tvkPictureFiner | tvkPictureHoldsMore}});

// All stored pixels lie inside it.
std::string inLargerWindow(std::string content)
{
    // The displayWindow is found by its 16 bytes, which differ from those of the dataWindow.
    const std::string usual = window(0, 0, 3, 2);
    return content.replace(content.find(usual), usual.size(), window(-2, -1, 3, 2));
}

TEST(OpenExr, ThePictureMayBeginBelowZero)
{
    Picture found;
    load(MemoryFile(inLargerWindow(file())).path(), "exr", &found);
    // Columns -2 to 3 make 6, rows -1 to 2 make 4. Column c is therefore at x = c + 2, and the
    // stored row 1 at y = 2.
    ASSERT_EQ(found.Width, 6);
    ASSERT_EQ(found.Height, 4);
    EXPECT_EQ(colourAt(found, 0, 2), none);
    EXPECT_EQ(colourAt(found, 1, 2), (Colour{255, 255, 255, 255}));
    EXPECT_EQ(colourAt(found, 2, 2), (Colour{255, 0, 0, 255}));
}

TEST(OpenExr, DeliversThePreview)
{
    if (!tvkFormatIsSupported("exr"))
        GTEST_SKIP();
    const std::string pixels = bytes({1, 2, 3, 4, 5, 6, 7, 8});
    // A preview is its width, its height and 4 bytes for each pixel, here 2 by 1.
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
    // The information still describes the full picture, although the pixels are those of the
    // preview.
    EXPECT_EQ(info.Width, 4);
    EXPECT_EQ(info.Height, 3);
    tvkFileInformationFree(&info);
}

TEST(OpenExr, KeepsTheAlphaOfAGreyPicture)
{
    std::string grey = file();
    // The zero byte and the type after the letter make sure that a channel's entry is hit. A, U,
    // V, Y is still in ascending order, so Y gets the numbers of red.
    for (const auto& [old, name] : {std::pair('R', 'Y'), {'G', 'V'}, {'B', 'U'}})
        grey[grey.find(old + bytes({0}) + le32(1))] = name;
    Picture found;
    load(MemoryFile(grey).path(), "exr", &found);
    EXPECT_EQ(colourAt(found, 0, 1), (Colour{255, 255, 255, 255}));
    // Here V holds 0.5 and Y holds 0: the pixel stays black, with the alpha of 0.5.
    EXPECT_EQ(colourAt(found, 1, 1), (Colour{0, 0, 0, 128}));
}

// Cameras' programs write an alpha channel of zeros, or of no numbers.
TEST(OpenExr, TakesUnusedAlphaForOpaque)
{
    // The same numbers as the alpha row in rowOf; the search below finds nothing if the two
    // differ.
    const std::string alpha = le16(one) + le16(one) + le16(half) + le16(one);
    for (const int unused : {int(zero), int(noNumber)}) {
        std::string content = file();
        const std::string value = le16(unused);
        content.replace(content.find(alpha), alpha.size(), value + value + value + value);
        Picture found;
        load(MemoryFile(content).path(), "exr", &found);
        // Green 0.5 gives 128 here, not the 255 of the picture with alpha, because nothing is
        // divided by the unused alpha.
        EXPECT_EQ(colourAt(found, 1, 1), (Colour{0, 128, 0, 255})) << unused;
    }
}

// Renderers and editors name the channels after a layer, and put others beside them.
TEST(OpenExr, FindsThePictureAmongTheChannels)
{
    const Colour red = {255, 0, 0, 255}, blue = {0, 0, 255, 255}, black = {0, 0, 0, 255};
    const uint32_t finer = tvkPictureFiner, more = finer | tvkPictureHoldsMore;
    const struct {
        Names names;
        // It is the pixel of column 0. With B, G, R and a fourth channel, B gets the numbers
        // written for alpha, so the pixel is blue. In the row with View.Combined.Y, black shows
        // that this channel was taken, as Light.Y would give white.
        Colour first;  // of the stored pixels
        // Zero marks the files that must be refused.
        uint32_t flags;
    } rows[] = {
        {{"Layer 1.A", "Layer 1.B", "Layer 1.G", "Layer 1.R"}, red, finer},
        {{"main.alpha", "main.blue", "main.green", "main.red"}, red, finer},
        {{"B", "G", "R", "a"}, blue, finer},
        {{"B", "G", "R", "Z"}, blue, finer},
        {{"B", "G", "R", "depth.Z"}, blue, more},
        {{"Light.Y", "View.Combined.Y", "View.Depth.Z"}, black, more},
        {{"Normal.X", "Normal.Y", "Normal.Z", "Z"}, none, 0},
        {{"Crypto00.a", "Crypto00.b", "Crypto00.g", "Crypto00.r"}, none, 0},
    };
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("exr"));
    for (const auto& row : rows) {
        Picture found;
        TVK_FILEINFO info = {};
        // With the larger window no stored pixel is cut off, so tvkPictureHoldsMore can only come
        // from further channels.
        const MemoryFile content(inLargerWindow(file({}, row.names)));
        const short result = tvkLoad(content.path().c_str(), &found, &params, &info);
        EXPECT_EQ(result == tvkOk, row.flags != 0) << row.names[0];
        if (result == tvkOk) {
            EXPECT_EQ(colourAt(found, 2, 2), row.first) << row.names[0];
            EXPECT_EQ(info.PictureFlags, row.flags) << row.names[0];
        }
        // Runs after failed loads too, which is why info starts out zeroed.
        tvkFileInformationFree(&info);
    }
}

TEST(OpenExr, FindsThePictureAmongTheParts)
{
    // A file of several parts needs these three attributes in each header. With one row per part,
    // chunkCount is 1.
    const auto partOf = [](const Names& names, const std::string& name) {
        return headerOf(names, attribute("chunkCount", "int", le32(1)) + attribute("name", "string", name) +
                                   attribute("type", "string", "scanlineimage"));
    };
    const Names depth = {"Z"}, colours = {"A", "B", "G", "R"};
    // In the version, 0x1000 says that there are several parts. The last zero byte is an empty
    // header, which ends the list of headers.
    std::string content =
        le32(20000630) + le32(0x1002) + partOf(depth, "depth") + partOf(colours, "beauty") + '\0';
    // In such files a block begins with the number of its part.
    const std::string blocks[] = {le32(0) + rowOf(1), le32(1) + rowOf(4)};
    // Two tables of one 8-byte entry each lie before the blocks, hence 16. The first block has 4 +
    // 16 = 20 bytes, so the second starts at start + 20.
    const uint32_t start = uint32_t(content.size()) + 16;
    content +=
        le32(start) + le32(0) + le32(start + uint32_t(blocks[0].size())) + le32(0) + blocks[0] + blocks[1];
    Picture found;
    load(MemoryFile(content).path(), "exr", &found);
    EXPECT_EQ(colourAt(found, 0, 1), (Colour{255, 0, 0, 255}));
    EXPECT_EQ(colourAt(found, 1, 1), (Colour{0, 255, 0, 128}));
}

TEST(OpenExr, RefusesWhatTheLibraryWouldTakeUnchecked)
{
    // For those who go by the types of attributes, not by their sizes, another one follows.
    const std::string hidden = attribute("dataWindow", "box2i", window(-1, 1, 2, 1));
    // The size field counts the hidden bytes as part of the value: the "int" claims 4 + 37 = 41
    // bytes. Whoever reads just the 4 bytes of an int finds a dataWindow next. The tile
    // description has its proper size, but one tile would have 300000 * 300000 = 90 billion
    // pixels.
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
