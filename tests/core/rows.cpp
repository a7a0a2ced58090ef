// The way of rows through the pipeline: every stored layout, in every order, gives the same upright picture.
#include <gtest/gtest.h>

#include <climits>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"

namespace {

// Feeds hand-made rows of pixels to the row reader, paints small bitmaps for the row writer, and
// compares the outcome with tables worked out beforehand. To read, a test describes the stored
// rows in an _ld_info, InitializeReadBlock checks them and provides info.Buffer, ReadBlock takes
// the rows copied there, and ExitReadBlock brings in the palette and the final turning. The
// colours are therefore compared after that last call. Writing runs the other way: WriteBlock
// fills info.Buffer, which has to be compared before ExitWriteBlock. The last test checks the list
// of metadata that hangs on the same load context.
typedef std::vector<unsigned char> Bytes;

// The context points at the picture and the facts inside the same object, so a Load must stay
// where it was made: a copy would still point into the first one, and both destructors would free
// the same information.
struct Load {
    Picture picture;
    TVK_FILEINFO facts = {};
    _ld_fileio context = {};

    Load()
    {
        tvkDefaultLoadParams(&context.Params);
        // Tests that need a reduced picture replace these flags as a whole instead of adding to
        // them.
        context.Params.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata;
        context.Bitmap = &picture;
        context.Info = &facts;
    }
    ~Load()
    {
        tvkFileInformationFree(&facts);
        tvkFreeMetadata(&context.Metadata);
    }
};

// Describes rows packed without gaps. LoadInfoInit has to come first, as the fields set after it
// replace its defaults. The length is rounded up to whole bytes: 3 pixels of 1 bit give (3 + 7) /
// 8 = 1, and 11 pixels give 2. Callers with several planes, tiles or padding set BytesPerPlane
// themselves afterwards.
_ld_info stored(int width, int height, int bits, uint32_t flags = 0)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Flags = flags;
    info.Width = width;
    info.Height = height;
    info.BitsPerPlane = int16_t(bits);
    info.BytesPerPlane = (width * bits + 7) / 8;
    return info;
}

// One stored form of a picture and what must come of it. The fields up to the rows, and the
// palette fields at the end, go in; type and pixels are the expected result. The palette fields
// have defaults so that entries without a palette can leave them out.
struct Layout {
    const char* what;
    uint32_t flags;
    int planes, bits, components;
    // The upper row comes first, and within a row its planes follow one another. With two planes
    // of one byte, {0xA0, 0x60, 0x00, 0xA0} is plane 0 and plane 1 of the upper row, then both of
    // the lower.
    Bytes rows;  // of a picture of 3 x 2 pixels
    int type;
    std::vector<Colour> pixels;
    int paletteKind = 0;
    Bytes palette = {};
    int paletteBits = 8;
};

// The clear colour has channels other than zero, so a comparison also notices when the colour of
// an invisible pixel gets lost or its channels are swapped.
const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, red = {255, 0, 0, 255},
             green = {0, 255, 0, 255}, blue = {0, 0, 255, 255}, clear = {1, 2, 3, 0};
// The colours run from left to right and from top to bottom, three to a row. In the stripes the
// lower row starts with the other colour, so swapped rows show up as well.
const std::vector<Colour> flag = {red, green, blue, white, black, red},
                          flagWithHole = {red, green, clear, white, black, red},
                          stripes = {white, black, white, black, white, black};

Colour grey(int level)
{
    return {level, level, level, 255};
}

// clang-format off
const Bytes redFirst = {0, 0, 0,  255, 0, 0,  0, 255, 0,  255, 255, 255},
            blueFirst = {0, 0, 0,  0, 0, 255,  0, 255, 0,  255, 255, 255};

// Bits count from the high end: 0xBF begins with 1, 0, 1, which is white, black, white, and the
// set bits after them are padding that must not matter. Grey levels are stretched to 255, so level
// 1 of three bits becomes 255 / 7 = 36. With planes of bits, plane 0 holds the low bit: 0xA0 and
// 0x60 give the indices 1, 2, 3. In an Atari STE palette the top bit of four is the lowest, so 8
// means level 1 (17) and 1 means level 2 (34).
const Layout layouts[] = {
    {"one bit", 0, 1, 1, 0, {0xBF, 0x5F}, tvkTypeBit, stripes},
    {"one bit, black set", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypeBit, stripes, PaletteInvertBits},
    {"one bit, white first", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypeBit, stripes,
        PaletteRgb, {255, 255, 255,  0, 0, 0}},
    {"one bit, colours", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, blue, red, blue, red, blue},
        PaletteRgb, {255, 0, 0,  0, 0, 255}},
    {"one bit, a byte each", FlagBytePerPixel, 1, 1, 0, {1, 0, 1,  0, 1, 0}, tvkTypeBit, stripes},
    {"grey, two bits", 0, 1, 2, 0, {0x1B, 0xE0}, tvkTypeGrey,
        {grey(0), grey(85), grey(170), grey(255), grey(170), grey(0)}},
    {"grey, three bits", 0, 1, 3, 0, {0x07, 0x80,  0xE0, 0}, tvkTypeGrey,
        {grey(0), grey(36), grey(255), grey(255), grey(0), grey(0)}},
    {"grey, 0 is white", 0, 1, 8, 0, {0, 100, 255,  255, 0, 1}, tvkTypeGrey,
        {grey(255), grey(155), grey(0), grey(0), grey(255), grey(254)}, PaletteInvertBits},
    {"grey, 16 bits", 0, 1, 16, 1, {9, 0, 9, 100, 9, 255,  9, 1, 9, 2, 9, 3}, tvkTypeGrey,
        {grey(0), grey(100), grey(255), grey(1), grey(2), grey(3)}},

    {"palette", 0, 1, 2, 0, {0x18, 0xC4}, tvkTypePalette, {black, red, green, white, black, red},
        PaletteRgb, redFirst},
    {"palette, blue first", 0, 1, 2, 0, {0x18, 0xC4}, tvkTypePalette, {black, red, green, white, black, red},
        PaletteBgr, blueFirst},
    {"palette, a table for each channel", 0, 1, 2, 0, {0x18, 0xC4}, tvkTypePalette,
        {black, red, green, white, black, red}, PaletteSeparate, {0, 255, 0, 255,  0, 0, 255, 255,  0, 0, 0, 255}},
    {"palette, six bits a value", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, blue, red, blue, red, blue},
        PaletteRgb, {63, 0, 0,  0, 0, 63}, 6},
    {"palette, words", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, blue, red, blue, red, blue},
        PaletteRgb, {255, 255, 0, 0, 0, 0,  9, 0, 0, 0, 255, 255}, 16},
    {"palette, bytes in words", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, blue, red, blue, red, blue},
        PaletteRgb, {255, 0, 0, 0, 0, 0,  0, 0, 0, 0, 255, 0}, 16},
    {"palette, alpha", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, clear, red, clear, red, clear},
        PaletteAbgr, {255, 0, 0, 255,  0, 3, 2, 1}},
    {"palette, unused fourth byte", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette, {red, blue, red, blue, red, blue},
        PaletteBgra, {0, 0, 255, 0,  255, 0, 0, 0}},
    {"palette, Atari ST", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette,
        {red, {0, 36, 255, 255}, red, {0, 36, 255, 255}, red, {0, 36, 255, 255}},
        PaletteAtariSt, {0x07, 0x00,  0x00, 0x17}},
    {"palette, Atari STE", 0, 1, 1, 0, {0x40, 0xA0}, tvkTypePalette,
        {red, {0, 17, 34, 255}, red, {0, 17, 34, 255}, red, {0, 17, 34, 255}},
        PaletteAtariSte, {0x0F, 0x00,  0x00, 0x81}},
    {"palette, planes of bits", 0, 2, 1, 0, {0xA0, 0x60,  0x00, 0xA0}, tvkTypePalette,
        {red, green, white, green, black, green}, PaletteRgb, redFirst},
    {"palette, planes in words", FlagAtariPlanes, 2, 1, 0, {0xA0, 0, 0x60, 0,  0, 0, 0xA0, 0}, tvkTypePalette,
        {red, green, white, green, black, green}, PaletteRgb, redFirst},

    {"words", 0, 1, 16, 0,
        {0x00, 0x7C, 0xE0, 0x03, 0x1F, 0x00,  0xFF, 0x7F, 0, 0, 0x00, 0x7C}, tvkTypeRgb, flag},
    {"words, green with six bits", Flag565, 1, 16, 0,
        {0x00, 0xF8, 0xE0, 0x07, 0x1F, 0x00,  0xFF, 0xFF, 0, 0, 0x00, 0xF8}, tvkTypeRgb, flag},
    {"15 bits, red low", Flag555Bgr, 1, 15, 0,
        {0x1F, 0x00, 0xE0, 0x03, 0x00, 0x7C,  0xFF, 0x7F, 0, 0, 0x1F, 0x00}, tvkTypeRgb, flag},
    {"the same flag with 16 bits says nothing", Flag555Bgr, 1, 16, 0,
        {0x00, 0x7C, 0xE0, 0x03, 0x1F, 0x00,  0xFF, 0x7F, 0, 0, 0x00, 0x7C}, tvkTypeRgb, flag},
    {"four bits a channel", Flag4444, 1, 16, 0,
        {0x00, 0xF0, 0x00, 0x0F, 0xF0, 0x00,  0xF0, 0xFF, 0, 0, 0x00, 0xF0}, tvkTypeRgb, flag},
    {"four bits a channel, low", Flag4444Low, 1, 16, 0,
        {0x00, 0x0F, 0xF0, 0x00, 0x0F, 0x00,  0xFF, 0x0F, 0, 0, 0x00, 0x0F}, tvkTypeRgb, flag},
    {"5-5-1-5", Flag5515, 1, 16, 0,
        {0x00, 0xF8, 0xC0, 0x07, 0x1F, 0x00,  0xDF, 0xFF, 0, 0, 0x00, 0xF8}, tvkTypeRgb, flag},

    {"RGB", 0, 1, 24, 0,
        {255, 0, 0,  0, 255, 0,  0, 0, 255,    255, 255, 255,  0, 0, 0,  255, 0, 0}, tvkTypeRgb, flag},
    {"BGR", FlagBgr, 1, 24, 0,
        {0, 0, 255,  0, 255, 0,  255, 0, 0,    255, 255, 255,  0, 0, 0,  0, 0, 255}, tvkTypeRgb, flag},
    {"samples of 16 bits", 0, 1, 16, 3,
        {0, 255, 0, 0, 0, 0,  0, 0, 0, 255, 0, 0,  0, 0, 0, 0, 0, 255,
         0, 255, 0, 255, 0, 255,  0, 0, 0, 0, 0, 0,  0, 255, 0, 0, 0, 0}, tvkTypeRgb, flag},
    {"three planes", 0, 3, 8, 0,
        {255, 0, 0,  0, 255, 0,  0, 0, 255,    255, 0, 255,  255, 0, 0,  255, 0, 0}, tvkTypeRgb, flag},
    {"planes, the first is alpha", FlagArgb, 4, 8, 0,
        {255, 255, 0,  255, 0, 1,  0, 255, 2,  0, 0, 3,    255, 255, 255,  255, 0, 255,  255, 0, 0,  255, 0, 0},
        tvkTypeRgba, flagWithHole},
    {"planes, blue first, alpha last", FlagBgr, 4, 8, 0,
        {0, 0, 3,  0, 255, 2,  255, 0, 1,  255, 255, 0,    255, 0, 0,  255, 0, 0,  255, 0, 255,  255, 255, 255},
        tvkTypeRgba, flagWithHole},
    {"two planes", 0, 2, 8, 0, {255, 0, 0,  0, 255, 0,    255, 0, 0,  0, 0, 255}, tvkTypeRgb,
        {red, green, black, red, black, green}},

    {"BGRA", FlagBgra, 1, 32, 0,
        {0, 0, 255, 255,  0, 255, 0, 255,  3, 2, 1, 0,    255, 255, 255, 255,  0, 0, 0, 255,  0, 0, 255, 255},
        tvkTypeRgba, flagWithHole},
    {"ABGR", FlagBgr, 1, 32, 0,
        {255, 0, 0, 255,  255, 0, 255, 0,  0, 3, 2, 1,    255, 255, 255, 255,  255, 0, 0, 0,  255, 0, 0, 255},
        tvkTypeRgba, flagWithHole},
    {"ARGB", FlagArgb, 1, 32, 0,
        {255, 255, 0, 0,  255, 0, 255, 0,  0, 1, 2, 3,    255, 255, 255, 255,  255, 0, 0, 0,  255, 255, 0, 0},
        tvkTypeRgba, flagWithHole},
    {"unused fourth byte", FlagAlphaIfUsed, 1, 32, 0,
        {255, 0, 0, 0,  0, 255, 0, 0,  0, 0, 255, 0,    255, 255, 255, 0,  0, 0, 0, 0,  255, 0, 0, 0},
        tvkTypeRgba, flag},
    {"CMYK", FlagCmyk, 1, 32, 0,
        {0, 255, 255, 0,  255, 0, 255, 0,  255, 255, 0, 0,    0, 0, 0, 0,  0, 0, 0, 255,  0, 255, 255, 0},
        tvkTypeRgb, flag},
    {"CMYK of photo programs", FlagInvertedCmyk, 1, 32, 0,
        {255, 0, 0, 255,  0, 255, 0, 255,  0, 0, 255, 255,    255, 255, 255, 255,  9, 9, 9, 0,  255, 0, 0, 255},
        tvkTypeRgb, flag},
    {"Lab", FlagLabPhotoshop, 1, 24, 0,
        {255, 128, 128,  0, 128, 128,  255, 128, 128,    0, 128, 128,  255, 128, 128,  0, 128, 128},
        tvkTypeRgb, stripes},
    {"Lab with signs and alpha", FlagLabTiff, 4, 8, 0,
        {255, 0, 255,  0, 0, 0,  0, 0, 0,  255, 255, 255,    0, 255, 0,  0, 0, 0,  0, 0, 0,  255, 255, 255},
        tvkTypeRgba, stripes},
};
// clang-format on

_ld_info describe(const Layout& layout)
{
    // The row length that stored() works out covers a single plane with one sample a pixel, hence
    // the new value below.
    _ld_info info = stored(3, 2, layout.bits, layout.flags);
    info.NumberOfPlanes = int16_t(layout.planes);
    info.ComponentsPerPixel = int16_t(layout.components);
    // Two rows share the bytes, and the planes share a row: the 18 bytes of "three planes" give 18
    // / 2 / 3 = 3. Padding in the table is counted too, as in "grey, three bits" with 2 bytes a
    // row.
    info.BytesPerPlane = int(layout.rows.size()) / 2 / layout.planes;
    return info;
}

// Pixels, type and palette are checked together, because the type can depend on the palette: the
// same bits become tvkTypeBit with black and white entries and tvkTypePalette with red and blue
// ones.
TEST(ReadRows, TurnEveryLayoutIntoTheBitmaps)
{
    for (const Layout& layout : layouts) {
        SCOPED_TRACE(layout.what);
        Load load;
        _ld_info info = describe(layout);
        ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
        for (size_t y = 0; y < 2; ++y) {
            const size_t size = layout.rows.size() / 2;
            // The whole row goes in at once, with its planes one behind the other, which is what
            // the plane number -1 below stands for. The row number -1 leaves the counting of rows
            // to ReadBlock.
            memcpy(info.Buffer, &layout.rows[y * size], size);
            EXPECT_EQ(ReadBlock(&load.context, -1, -1, 1), tvkOk);
        }
        // The palette comes after the rows, so up to here the picture may hold bare indices or
        // levels. Layouts without a palette pass a null pointer instead of the address of an empty
        // vector.
        ExitReadBlock(&load.context, layout.paletteKind, layout.paletteBits,
                      layout.palette.empty() ? nullptr : layout.palette.data());
        EXPECT_EQ(load.picture.Type, layout.type);
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(colourAt(load.picture, i % 3, i / 3), layout.pixels[size_t(i)]) << "pixel " << i;
    }
}

// Where the stored pixels 0 to 5 (rows of three) stand in the upright picture.
const struct {
    // The width of the upright picture. With OriginColumns the stored rows become columns, so 3 x
    // 2 turns into 2 x 3.
    int origin, width;
    // Read the list along the upright picture: entry i names the stored pixel that must appear at
    // place i. For OriginColumns, {0, 3, 1, 4, 2, 5} with width 2 means the rows 0 3, 1 4 and 2 5,
    // so the stored row 0 1 2 runs down the left side.
    std::vector<int> places;
} origins[] = {
    {0, 3, {0, 1, 2, 3, 4, 5}},
    {OriginRight, 3, {2, 1, 0, 5, 4, 3}},
    {OriginRight | OriginBottom, 3, {5, 4, 3, 2, 1, 0}},
    {OriginBottom, 3, {3, 4, 5, 0, 1, 2}},
    {OriginColumns, 2, {0, 3, 1, 4, 2, 5}},
    {OriginColumns | OriginRight, 2, {3, 0, 4, 1, 5, 2}},
    {OriginColumns | OriginRight | OriginBottom, 2, {5, 2, 4, 1, 3, 0}},
    {OriginColumns | OriginBottom, 2, {2, 5, 1, 4, 0, 3}},
};

// Turning is tried with one plane and with three separate ones, since the latter reach the picture
// in several passes over its rows.
TEST(ReadRows, StandUprightWhateverTheStoredOrder)
{
    for (const auto& row : origins)
        for (const int planes : {1, 3}) {
            SCOPED_TRACE("origin " + std::to_string(row.origin) + ", planes " + std::to_string(planes));
            Load load;
            _ld_info info = stored(3, 2, 8, planes > 1 ? uint32_t(FlagSeparatePlanes) : 0);
            info.Origin = int16_t(row.origin);
            info.NumberOfPlanes = int16_t(planes);
            // Without a bitmap the call answers tvkInfoOnly but must already report the upright
            // width. The same info then serves for the real load, so this first call must leave it
            // fit for a second one.
            load.context.Bitmap = nullptr;
            ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkInfoOnly);
            EXPECT_EQ(load.facts.Width, row.width);
            load.context.Bitmap = &load.picture;
            ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
            // Separate planes are stored whole, one after another, so the plane is the outer loop
            // here. The row number stays at -1, which means the count has to begin at the top
            // again with the next plane.
            for (int plane = 0; plane < planes; ++plane)
                for (int y = 0; y < 2; ++y) {
                    for (int x = 0; x < 3; ++x)
                        info.Buffer[x] = (unsigned char)(y * 3 + x);
                    ReadBlock(&load.context, plane, -1, 1);
                }
            ExitReadBlock(&load.context, 0, 0, nullptr);
            ASSERT_EQ(load.picture.Width, row.width);
            EXPECT_EQ(load.facts.Width, row.width);
            for (int i = 0; i < 6; ++i)
                EXPECT_EQ(colourAt(load.picture, i % row.width, i / row.width), grey(row.places[size_t(i)]))
                    << i;
        }
}

// The picture is 11 pixels wide and a tile 8, so the second tile sticks out by 5 pixels. These
// must be cut off and must not run into the next row.
TEST(ReadRows, PutTilesInTheirPlaces)
{
    for (const int bits : {1, 24}) {
        Load load;
        _ld_info info = stored(11, 3, bits, FlagTiled);
        // A tile row takes 8 * bits / 8 bytes, which is just the number of bits: 1 byte for one
        // bit a pixel, 24 bytes for 24. The length from stored() would be that of the full picture
        // row.
        info.BytesPerPlane = bits;  // of a tile, 8 pixels wide
        ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
        for (int tile = 0; tile < 2; ++tile)
            for (int y = 0; y < 3; ++y) {
                memset(info.Buffer, tile ? 255 : 0, size_t(info.BytesPerPlane));
                // The row is given as a number here, because the second tile starts at the top
                // again. The last two arguments are the left edge of the tile and its width.
                ReadTiledBlock(&load.context, -1, y, 1, tile * 8, 8);
            }
        ExitReadBlock(&load.context, 0, 0, nullptr);
        for (int i = 0; i < 33; ++i)
            EXPECT_EQ(colourAt(load.picture, i % 11, i / 11), i % 11 < 8 ? black : white) << i;
    }
}

// Asks for 2 x 2 from 5 x 4, which reduces both directions by 2 although 5 is not a multiple of
// it. Opaque and invisible columns alternate, so a reduced pixel mixes one of each kind.
TEST(ReadRows, ReduceTowardsTheWantedSize)
{
    Load load;
    load.context.Params.Flags = tvkLoadReduced;
    load.context.Params.WantedWidth = load.context.Params.WantedHeight = 2;
    _ld_info info = stored(5, 4, 32);
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    for (int y = 0; y < 4; ++y) {
        for (int x = 0; x < 5; ++x) {
            // Even columns are opaque with red 100, odd ones are invisible with red 255. Weighted
            // by alpha, the mixture keeps red 100, and its alpha is 255 / 2, rounded to 128. A
            // plain average would give a red of about 177.
            const unsigned char pixel[4] = {(unsigned char)(x % 2 ? 255 : 100), 50, 0,
                                            (unsigned char)(x % 2 ? 0 : 255)};
            memcpy(info.Buffer + 4 * x, pixel, 4);
        }
        ReadBlock(&load.context, -1, -1, 1);
    }
    ExitReadBlock(&load.context, 0, 0, nullptr);
    ASSERT_EQ(load.picture.Width, 2);
    ASSERT_EQ(load.picture.Height, 2);
    // What cannot be seen does not colour the rest.
    EXPECT_EQ(colourAt(load.picture, 1, 1), (Colour{100, 50, 0, 128}));
    // The facts go on telling the size of the stored picture, not that of the reduced one.
    EXPECT_EQ(load.facts.Width, 5);
}

// A fourth byte that means nothing must not make small pictures black.
TEST(ReadRows, KeepColoursOfUnusedAlphaWhenReduced)
{
    // The fourth bytes are 0 throughout. If they were taken as alpha while pixels are being
    // merged, the weight of the red would be 0 and the colour could not be brought back later,
    // when the alpha turns out to be unused.
    Load load;
    load.context.Params.Flags = tvkLoadReduced;
    load.context.Params.WantedWidth = load.context.Params.WantedHeight = 1;
    _ld_info info = stored(2, 2, 32, FlagAlphaIfUsed);
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    memcpy(info.Buffer, "\xFF\0\0\0\xFF\0\0\0", 8);
    ReadBlock(&load.context, -1, -1, 1);
    ExitReadBlock(&load.context, 0, 0, nullptr);
    EXPECT_EQ(colourAt(load.picture, 0, 0), red);
}

// Some readers unpack the pixels themselves and tell the length of the packed rows.
TEST(ReadRows, HaveRoomForAByteAPixel)
{
    Load load;
    // BytesPerPlane becomes 2000 * 4 / 8 = 1000, yet the test writes 2000 bytes into the buffer.
    // With FlagBytePerPixel its size must follow the width, or the memset below would run past the
    // end.
    _ld_info info = stored(2000, 2, 4, FlagBytePerPixel);
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    for (int y = 0; y < 2; ++y) {
        // The values still count as four bits although they fill a byte: 15 is the highest level
        // and gives white, not a dark grey. The last pixel of a row is checked because it lies
        // beyond the packed length.
        memset(info.Buffer, 15 * y, 2000);
        ReadBlock(&load.context, -1, -1, 1);
    }
    ExitReadBlock(&load.context, 0, 0, nullptr);
    EXPECT_EQ(colourAt(load.picture, 1999, 0), black);
    EXPECT_EQ(colourAt(load.picture, 1999, 1), white);
}

// When the preview of a file turns out useless, its reader starts again with the picture itself.
TEST(ReadRows, BeginAgain)
{
    Load load;
    // The second round starts without ExitReadBlock for the first, so InitializeReadBlock has to
    // replace a picture that is already there. The grey level equals the width, which shows that
    // the final pixels come from the second round.
    for (const int width : {5, 3}) {
        _ld_info info = stored(width, 1, 8);
        ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
        memset(info.Buffer, width, size_t(width));
        ReadBlock(&load.context, -1, -1, 1);
    }
    ExitReadBlock(&load.context, 0, 0, nullptr);
    EXPECT_EQ(load.picture.Width, 3);
    EXPECT_EQ(colourAt(load.picture, 2, 0), grey(3));
}

// Rows stored as columns need a second picture for the turning, and that one is made in
// ExitReadBlock. The limit is therefore lowered after InitializeReadBlock has succeeded, and the
// error is read from context.Failure.
TEST(ReadRows, TellWhenThePictureCannotBeFinished)
{
    Load load;
    _ld_info info = stored(100, 100, 8);
    info.Origin = OriginColumns;
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    // The limit is shared by the whole program, so it has to be put back, or later loads in the
    // same run would fail as well.
    const int64_t limit = tvkMemoryLimit;
    tvkMemoryLimit = 100;  // too little for the turned picture
    ExitReadBlock(&load.context, 0, 0, nullptr);
    tvkMemoryLimit = limit;
    EXPECT_EQ(load.context.Failure, tvkNoMemory);
}

TEST(ReadRows, StopInTheFirstPlane)
{
    Load load;
    // A callback result other than 0 asks for a stop. It must be heeded at the first row already,
    // although two more planes are to come.
    load.context.Params.Progress = [](int, int, void*) { return 1; };
    _ld_info info = stored(3, 3, 8, FlagSeparatePlanes);
    info.NumberOfPlanes = 3;
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    EXPECT_EQ(ReadBlock(&load.context, 0, -1, 1), tvkStopped);
    ExitReadBlock(&load.context, 0, 0, nullptr);
}

// Impossible sizes have to be refused before memory is taken, and the answer tells a damaged
// header (tvkNotRecognised) from a picture that is merely too large (tvkNoMemory). The height of
// 300000 in the last entry still passes as possible, while 400000 does not.
TEST(ReadRows, RefuseWhatCannotBe)
{
    const struct {
        const char* what;
        // The bytes are given separately so that they can contradict the other numbers: 100 pixels
        // of 24 bits need 300 bytes, not 100, and INT_MAX bytes in each of 8 planes overflow an
        // int when multiplied.
        int width, height, planes, bits, bytes, answer;
    } rows[] = {
        {"no width", 0, 2, 1, 8, 10, tvkNotRecognised},
        {"too high", 3, 400000, 1, 8, 3, tvkNotRecognised},
        {"too deep", 3, 2, 5, 8, 3, tvkNotRecognised},
        {"rows shorter than their pixels", 100, 2, 1, 24, 100, tvkNotRecognised},
        {"rows without an end", 100, 2, 8, 1, INT_MAX, tvkNotRecognised},
        {"more than memory holds", 300000, 300000, 1, 24, 900000, tvkNoMemory},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Load load;
        _ld_info info = stored(row.width, row.height, row.bits);
        info.NumberOfPlanes = int16_t(row.planes);
        info.BytesPerPlane = row.bytes;
        EXPECT_EQ(InitializeReadBlock(&load.context, &info), row.answer);
        // A refusal must leave the bitmap without data, so the test ends here without
        // ExitReadBlock.
        EXPECT_EQ(load.picture.Data, nullptr);
    }
}

// A row of three pixels: black or red, middle, white or clear.
void paintRow(TVK_BITMAP* bitmap, int type)
{
    // A fatal assertion leaves just the function it stands in, and googletest allows it in
    // functions that return void, so the bitmap is passed in instead of being returned.
    ASSERT_TRUE(tvkAllock(bitmap, type, 4, 3, 1));
    // The first table is copied byte by byte whatever the type, so for CMYK the same numbers are
    // amounts of ink: the first pixel is then C 255 and K 255. RGB takes the first three bytes of
    // each four.
    static const unsigned char rgba[] = {255, 0, 0, 255, 10, 20, 30, 255, 1, 2, 3, 0}, levels[] = {0, 2, 3};
    for (int x = 0; x < 3; ++x)
        if (type == tvkTypeBit)
            tvkCleanAndSetBitAtBuffer(bitmap->Data, x, x != 1);
        else
            memcpy(bitmap->Data + x * bitmap->BytePerPixel,
                   bitmap->BytePerPixel == 1 ? levels + x : rgba + 4 * x, bitmap->BytePerPixel);
    // Four levels make the numbers 0, 2, 3 mean 0, 170 and 255, or 0, 10 and 15 in four bits.
    // Without this count a writer could not tell how far to stretch them.
    if (type & (tvkTypeGrey | tvkTypePalette))
        bitmap->ColorUsed = 4;
}

// clang-format off
const struct {
    const char* what;
    int type;
    uint32_t flags;
    int planes, bits;
    // Planes follow one another. For "levels in planes" the levels 0, 2, 3 are inverted to 3, 1,
    // 0; their low bits 1, 1, 0 make 0xC0 and their high bits 1, 0, 0 make 0x80. In "CMYK as BGR"
    // full black ink turns two pixels to 0, and 1, 2, 3 without black becomes 254, 253, 252,
    // written backwards.
    Bytes row;  // of the picture above
} storedLayouts[] = {
    {"bits", tvkTypeBit, 0, 1, 1, {0xA0}},
    {"bits, black set", tvkTypeBit, FlagInvertLevels, 1, 1, {0x40}},
    {"bits as grey", tvkTypeBit, 0, 1, 8, {255, 0, 255}},
    {"four levels as grey", tvkTypeGrey, 0, 1, 8, {0, 170, 255}},
    {"four levels in four bits", tvkTypeGrey, 0, 1, 4, {0x0A, 0xF0}},
    {"levels in planes", tvkTypeGrey, FlagInvertLevels, 2, 1, {0xC0, 0x80}},
    {"palette in four bits", tvkTypePalette, 0, 1, 4, {0x02, 0x30}},
    {"palette in planes", tvkTypePalette, 0, 2, 1, {0x20, 0x60}},
    {"palette in planes of words", tvkTypePalette, FlagAtariPlanes, 2, 1, {0x20, 0, 0x60, 0}},
    {"RGB", tvkTypeRgb, 0, 1, 24, {255, 0, 0,  10, 20, 30,  1, 2, 3}},
    {"BGR", tvkTypeRgb, FlagBgr, 1, 24, {0, 0, 255,  30, 20, 10,  3, 2, 1}},
    {"planes", tvkTypeRgb, 0, 3, 8, {255, 10, 1,  0, 20, 2,  0, 30, 3}},
    {"RGB with alpha", tvkTypeRgb, 0, 1, 32, {255, 0, 0, 255,  10, 20, 30, 255,  1, 2, 3, 255}},
    {"BGRA", tvkTypeRgba, FlagBgra, 1, 32, {0, 0, 255, 255,  30, 20, 10, 255,  3, 2, 1, 0}},
    {"ARGB", tvkTypeRgba, FlagArgb, 1, 32, {255, 255, 0, 0,  255, 10, 20, 30,  0, 1, 2, 3}},
    {"CMYK", tvkTypeCmyk, FlagCmyk, 1, 32, {255, 0, 0, 255,  10, 20, 30, 255,  1, 2, 3, 0}},
    {"inverted CMYK", tvkTypeCmyk, FlagInvertedCmyk, 1, 32,
        {0, 255, 255, 0,  245, 235, 225, 0,  254, 253, 252, 255}},
    {"CMYK as BGR", tvkTypeCmyk, FlagBgr, 1, 24, {0, 0, 0,  0, 0, 0,  252, 253, 254}},
};
// clang-format on

TEST(WriteRows, GiveEveryLayoutThatWritersAskFor)
{
    for (const auto& layout : storedLayouts) {
        SCOPED_TRACE(layout.what);
        Picture picture;
        paintRow(&picture, layout.type);
        _sv_fileio context = {};
        context.Bitmap = &picture;
        context.Width = 3;
        _sv_info info;
        SaveInfoInit(&info);
        info.Flags = layout.flags;
        info.NumberOfPlanes = int16_t(layout.planes);
        info.BitsPerPlane = int16_t(layout.bits);
        // The number of planes divides the expected bytes, so the planes of words get 4 / 2 = 2
        // bytes each, padding included.
        info.BytesPerPlane = int(layout.row.size()) / layout.planes;
        ASSERT_EQ(InitializeWriteBlock(&context, &info), tvkOk);
        EXPECT_EQ(WriteBlock(&context, -1, 1), tvkOk);
        // Just the expected length is compared, as the buffer may be longer. This has to happen
        // before ExitWriteBlock.
        EXPECT_EQ(Bytes(info.Buffer, info.Buffer + layout.row.size()), layout.row);
        ExitWriteBlock(&context);
    }
}

TEST(WriteRows, GiveThePaletteInTheLayoutOfTheFile)
{
    const struct {
        const char* what;
        int kind, bits;
        // The green of 40 shows the rounding: 40 * 7 / 255 is about 1 for the ST, and 40 * 15 /
        // 255 about 2 for the other two. The TT stores this 2 as it is (0x20), the STE moves the
        // lowest bit to the top, which makes it 1 (0x10). In words the value fills both bytes, 40
        // and 40.
        Bytes palette;  // of black, and a red with some green
    } rows[] = {
        {"blue first", PaletteBgr, 8, {0, 0, 0, 0, 40, 255}},
        {"tables of words", PaletteSeparate, 16, {0, 0, 255, 255, 0, 0, 40, 40, 0, 0, 0, 0}},
        {"Atari ST", PaletteAtariSt, 8, {0, 0, 7, 0x10}},
        {"Atari STE", PaletteAtariSte, 8, {0, 0, 15, 0x10}},
        {"Atari TT", PaletteAtariTt, 8, {0, 0, 15, 0x20}},
    };
    Picture picture(tvkTypePalette, {{0, 1}});
    picture.colours({{0, 0, 0}, {255, 40, 0}});
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        _sv_fileio context = {};
        context.Bitmap = &picture;
        context.Width = 2;
        _sv_info info;
        SaveInfoInit(&info);
        info.BytesPerPlane = 1;
        // Kind and bits must be set before InitializeWriteBlock, since the palette is converted
        // there. No row has to be written for it.
        info.PaletteKind = row.kind;
        info.PaletteBits = int16_t(row.bits);
        ASSERT_EQ(InitializeWriteBlock(&context, &info), tvkOk);
        EXPECT_EQ(Bytes(info.Palette, info.Palette + row.palette.size()), row.palette);
        ExitWriteBlock(&context);
    }
}

TEST(Metadata, BlocksKeepTheirKind)
{
    Load load;
    // The character '\0' is added on its own because it belongs to the block: it ends the name,
    // and a plain literal would stop there.
    const std::string icc(100, 'i'),
        extended = std::string("http://ns.adobe.com/xmp/extension/") + '\0' + "rest";
    const std::string xmp = std::string("http://name/") + '\0' + "<x:xmpmeta xmlns:";
    AddMetadata(&load.context, tvkMetaIcc, icc.data(), 100);
    AddMetadata(&load.context, tvkMetaXmp, xmp.data(), int(xmp.size()));
    AddMetadata(&load.context, tvkMetaXmp, extended.data(), int(extended.size()));
    AddMetadata(&load.context, tvkMetaIptc, "odd", 3);
    AddMetadata(&load.context, tvkMetaAdobe, "Adobe", 5);  // too short to be one
    // The second ICC block comes after other kinds, yet it must be joined to the first one: the
    // list below expects a single entry of 200 bytes at the front.
    AddMetadata(&load.context, tvkMetaIcc, icc.data(), 100);
    const _tvk_metadatentry* entry = load.context.Metadata;
    // XMP loses its name and the zero after it, 13 bytes, which leaves the 17 of the packet. An
    // extended block keeps its full length and gets a kind of its own. The 3 bytes of IPTC are
    // filled up to an even 4.
    for (const auto& expected : std::vector<std::pair<int, int>>{{tvkMetaIcc, 200},
                                                                 {tvkMetaXmp, 17},
                                                                 {tvkMetaExtendedXmp, int(extended.size())},
                                                                 {tvkMetaIptc, 4}}) {
        ASSERT_TRUE(entry);
        EXPECT_EQ(entry->Type, expected.first);
        EXPECT_EQ(entry->Size, expected.second);
        // One zero byte follows the data and is not counted in Size, so the data can be read as a
        // C string.
        EXPECT_EQ(entry->Data[entry->Size], 0);
        entry = entry->Next;
    }
    // The list ends here, which shows that the short Adobe block was dropped and the second ICC
    // block made no entry of its own.
    EXPECT_FALSE(entry);
}

}  // namespace
