/*
 * Checks the loading and saving of PSD and PSB documents. Most input is built byte by byte: coded
 * channel data goes into Channel and Layer, layers() turns a list of them into a section, and
 * file() sets this with the other sections of a Document before the merged picture. Load then
 * stores the bytes in a MemoryFile and reads one page, the merged picture as page 0 and the layers
 * from 1 on. The tests of writing start from a Picture instead and go through tvkSave or the page
 * functions.
 */
#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/core/bitmap/memory.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

// The length is big-endian and doesn't count itself: "abcd" becomes 0, 0, 0, 4 and the four
// letters. In nested calls the outer length therefore counts the inner one as well.
std::string sized(const std::string& section)
{
    return be32(uint32_t(section.size())) + section;
}

// The two zero bytes after the number are an empty name. The data is filled up to an even size,
// but its length stays the true one: 3 bytes of data give a length of 3 and 12 + 3 + 1 = 16 bytes
// in all.
std::string resource(int id, const std::string& data)
{
    return "8BIM" + be16(id) + be16(0) + sized(data) + std::string(data.size() & 1, '\0');
}

// The tests fill this by position, so a new field belongs at the end. merged carries its coding in
// its first two bytes, and channels counts those of the merged picture, not of the layers. A
// section left empty is still written, with a length of 0.
struct Document {
    int mode, channels, width, height;
    std::string merged;
    int depth = 8;
    std::string layers = {}, resources = {}, colours = {};
};

// The format fixes the order: the height comes before the width, unlike in Document, and the
// merged picture ends the file without a length. The text from layers() already has its inner
// length, and sized() adds the outer one here.
std::string file(const Document& document)
{
    return "8BPS" + be16(1) + std::string(6, '\0') + be16(document.channels) +
           be32(uint32_t(document.height)) + be32(uint32_t(document.width)) + be16(document.depth) +
           be16(document.mode) + sized(document.colours) + sized(document.resources) +
           sized(document.layers) + document.merged;
}

// Numbers from 0 on are colours, -1 is the transparency of the layer and -2 its mask.
struct Channel {
    int id;
    std::string data;  // with its coding
};

struct Layer {
    int left, top, width, height;
    std::vector<Channel> channels;
    // Behind the four letters of the mode come the opacity, the clipping, the flags and a filler
    // byte. A 2 in the flags hides the layer.
    std::string blending = "norm" + bytes({255, 0, 0, 0}), properties = {}, mask = {};
};

// The records of all layers come first, then the data of their channels in the same order, so a
// channel is found by adding up the lengths before it. The list runs from the lowest layer to the
// highest. A negative count says that the first channel beyond the colours of the merged picture
// is its transparency.
std::string layers(const std::vector<Layer>& list, bool transparent = false)
{
    std::string records, data;
    for (const Layer& layer : list) {
        // The format wants the far edges instead of a size, and the top first: a layer of 1 by 1
        // pixels at left 1, top 0 is written as 0, 1, 1, 2.
        for (const int edge : {layer.top, layer.left, layer.top + layer.height, layer.left + layer.width})
            records += be32(uint32_t(edge));
        records += be16(int(layer.channels.size()));
        for (const Channel& channel : layer.channels) {
            records += be16(channel.id) + be32(uint32_t(channel.data.size()));
            data += channel.data;
        }
        // The outer length covers the mask, an empty list of blending ranges, the name and the
        // properties. The name has a leading count of 3 and so fills 4 bytes, which spares it any
        // padding.
        records += "8BIM" + layer.blending + sized(sized(layer.mask) + be32(0) + "\3abc" + layer.properties);
    }
    const int count = int(list.size());
    return sized(be16(transparent ? -count : count) + records + data);
}

const std::string raw = be16(0), packed = be16(1);

// In a large document lengths have 64 bits, sizes of rows 32.
std::string large(std::string document, const std::string& merged)
{
    // Byte 5 is the low byte of the version, behind "8BPS". The document must come without layers
    // and merged picture: it then ends with the 4 zero bytes of the layers' length, which the next
    // 4 widen to 64 bits.
    document[5] = 2;
    return document + be32(0) + merged;
}

const Colour white = {255, 255, 255, 255}, black = {0, 0, 0, 255};

const std::string greyLayers =
    layers({{0, 0, 0, 0, {}}, {0, 0, 1, 1, {{-1, raw + bytes({255})}, {0, raw + bytes({7})}}}});

// One record has 13 bytes, and the row with inks as channels needs one for each of its four
// channels.
const std::string ink = std::string(12, '\0') + '\2', fourInks = ink + ink + ink + ink;

// The second list gives files with their pixels. In a bitmap a set bit is black, so 0x40 is white,
// black, white. Inks are stored inverted: 255, 0, 255, 255 is full magenta. Of 16 bits the high
// byte counts. Colours mixed with white are restored from the alpha: 155 at 128 gives 255 - 100 *
// 255 / 128 = 56 in whole numbers. The table of colours holds all reds first, so bytes 8 and 9
// make entry 1 a red of 9. In the packed rows -2, 5 stands for three fives, and 2 announces three
// single levels.
const CaseRows rows(
    {
        {"psd", tvkTypeBit},
        {"psd", tvkTypeGrey},
        {"psd", tvkTypeGrey, 47, 33, 0, {}, 16},
        {"psd", tvkTypePalette, 47, 33, 0, {}, 5},
        {"psd", tvkTypeRgb},
        {"psd", tvkTypeRgba, 47, 33, 255},  // for the tests of damage and memory: its pixels are tested below
        {"psd", tvkTypeBgr, 1, 1, 0, {}, 256, tvkTypeRgb},
    },
    {
        {"psd",
         "bitmap",
         file({0, 1, 3, 1, raw + bytes({0x40}), 1}),
         tvkTypeBit,
         3,
         1,
         {white, black, white}},
        {"psd",
         "16 bits",
         file({3, 3, 2, 1, raw + bytes({1, 99, 2, 99, 3, 99, 4, 99, 5, 99, 6, 99}), 16}),
         tvkTypeRgb,
         2,
         1,
         {{1, 3, 5, 255}, {2, 4, 6, 255}}},
        {"psd",
         "inks, with a selection",
         file({4, 5, 1, 1, raw + bytes({255, 0, 255, 255, 9})}),
         tvkTypeRgb,
         1,
         1,
         {{255, 0, 255, 255}}},
        {"psd", "Lab", file({9, 3, 1, 1, raw + bytes({255, 128, 128})}), tvkTypeRgb, 1, 1, {white}},
        {"psd",
         "without layers a fourth channel is a selection",
         file({3, 4, 1, 1, raw + bytes({1, 2, 3, 0})}),
         tvkTypeRgb,
         1,
         1,
         {{1, 2, 3, 255}}},
        {"psd",
         "merged with white",
         file({3, 4, 2, 1, raw + bytes({155, 255, 205, 255, 255, 255, 128, 0}), 8,
               layers({{0, 0, 1, 1, {{-1, raw}, {0, raw}, {1, raw}, {2, raw}}}}, true)}),
         tvkTypeRgba,
         2,
         1,
         {{56, 156, 255, 128}, {255, 255, 255, 0}},
         false,
         tvkPictureFiner},
        {"psd",
         "transparent over a hidden background",
         file({3, 4, 1, 1, raw + bytes({155, 205, 255, 128}), 8,
               layers({{0, 0, 1, 1, {{0, raw}, {1, raw}, {2, raw}}}}, true)}),
         tvkTypeRgba,
         1,
         1,
         {{56, 156, 255, 128}},
         false,
         tvkPictureFiner},
        {"psd",
         "transparent, with 16 bits",
         file({3, 4, 1, 1, raw + bytes({155, 0, 205, 0, 255, 0, 128, 0}), 16,
               be32(0) + be32(0) + "8BIMMt16" + be32(0) + "8BIMLr16" + layers({{0, 0, 0, 0, {}}}, true)}),
         tvkTypeRgba,
         1,
         1,
         {{56, 156, 255, 128}},
         false,
         tvkPictureHoldsMore},
        {"psd",
         "transparent without layers, mixed with white",
         file({3, 4, 1, 1, raw + bytes({155, 205, 255, 128}), 8, {}, resource(1053, be32(0))}),
         tvkTypeRgba,
         1,
         1,
         {{56, 156, 255, 128}}},
        {"psd",
         "a selection, by its number",
         file({3, 4, 1, 1, raw + bytes({1, 2, 3, 0}), 8,
               layers({{0, 0, 1, 1, {{-1, raw}, {0, raw}, {1, raw}, {2, raw}}}}), resource(1053, be32(5))}),
         tvkTypeRgb,
         1,
         1,
         {{1, 2, 3, 255}},
         false,
         tvkPictureFiner},
        {"psd",
         "transparency without layers",
         file({3, 4, 1, 1, raw + bytes({1, 2, 3, 4}), 8, {}, resource(1053, be32(0))}),
         tvkTypeRgba,
         1,
         1,
         {{1, 2, 3, 4}}},
        {"psd",
         "a transparent colour",
         file({2, 1, 2, 1, raw + bytes({0, 1}), 8, {}, resource(1047, be16(1)), std::string(768, '\7')}),
         tvkTypePalette,
         2,
         1,
         {{7, 7, 7, 255}, {7, 7, 7, 0}}},
        {"psd",
         "inks as channels",
         file({7, 4, 1, 1, raw + bytes({255, 0, 255, 255}), 8, {}, resource(1077, be32(1) + fourInks)}),
         tvkTypeRgb,
         1,
         1,
         {{255, 0, 255, 255}}},
        {"psd",
         "short table of colours",
         file({2, 1, 1, 1, raw + bytes({1}), 8, {}, {}, bytes({8, 9})}),
         tvkTypePalette,
         1,
         1,
         {{9, 0, 0, 255}}},
        {"psd",
         "grey with layers",
         file({1, 2, 1, 1, raw + bytes({7, 255}), 8, greyLayers}),
         tvkTypeGrey,
         1,
         1,
         {{7, 7, 7, 255}},
         false,
         tvkPictureFiner},
        {"psb",
         "packed",
         large(file({1, 1, 3, 2, {}}), packed + be32(2) + be32(4) + bytes({-2, 5, 2, 6, 7, 8})),
         tvkTypeGrey,
         3,
         2,
         {{5, 5, 5, 255}, {5, 5, 5, 255}, {5, 5, 5, 255}, {6, 6, 6, 255}, {7, 7, 7, 255}, {8, 8, 8, 255}}},
    });

// facts starts as zeros, so the destructor can release it even if run() was never called. The
// default page 0 is the merged picture; higher numbers ask for layers.
struct Load {
    Picture picture;
    TVK_FILEINFO facts = {};
    TVK_LOAD_PARAMS params;

    explicit Load(uint32_t flags = 0, int page = 0)
    {
        tvkDefaultLoadParams(&params);
        params.Flags = flags;
        params.Format = int16_t(tvkFormatGetIndex("psd"));
        params.ImageWanted = page;
    }
    ~Load() { tvkFileInformationFree(&facts); }

    // The MemoryFile lives until tvkLoad has returned. Nothing from an earlier run is released
    // here, so whoever loads again after a success has to do that first.
    short run(const std::string& content)
    {
        return tvkLoad(MemoryFile(content).path().c_str(), &picture, &params, &facts);
    }
};

TEST(Psd, RefusesPicturesWithoutPixels)
{
    // Width, height and depth are 0 in turn, while the other facts would make a picture.
    for (const Document& document : {Document{3, 4, 0, 1, raw}, {3, 4, 1, 0, raw}, {3, 4, 1, 1, raw, 0}})
        EXPECT_EQ(Load().run(file(document)), tvkNotRecognised);
}

TEST(Psd, ReadsLayers)
{
    // mask has more bytes than the layer has pixels, and in the first row it stands between the
    // colours. The reader has to step over it by its stored length.
    const std::string one = raw + bytes({100}), mask = raw + bytes({1, 2, 3, 4, 5});
    const Layer empty = {0, 0, 0, 0, {{0, raw}, {1, raw}, {2, raw}}};
    struct Row {
        int mode;
        std::vector<Channel> channels;
        int type;
        Colour colour;
    };
    // An alpha of 100 stays with RGB and turns grey into RGBA, but the layer of four inks comes
    // back as RGB without it. As inks are inverted, 255, 255, 255, 51 holds black alone and gives
    // 51, 51, 51. The packed channel has one row of 2 bytes, a count of 0 for a single level and
    // the level 2.
    const Row table[] = {
        {3,
         {{-1, one},
          {0, raw + bytes({1})},
          {-2, mask},
          {1, packed + be16(2) + bytes({0, 2})},
          {2, raw + bytes({3})}},
         tvkTypeRgba,
         {1, 2, 3, 100}},
        {3,
         {{0, raw + bytes({1})}, {1, raw + bytes({2})}, {2, raw + bytes({3})}},
         tvkTypeRgb,
         {1, 2, 3, 255}},
        {1, {{-1, one}, {0, raw + bytes({7})}}, tvkTypeRgba, {7, 7, 7, 100}},
        {4,
         {{-1, one},
          {0, raw + bytes({255})},
          {1, raw + bytes({255})},
          {2, raw + bytes({255})},
          {3, raw + bytes({51})}},
         tvkTypeRgb,
         {51, 51, 51, 255}},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(row.mode);
        Load load(0, 1);
        const Layer layer = {-5, 6, 1, 1, row.channels};
        // The merged picture has no data here, as a layer is asked for. The empty layer is no
        // page, so page 1 is the second in the list and there are 1 + 2 = 3 images. The layer may
        // lie outside the document, and its negative position must come through.
        ASSERT_EQ(load.run(file({row.mode, 4, 9, 9, {}, 8, layers({empty, layer, layer})})), tvkOk);
        EXPECT_EQ(load.facts.NumberOfImages, 3);
        EXPECT_EQ(load.facts.X, -5);
        EXPECT_EQ(load.facts.Y, 6);
        ASSERT_EQ(load.picture.Width, 1);
        EXPECT_EQ(load.picture.Type, row.type);
        EXPECT_EQ(colourAt(load.picture, 0, 0), row.colour);
    }
}

// Photoshop can leave the merged picture out. A white one is in its place, or a notice in black on white.
TEST(Psd, PutsLayersTogetherWhereTheMergedPictureIsMissing)
{
    const auto grey = [](int level) { return Channel{0, raw + bytes({level})}; };
    const auto alpha = [](int level) { return Channel{-1, raw + bytes({level})}; };
    // As the list starts from below, a group begins with its end: the record of kind 3 comes
    // before the members, and that of kind 1 follows them with the opacity, mode and visibility of
    // the group.
    const auto section = [](uint32_t kind) { return "8BIMlsct" + sized(be32(kind)); };
    const std::string shown = "norm" + bytes({255, 0, 0, 0}), hidden = "norm" + bytes({255, 0, 2, 0}),
                      faint = "norm" + bytes({51, 0, 0, 0}), multiplied = "mul " + bytes({255, 0, 0, 0}),
                      clipped = "norm" + bytes({255, 1, 0, 0});
    const Layer paper = {0, 0, 2, 1, {{0, raw + bytes({100, 100})}}},
                ink = {1, 0, 1, 1, {alpha(255), grey(0)}}, groupEnd = {0, 0, 0, 0, {}, shown, section(3)};
    // Multiplied with the paper this gives 100 * 51 / 255 = 20.
    const Layer grey51 = {0, 0, 2, 1, {{0, raw + bytes({51, 51})}}, multiplied};
    const auto blended = [](const char* mode, int level) {
        return Layer{0, 0, 2, 1, {{0, raw + bytes({level, level})}}, mode + bytes({255, 0, 0, 0})};
    };
    // Over the paper, added gives 100 + 51 = 151. dodged gives 100 * 255 / (255 - 51) = 125, and
    // burnt on top of that 255 - (255 - 125) * 255 / 153 = 38.
    const Layer added = blended("lddg", 51), dodged = blended("div ", 51), burnt = blended("idiv", 153);
    // These are the letters of "mul " backwards, so the result must be the same as with grey51.
    const Layer turned = {0, 0, 2, 1, {{0, raw + bytes({51, 51})}}, " lum" + bytes({255, 0, 0, 0})};
    Layer faintInk = ink, hiddenInk = ink, shadowedInk = ink, hueInk = ink, clippedInk = paper,
          maskedInk = grey51;
    const Layer textToDraw = {0, 0, 0, 0, {}, shown, "8BIMTySh" + sized("words")};
    faintInk.blending = faint;
    hueInk.blending = "hue " + bytes({255, 0, 0, 0});
    clippedInk.blending = clipped;
    maskedInk.channels.push_back({-2, raw + bytes({0})});
    // The edges are top 0, left 1, bottom 1, right 2, and 255 is the level outside them. The
    // mask's single 0 therefore hides the right pixel, which keeps the paper's 100, while the left
    // one is multiplied to 20.
    maskedInk.mask = be32(0) + be32(1) + be32(1) + be32(2) + bytes({255, 0, 0, 0});
    hiddenInk.blending = "mul " + bytes({255, 0, 2, 0});
    shadowedInk.properties = "8BIMlfx2" + sized("glow");

    // 28 bytes of facts come before the JPEG data. The width of 8 tells the thumbnail from the
    // document, which is 2 pixels wide.
    const std::string thumbnail = be32(1) + be32(8) + be32(8) + std::string(16, '\0') + makeJpeg({8, 8, 50});
    // The last byte, 0, says that nothing is merged. It takes effect together with a page that is
    // white or black on white, as the loop over other layers shows.
    const std::string notMerged = resource(1057, be32(1) + bytes({0})), white = raw + bytes({255, 255}),
                      notice = raw + bytes({255, 0});
    // The faint ink leaves 100 * 4 / 5 = 80. A group with a mode of its own is put together by
    // itself first: on the left grey51 finds nothing to multiply with and stays 51, which at a
    // fifth gives 80 + 10 = 90, and on the right black gives 80. An open group, marked "pass",
    // lets its layer meet the paper, hence 20. The effect of shadowedInk doesn't matter while its
    // group is hidden.
    const struct {
        const char* what;
        std::vector<Layer> list;
        int type;
        Colour left, right;
    } plain[] = {
        {"two layers", {paper, ink}, tvkTypeRgb, {100, 100, 100, 255}, black},
        {"half seen through", {paper, faintInk}, tvkTypeRgb, {100, 100, 100, 255}, {80, 80, 80, 255}},
        {"without a background", {ink}, tvkTypeRgba, {0, 0, 0, 0}, black},
        {"one hidden", {paper, hiddenInk}, tvkTypeRgb, {100, 100, 100, 255}, {100, 100, 100, 255}},
        {"in a hidden group",
         {paper, groupEnd, shadowedInk, {0, 0, 0, 0, {}, hidden, section(1)}},
         tvkTypeRgb,
         {100, 100, 100, 255},
         {100, 100, 100, 255}},
        {"multiplied", {paper, grey51}, tvkTypeRgb, {20, 20, 20, 255}, {20, 20, 20, 255}},
        {"multiplied, in letters from a PC",
         {paper, turned},
         tvkTypeRgb,
         {20, 20, 20, 255},
         {20, 20, 20, 255}},
        {"added", {paper, added}, tvkTypeRgb, {151, 151, 151, 255}, {151, 151, 151, 255}},
        {"dodged and burnt", {paper, dodged, burnt}, tvkTypeRgb, {38, 38, 38, 255}, {38, 38, 38, 255}},
        {"masked on the right", {paper, maskedInk}, tvkTypeRgb, {20, 20, 20, 255}, {100, 100, 100, 255}},
        {"clipped to the lower one", {ink, clippedInk}, tvkTypeRgba, {0, 0, 0, 0}, {100, 100, 100, 255}},
        {"multiplied inside a faint group",
         {paper, groupEnd, ink, grey51, {0, 0, 0, 0, {}, faint, section(1)}},
         tvkTypeRgb,
         {90, 90, 90, 255},
         {80, 80, 80, 255}},
        {"multiplied through an open group",
         {paper, groupEnd, grey51, {0, 0, 0, 0, {}, shown, "8BIMlsct" + sized(be32(1) + "8BIMpass")}},
         tvkTypeRgb,
         {20, 20, 20, 255},
         {20, 20, 20, 255}},
    };
    for (const auto& row : plain) {
        Load load;
        // The first row has the notice as its page, the others the white one, so both kinds are
        // passed over in favour of the layers.
        const std::string& page = &row == plain ? notice : white;
        ASSERT_EQ(load.run(file({1, 1, 2, 1, page, 8, layers(row.list), notMerged})), tvkOk) << row.what;
        EXPECT_EQ(load.picture.Type, row.type) << row.what;
        EXPECT_EQ(colourAt(load.picture, 0, 0), row.left) << row.what;
        EXPECT_EQ(colourAt(load.picture, 1, 0), row.right) << row.what;
        EXPECT_EQ(load.facts.PictureFlags, uint32_t(tvkPictureFiner)) << row.what;
    }
    // The mode hue, an effect and a text without pixels can't be put together here. The thumbnail
    // then serves as a preview, and without one the load is declined. A page with a level of 9 is
    // neither white nor a notice, so it is shown although the resource denies that it is merged.
    for (const Layer& other : {hueInk, shadowedInk, textToDraw}) {
        const std::string stack = layers({paper, other});
        Load preview, nothing, merged;
        ASSERT_EQ(preview.run(file({1, 1, 2, 1, white, 8, stack, notMerged + resource(1036, thumbnail)})),
                  tvkOk);
        EXPECT_EQ(preview.picture.Width, 8);
        EXPECT_TRUE(preview.facts.PictureFlags & tvkPicturePreview);
        for (const std::string& page : {white, notice})
            EXPECT_EQ(nothing.run(file({1, 1, 2, 1, page, 8, stack, notMerged})), tvkDeclined);
        ASSERT_EQ(merged.run(file({1, 1, 2, 1, raw + bytes({255, 9}), 8, stack, notMerged})), tvkOk);
        EXPECT_EQ(colourAt(merged.picture, 1, 0), (Colour{9, 9, 9, 255})) << "other programs' documents";
        // They leave a black page too, without saying that nothing is merged.
        EXPECT_EQ(nothing.run(file({1, 1, 2, 1, raw + bytes({0, 0}), 8, stack})), tvkDeclined);
    }
    Layer damagedMask = maskedInk;
    // A row size of 0 leaves the mask without its pixel, and the layers are then given up as a
    // whole.
    damagedMask.channels.back().data = packed + be16(0);
    Load damaged;
    EXPECT_EQ(damaged.run(file({1, 1, 2, 1, white, 8, layers({paper, damagedMask}), notMerged})),
              tvkDeclined);
    maskedInk.mask = be32(0) + be32(0) + be32(1) + be32(2) + bytes({255, 0, 0, 0});
    EXPECT_EQ(damaged.run(file({1, 1, 2, 1, raw + bytes({0}), 1, layers({maskedInk})})), tvkDeclined)
        << "pixels that share a byte";

    Load really;
    // The resource ends in 1 here and says that the picture is merged, so the black page counts as
    // it is and the mode hue does no harm.
    ASSERT_EQ(really.run(file({1, 1, 2, 1, raw + bytes({0, 0}), 8, layers({paper, hueInk}),
                               resource(1057, be32(1) + bytes({1}))})),
              tvkOk);
    EXPECT_EQ(colourAt(really.picture, 0, 0), black);
    Load fromBlack, deepLayers;
    // Without the resource a black page alone is enough to turn to the layers, if these can be put
    // together.
    ASSERT_EQ(fromBlack.run(file({1, 1, 2, 1, raw + bytes({0, 0}), 8, layers({paper, ink})})), tvkOk);
    EXPECT_EQ(colourAt(fromBlack.picture, 0, 0), (Colour{100, 100, 100, 255}));
    // Layers of 16 bits lie in a block of their own behind two empty sections. They aren't put
    // together, so the load is declined instead of showing a black page.
    const std::string deep = be32(0) + be32(0) + "8BIMLr16" + layers({paper}), black16 = raw + be32(0);
    EXPECT_EQ(deepLayers.run(file({1, 1, 2, 1, black16, 16, deep})), tvkDeclined);
}

// A packed channel whose levels change with each row and every 128 pixels.
std::string packedLevels(int blocks, int height)
{
    // The byte -127 repeats the next one 128 times, so a row takes 2 bytes for each block. The
    // sizes of all rows must stand before the first row.
    std::string rows;
    for (int y = 0; y < height; ++y)
        for (int i = 0; i < blocks; ++i)
            rows += bytes({-127, y + 31 * i});
    std::string sizes;
    for (int y = 0; y < height; ++y)
        sizes += be16(2 * blocks);
    return packed + sizes + rows;
}

// This is the unpacked counterpart of packedLevels() and has to change along with it. At x = 130,
// y = 5 it gives 5 + 31 = 36; levels beyond 255 start again from 0, as they do in a byte.
int packedLevel(int x, int y)
{
    return (y + 31 * (x / 128)) & 255;
}

// However many groups are open, each takes memory for some of the rows.
TEST(Psd, PutsLargeDocumentsTogetherPieceByPiece)
{
    // The extra block lets the paper start at -64 and still reach beyond the right edge: 17 * 128
    // - 64 = 2112 pixels against 2048.
    const int width = 2048, height = 4500, blocks = width / 128 + 1;
    const std::string shown = "norm" + bytes({255, 0, 0, 0});
    const Layer end = {0, 0, 0, 0, {}, shown, "8BIMlsct" + sized(be32(3))},
                paper = {-64, -5, blocks * 128, height + 9, {{0, packedLevels(blocks, height + 9)}}};
    Layer group = {0, 0, 0, 0, {}, shown, "8BIMlsct" + sized(be32(1))}, masked = group;
    masked.channels.push_back({-2, packedLevels(blocks, height + 9)});
    // The mask is as large as the paper but starts at -100, -7 instead of -64, -5. Levels and
    // alpha thus change at different places, and a mix-up of the two offsets shows. Outside the
    // mask the level is 0.
    masked.mask = be32(uint32_t(-7)) + be32(uint32_t(-100)) + be32(height + 2) +
                  be32(uint32_t(blocks * 128 - 100)) + bytes({0, 0, 0, 0});
    // Two groups lie one inside the other, the inner one masked. The merged picture is black
    // throughout, which sends the loader to the layers.
    const std::string document = file({1, 1, width, height, raw + std::string(width * height, '\0'), 8,
                                       layers({end, end, paper, masked, group})});
    Load whole, reduced(tvkLoadReduced);
    ASSERT_EQ(whole.run(document), tvkOk);
    for (int y = 0; y < height; ++y)
        for (const int x : {0, 63, 64, width - 1}) {
            // The offsets undo the positions of paper and mask. For x = 63 and 64 the sums are 127
            // and 128, on either side of a change of level. Where the alpha is 0 the colour must
            // be 0 as well.
            const int level = packedLevel(x + 64, y + 5), alpha = packedLevel(x + 100, y + 7);
            const Colour colour = {level, level, level, alpha}, clear = {0, 0, 0, 0};
            ASSERT_EQ(colourAt(whole.picture, x, y), alpha ? colour : clear) << x << ", " << y;
        }

    const int64_t limit = tvkMemoryLimit;
    tvkMemoryLimit = 20 << 20;  // the document has 37 MB
    reduced.params.WantedWidth = reduced.params.WantedHeight = 100;
    // EXPECT lets the function go on after a failure. ASSERT would leave it before the limit is
    // set back, and later tests would run with 20 MB.
    EXPECT_EQ(reduced.run(document), tvkOk);
    tvkMemoryLimit = limit;
}

// A few bytes would be unpacked for each of them.
TEST(Psd, RefusesLayersThatShareTheirBytes)
{
    // real packs its 1024 * 100 pixels into 2 + 200 + 1600 bytes. A lying layer claims as many
    // pixels without a single byte, and a hundred of them must make the loader decline what it
    // accepts with real alone.
    const Layer real = {0, 0, 1024, 100, {{0, packedLevels(8, 100)}}}, lying = {0, 0, 1024, 100, {{0, {}}}};
    const std::string black = raw + std::string(1024 * 100, '\0');
    std::vector<Layer> all = {real};
    EXPECT_EQ(Load().run(file({1, 1, 1024, 100, black, 8, layers(all)})), tvkOk);
    all.insert(all.begin(), 100, lying);
    EXPECT_EQ(Load().run(file({1, 1, 1024, 100, black, 8, layers(all)})), tvkDeclined);
}

// Everything that is no page of its own, and that people would miss.
TEST(Psd, FindsWhatLiesBesideThePicture)
{
    // The two zero lengths stand for no layers and no common mask. The patterns behind them must
    // be stepped over to reach the notes, whose count decides.
    const auto notes = [](int count) {
        return be32(0) + be32(0) + "8BIMPatt" + sized("abcd") + "8BIMAnno" + sized(be32(0) + be32(count));
    };
    const std::string shown = "norm" + bytes({255, 0, 0, 0});
    const auto lone = [&](const std::string& properties) {
        return layers({{0, 0, 0, 0, {}, shown, properties}});
    };
    const std::string picture = raw + bytes({1, 2});
    const uint32_t more = tvkPictureHoldsMore;
    // A selection of 255 throughout leaves nothing out, so it isn't reported; neither are the end
    // of a group and a count of 0 notes. The spot colour is the fifth channel of 2 pixels, and
    // substr(2) takes off the coding where the channel data goes on.
    const struct {
        const char* what;
        Document document;
        uint32_t flags;
    } table[] = {
        {"nothing", {1, 1, 2, 1, picture}, 0},
        {"a selection", {1, 2, 2, 1, picture + bytes({0, 255})}, more},
        {"a selection of everything", {1, 2, 2, 1, picture + bytes({255, 255})}, 0},
        {"a spot colour", {3, 5, 2, 1, picture + picture.substr(2) + bytes({1, 2, 1, 2, 0, 255})}, more},
        {"a curve", {1, 1, 2, 1, picture, 8, lone("8BIMcurv" + sized("data"))}, more},
        {"the end of a group", {1, 1, 2, 1, picture, 8, lone("8BIMlsct" + sized(be32(3)))}, 0},
        {"notes", {1, 1, 2, 1, picture, 8, notes(1)}, more},
        {"no notes", {1, 1, 2, 1, picture, 8, notes(0)}, 0},
        {"deep layers",
         {1, 1, 2, 1, raw + bytes({1, 0, 2, 0}), 16, be32(0) + be32(0) + "8BIMLr16" + lone({})},
         more},
    };
    for (const auto& row : table) {
        Load load;
        ASSERT_EQ(load.run(file(row.document)), tvkOk) << row.what;
        EXPECT_EQ(load.facts.PictureFlags, row.flags) << row.what;
    }
}

TEST(Psd, FixesAlphaByWhatThePixelsShow)
{
    const Layer clear = {0, 0, 1, 1, {{-1, raw}, {0, raw}, {1, raw}, {2, raw}}};
    const std::string marked = layers({clear}, true), unmarked = layers({clear});
    // mixed is plain laid over white: 56 at an alpha of 128 becomes 155. No level mixed that way
    // can lie below 255 - 128 = 127, so the 56 in plain proves that it isn't mixed.
    const std::string mixed = raw + bytes({155, 205, 255, 128}), plain = raw + bytes({56, 156, 255, 128});
    const Colour right = {56, 156, 255, 128}, fringe = {155, 205, 255, 128};
    // Without PsdFixAlpha the unmarked picture keeps its stored colours, and one without layers
    // loses its fourth channel. With it, pixels that can be mixed with white are restored whatever
    // the mark says, while plain without layers still counts as having a selection. The grey row
    // has 16 bits, with 155 and 128 as its high bytes.
    const struct {
        const char* what;
        Document document;
        Colour usual, fixed;
    } table[] = {
        {"mixed and marked", {3, 4, 1, 1, mixed, 8, marked}, right, right},
        {"mixed without the mark", {3, 4, 1, 1, mixed, 8, unmarked}, fringe, right},
        {"mixed without layers", {3, 4, 1, 1, mixed}, {155, 205, 255, 255}, right},
        {"plain", {3, 4, 1, 1, plain, 8, unmarked}, right, right},
        {"plain with the mark", {3, 4, 1, 1, plain, 8, marked}, right, right},
        {"a selection", {3, 4, 1, 1, plain}, {56, 156, 255, 255}, {56, 156, 255, 255}},
        {"grey", {1, 2, 1, 1, raw + bytes({155, 0, 128, 0}), 16}, {155, 155, 155, 255}, {56, 56, 56, 128}},
    };
    for (const auto& row : table)
        for (const bool fixes : {false, true}) {
            Load load;
            load.params.PsdFixAlpha = fixes;
            ASSERT_EQ(load.run(file(row.document)), tvkOk) << row.what;
            EXPECT_EQ(colourAt(load.picture, 0, 0), fixes ? row.fixed : row.usual) << row.what << fixes;
        }
}

TEST(Psd, SaysWhatItCannotRead)
{
    struct Row {
        Document document;
        const char* reason;
    };
    const std::string zip = be16(2) + bytes({1, 2, 3});
    // The first two rows fail by depth and mode and need no layer, though page 1 is asked for. The
    // third has a coding of 2 in its layer. The texts are compared letter by letter, spaces
    // included.
    const Row table[] = {
        {{3, 3, 1, 1, raw + std::string(12, '\0'), 32}, "PSD: Depth != 8/16!"},
        {{6, 3, 1, 1, raw + bytes({1, 2, 3})}, "PSD: Invalid Picture Mode !"},
        {{1, 1, 1, 1, raw + bytes({1}), 8, layers({{0, 0, 1, 1, {{0, zip}}}})}, "PSD: Invalid Compression !"},
    };
    for (const Row& row : table) {
        Load load(0, 1);
        EXPECT_EQ(load.run(file(row.document)), tvkDeclined);
        EXPECT_STREQ(load.facts.ErrorText, row.reason);
    }
}

// Its rows are shorter than those that are mixed with white.
TEST(Psd, SurvivesTransparentColoursOfOneBit)
{
    // A row of 800 pixels takes 100 bytes at one bit, 400 for the four channels. Nothing is
    // expected of the result; the load has only to come back.
    Load().run(file({3, 4, 800, 1, raw + std::string(400, '\1'), 1, layers({{0, 0, 0, 0, {}}}, true)}));
}

TEST(Psd, OffersItsThumbnail)
{
    const std::string facts = be32(1) + be32(160) + be32(120) + std::string(16, '\0');
    const std::string whole = raw + std::string(400 * 300, '\7');
    const auto document = [&](const std::string& jpeg) {
        return file({1, 1, 400, 300, whole, 8, {}, resource(1036, facts + jpeg)});
    };
    const std::string good = makeJpeg({160, 120, 50}), damaged = good.substr(0, 30);
    struct Row {
        std::string jpeg;
        uint32_t flags;
        int box;
        bool isThumbnail;
    };
    // With tvkLoadCoveringPreview the thumbnail has to fill the box: a width of 160 is enough for
    // 128 but not for 256. Without tvkLoadReduced it isn't used, and the one cut to 30 bytes gives
    // way to the whole picture.
    const Row table[] = {
        {good, tvkLoadReduced, 128, true},
        {good, tvkLoadReduced | tvkLoadCoveringPreview, 128, true},
        {good, tvkLoadReduced | tvkLoadCoveringPreview, 256, false},
        {good, 0, 128, false},
        {damaged, tvkLoadReduced, 128, false},
    };
    for (const Row& row : table) {
        SCOPED_TRACE(row.box);
        Load load(row.flags);
        load.params.UseEmbeddedThumbnail = 1;
        load.params.WantedWidth = load.params.WantedHeight = row.box;
        ASSERT_EQ(load.run(document(row.jpeg)), tvkOk);
        EXPECT_EQ(load.picture.Width, row.isThumbnail ? 160 : 400);
        EXPECT_EQ(load.facts.PictureFlags, row.isThumbnail ? uint32_t(tvkPicturePreview) : 0u);
        // The facts give the size of the document even where the thumbnail is delivered.
        EXPECT_EQ(load.facts.Width, 400);
        EXPECT_EQ(load.facts.Height, 300);
    }
}

TEST(Psd, KeepsTheChannelsOfACutFile)
{
    // Both forms hold red and green in full and end before blue, which then has to be 0: pixel 1
    // is 2, 4, 0. The packed form has the sizes of all three rows, but no bytes for the last.
    for (const std::string& merged :
         {raw + bytes({1, 2, 3, 4}), packed + be16(3) + be16(3) + be16(3) + bytes({1, 1, 2, 1, 3, 4})}) {
        Load load(tvkLoadDamaged);
        ASSERT_EQ(load.run(file({3, 3, 2, 1, merged})), tvkOk);
        EXPECT_EQ(colourAt(load.picture, 1, 0), (Colour{2, 4, 0, 255}));
        EXPECT_TRUE(load.facts.PictureFlags & tvkPictureIncomplete);
        load.params.Flags = 0;
        // The same object loads again, so the results of the first run must be released here.
        // Without tvkLoadDamaged the same bytes are an error.
        tvkFileInformationFree(&load.facts);
        tvkFree(&load.picture);
        EXPECT_EQ(load.run(file({3, 3, 2, 1, merged})), tvkReadError);
    }
}

// Photos that Photoshop has saved as JPEG bring a thumbnail and a resolution along with their IPTC data.
TEST(Psd, KeepsMetadataAndLeavesOldFactsBehind)
{
    // The 14 bytes include the zero that ends the text. The three bytes of IPTC data are padded to
    // four, and that padding has to survive too.
    const std::string photoshop("Photoshop 3.0", 14), iptc = resource(1028, "odd");
    // An empty expected means that given comes back unchanged. From the IPTC entry the resources
    // 1036 and 1005 must vanish, or the old thumbnail and resolution would speak for the new
    // picture.
    const struct {
        int type;
        std::string given, expected;
    } table[] = {
        {tvkMetaExif, std::string("Exif\0\0II*\0\10\0\0\0\0\0\0", 17), {}},
        {tvkMetaIptc, photoshop + resource(1036, "old") + iptc + resource(1005, "old"), photoshop + iptc},
        {tvkMetaXmp, "<x:xmpmeta/>", {}},
        {tvkMetaIcc, "profile", {}},
    };
    Picture picture;
    paint(&picture, tvkTypeRgb, 3, 2);
    picture.Xdpi = 300;
    picture.Ydpi = 150;
    for (const auto& row : table)
        ASSERT_TRUE(tvkMetadataSet(tvkMetadataGet(&picture.Metadata, row.type, true), row.given.data(),
                                   int(row.given.size())));
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("psd"));
    params.Flags = tvkSaveKeepIcc;
    const MemoryFile written;
    ASSERT_EQ(tvkSave(written.path().c_str(), &picture, &params), tvkOk);

    Load load(tvkLoadMetadata);
    ASSERT_EQ(load.run(written.read()), tvkOk);
    EXPECT_EQ(load.picture.Xdpi, 300);
    EXPECT_EQ(load.picture.Ydpi, 150);
    for (const auto& row : table) {
        const _tvk_metadatentry* const entry = tvkMetadataGetConst(load.picture.Metadata, row.type);
        ASSERT_TRUE(entry) << row.type;
        EXPECT_EQ(std::string(reinterpret_cast<char*>(entry->Data), size_t(entry->Size)),
                  row.expected.empty() ? row.given : row.expected);
    }

    // The first save kept these three without being told, so they have to be switched off; the ICC
    // profile depends on the flag alone.
    params.KeepExif = params.KeepIptc = params.KeepXmp = 0;
    params.Flags = 0;
    ASSERT_EQ(tvkSave(written.path().c_str(), &picture, &params), tvkOk);
    Load bare(tvkLoadMetadata);
    ASSERT_EQ(bare.run(written.read()), tvkOk);
    EXPECT_EQ(bare.picture.Metadata, nullptr);
}

TEST(Psd, WritesATransparentPictureAsALayer)
{
    const Picture picture(tvkTypeRgba, {{56, 156, 255, 128, 1, 2, 3, 255, 9, 9, 9, 0}});
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("psd"));
    const MemoryFile written;
    ASSERT_EQ(tvkSave(written.path().c_str(), &picture, &params), tvkOk);
    // The merged picture is mixed with white, so the clear pixel of 9, 9, 9 comes back from it as
    // white with an alpha of 0. The layer, page 1, keeps the colours as they were.
    Load merged, layer(0, 1);
    ASSERT_EQ(merged.run(written.read()), tvkOk);
    EXPECT_EQ(colourAt(merged.picture, 0, 0), (Colour{56, 156, 255, 128}));
    EXPECT_EQ(colourAt(merged.picture, 2, 0), (Colour{255, 255, 255, 0}));
    ASSERT_EQ(layer.run(written.read()), tvkOk);
    EXPECT_EQ(difference(picture, layer.picture, 0), "");
}

// The constructor opens a document for the given number of pictures. There is no destructor that
// closes it, so a test has to pass pages to tvkFileClose itself, also after a refused picture.
struct Pages {
    MemoryFile file;
    tvkPageFile* pages = nullptr;

    explicit Pages(int count)
    {
        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        params.Format = int16_t(tvkFormatGetIndex("psd"));
        EXPECT_EQ(tvkFileCreate(&pages, file.path().c_str(), count, &params), tvkOk);
    }
    short add(const Picture& picture) { return tvkFileAddPicture(pages, &picture, nullptr); }
};

TEST(Psd, WritesLayersBelowTheLastPicture)
{
    Picture pictures[3];
    Pages document(3);
    for (int i = 0; i < 3; ++i) {
        // The sizes 5 by 9, 6 by 8 and 7 by 7 differ, so no picture can pass for another.
        paint(&pictures[i], tvkTypeRgba, 5 + i, 9 - i);
        EXPECT_EQ(document.add(pictures[i]), tvkOk);
    }
    ASSERT_EQ(tvkFileClose(document.pages), tvkOk);
    // The last picture becomes the merged one and thus page 0; the earlier two follow as layers in
    // the order in which they came.
    const int order[] = {2, 0, 1};
    for (int page = 0; page < 3; ++page) {
        SCOPED_TRACE(page);
        Load load(0, page);
        ASSERT_EQ(load.run(document.file.read()), tvkOk);
        EXPECT_EQ(load.facts.NumberOfImages, 3);
        EXPECT_EQ(difference(pictures[order[page]], load.picture, 0), "");
    }
}

TEST(Psd, RefusesWhatOtherProgramsCannotRead)
{
    Picture plain, transparent, grey, wide;
    paint(&plain, tvkTypeRgb, 2, 2);
    paint(&transparent, tvkTypeRgba, 2, 2);
    paint(&grey, tvkTypeGrey, 2, 2);
    // The format ends at 30000 pixels a side, so this is one too many.
    paint(&wide, tvkTypeGrey, 30001, 1);
    Pages document(2), single(1);
    EXPECT_EQ(document.add(grey), tvkWrongType);
    EXPECT_EQ(document.add(plain), tvkOk);
    EXPECT_EQ(document.add(transparent), tvkWrongType);
    // Two pictures were announced and one was taken, so closing reports an error. It is not the
    // alpha as such that add() refuses, since the test above writes three RGBA pictures; here one
    // follows an RGB picture.
    EXPECT_EQ(tvkFileClose(document.pages), tvkWriteError);
    EXPECT_EQ(single.add(wide), tvkWrongSize);
    EXPECT_EQ(tvkFileClose(single.pages), tvkWriteError);
}

TEST(Psd, ALayerThatIsTheMergedPictureIsNoFurtherOne)
{
    const std::string merged = be16(0) + bytes({7, 9});
    // The layer has the place, size, pixels and full opacity of the merged picture, and then it
    // adds no page. The variants change one of these at a time.
    const Layer same = {0, 0, 2, 1, {{0, merged}}};
    Layer other = same, moved = same, faint = same;
    other.channels[0].data.back() = 8;
    moved.left = 1;
    faint.blending = "norm" + bytes({100, 0, 0, 0});
    // A single equal layer leaves 1 image, but two of them count in full and make 1 + 2 = 3. The
    // flag tvkPictureFiner must go along with the count.
    const struct {
        const char* what;
        std::vector<Layer> all;
        int images;
    } table[] = {{"the same", {same}, 1},
                 {"another picture", {other}, 2},
                 {"another place", {moved}, 2},
                 {"half transparent", {faint}, 2},
                 {"two", {same, same}, 3}};
    for (const auto& row : table) {
        Load load;
        ASSERT_EQ(load.run(file({1, 1, 2, 1, merged, 8, layers(row.all)})), tvkOk) << row.what;
        EXPECT_EQ(load.facts.NumberOfImages, row.images) << row.what;
        EXPECT_EQ((load.facts.PictureFlags & tvkPictureFiner) != 0, row.images > 1) << row.what;
    }
}

}  // namespace
