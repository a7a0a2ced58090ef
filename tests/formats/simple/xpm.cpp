/*
 * Checks XPM in both directions: rows for the shared tests of formats, and one test that compares
 * a whole written file letter by letter. Sources are put together as C text by file(), whose
 * callers supply the quotes and commas between the strings of colours and pixels. manyColours()
 * and manyPixels() describe the same picture and have to be changed together.
 */
#include <gtest/gtest.h>

#include <iterator>

#include "libtvk/api/formats.h"
#include "tests/formats/cases.h"
#include "tests/support/files.h"

namespace {

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, clear = {0, 0, 0, 0};

std::string file(const std::string& header, const std::string& texts)
{
    return "/* XPM */\nstatic char *x[] = {\"" + header + "\",\n\"" + texts + "\"};";
}

// More colours than a palette has, all different, and then one that is transparent.
std::string manyColours()
{
    // Keys run from 000 to 299, so with "..." there are 301 colours, more than the 256 of a
    // palette, and the row expects RGBA. Colour 299 is #012b07, as 299 = 1 * 256 + 43.
    std::string texts, pixels;
    for (int i = 0; i < 300; ++i) {
        char text[32];
        snprintf(text, sizeof text, "%03d c #%02x%02x07\",\"", i, i / 256, i % 256);
        texts += text;
        // The first three characters of the text are the key, which is also the pixel.
        pixels += std::string(text, 3);
    }
    return file("301 1 301 3", texts + "... c None\",\"" + pixels + "...");
}

std::vector<Colour> manyPixels()
{
    std::vector<Colour> pixels;
    for (int i = 0; i < 300; ++i)
        pixels.push_back({i / 256, i % 256, 7, 255});
    pixels.push_back(clear);
    return pixels;
}

// Key c wins over g, and a colour with m alone comes out black. Names may have several words, as
// Light Goldenrod does, so a value goes on until the next key. In #0000FFFF0000 a channel has four
// digits.
const CaseRows rows(
    {
        {"xpm", tvkTypeBit, 3, 2},
        {"xpm", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"xpm", tvkTypePalette, 1, 1, 0, {}, 64},
        {"xpm", tvkTypePalette, 47, 33, 0, {}, 63},
    },
    {
        {"xpm",
         "keys and names",
         file("6 1 6 1",
              "a s value mask c none\",\"b m white\",\"c c Light Goldenrod m black\",\"d c #fff\",\"e c "
              "#0000FFFF0000\",\"f c sgi gray 92\",\"abcdef"),
         tvkTypePalette,
         6,
         1,
         {clear, black, {238, 221, 130, 255}, white, {0, 255, 0, 255}, {234, 234, 234, 255}}},
        {"xpm",
         "two transparent colours",
         file("2 1 2 1", "  c None\",\". c NONE\",\". "),
         tvkTypePalette,
         2,
         1,
         {clear, clear}},
        {"xpm",
         "grey keys",
         file("2 1 2 1", "a\tg #FFFFFF\",\"b g white c black\",\"ab"),
         tvkTypeBit,
         2,
         1,
         {white, black}},
        {"xpm",
         "plain lines",
         "! XPM2\n2 2 2 2\r\nzz c white\r\n   c gray50\r\nzz  \n  zz",
         tvkTypePalette,
         2,
         2,
         {white, {127, 127, 127, 255}, {127, 127, 127, 255}, white}},
        {"xpm", "many colours", manyColours(), tvkTypeRgba, 301, 1, manyPixels()},
    });

TEST(Xpm, NamesTheArrayAfterTheFile)
{
    // The quote in the file name must come out as an underscore in the name of the array.
    const std::string path = testing::TempDir() + "a\"b.c.xpm";
    Picture picture;
    paint(&picture, tvkTypePalette, 2, 1, 2);
    // Index 1 is then written as None in place of its colour.
    picture.TransparentIndex = 1;
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("xpm"));
    ASSERT_EQ(tvkSave(path.c_str(), &picture, &params), tvkOk);
    const std::string written = readFile(path);
    remove(path.c_str());
    EXPECT_EQ(written,
              "/* XPM */\nstatic char *a_b.c_xpm[] = {\n/* width height num_colors chars_per_pixel */\n"
              "\"     2     1        2            1\",\n/* colors */\n\"` c #0000ff\",\n\". c None\",\n"
              "/* pixels */\n\"`.\"\n};\n");
}

}  // namespace
