// The way of rows through the pipeline: every stored layout, in every order, gives the same upright picture.
#include <gtest/gtest.h>

#include "libtvk/core/module.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"

namespace {

typedef std::vector<unsigned char> Bytes;

// context points at picture and facts of the same object, so a Load must stay where it was made
// and not be copied. The destructor frees what loading put into facts and the list of metadata.
struct Load {
    Picture picture;
    TVK_FILEINFO facts = {};
    _ld_fileio context = {};

    Load()
    {
        tvkDefaultLoadParams(&context.Params);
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

struct Layout {
    const char* what;
    uint32_t flags;
    // With components set, bits counts one sample; with 0 it counts the whole pixel within a
    // plane. So 16 bits mean a word with all three colours when components is 0, and a single
    // sample when it is 3.
    int planes, bits, components;
    Bytes rows;  // of a picture of 3 x 2 pixels
    int type;
    std::vector<Colour> pixels;
    int paletteKind = 0;
    Bytes palette = {};
};

// clear has a colour under its alpha of 0, which shows whether hidden colours come through
// unchanged.
const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, red = {255, 0, 0, 255},
             green = {0, 255, 0, 255}, blue = {0, 0, 255, 255}, clear = {1, 2, 3, 0};
const std::vector<Colour> flag = {red, green, blue, white, black, red};

Colour grey(int level)
{
    return {level, level, level, 255};
}

// Padding bits are set in some rows to show that they do not reach the picture: 0xBF starts with
// 101, white, black, white, and the five ones behind are unused. Grey levels are spread over 0 to
// 255: with three bits, 0x07 0x80 reads as 000 001 111, so 1 becomes 255 / 7, or 36. In planes of
// bits the first plane holds the low bit: 0xA0 and 0x60 give 101 and 011, hence the indices 1, 2
// and 3. With FlagAlphaIfUsed, a fourth byte that is 0 in all pixels leaves the picture opaque.
const Layout layouts[] = {
    {"one bit", 0, 1, 1, 0, {0xBF, 0x5F}, tvkTypeBit, {white, black, white, black, white, black}},
    {"one bit, black set",
     0,
     1,
     1,
     0,
     {0x40, 0xA0},
     tvkTypeBit,
     {white, black, white, black, white, black},
     PaletteInvertBits},
    {"one bit, white first",
     0,
     1,
     1,
     0,
     {0x40, 0xA0},
     tvkTypeBit,
     {white, black, white, black, white, black},
     PaletteRgb,
     {255, 255, 255, 0, 0, 0}},
    {"one bit, colours",
     0,
     1,
     1,
     0,
     {0x40, 0xA0},
     tvkTypePalette,
     {red, blue, red, blue, red, blue},
     PaletteRgb,
     {255, 0, 0, 0, 0, 255}},
    {"one bit, a byte each",
     FlagBytePerPixel,
     1,
     1,
     0,
     {1, 0, 1, 0, 1, 0},
     tvkTypeBit,
     {white, black, white, black, white, black}},
    {"grey, two bits",
     0,
     1,
     2,
     0,
     {0x1B, 0xE0},
     tvkTypeGrey,
     {grey(0), grey(85), grey(170), grey(255), grey(170), grey(0)}},
    {"grey, three bits",
     0,
     1,
     3,
     0,
     {0x07, 0x80, 0xE0, 0},
     tvkTypeGrey,
     {grey(0), grey(36), grey(255), grey(255), grey(0), grey(0)}},
    {"grey, 0 is white",
     0,
     1,
     8,
     0,
     {0, 100, 255, 255, 0, 1},
     tvkTypeGrey,
     {grey(255), grey(155), grey(0), grey(0), grey(255), grey(254)},
     PaletteInvertBits},
    {"palette, four bits, blue first",
     0,
     1,
     4,
     0,
     {0x12, 0x30, 0x01, 0x20},
     tvkTypePalette,
     {green, blue, white, black, green, blue},
     PaletteBgr,
     {0, 0, 0, 0, 255, 0, 255, 0, 0, 255, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
      0, 0, 0, 0, 0,   0, 0,   0, 0, 0,   0,   0,   0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
    {"palette, planes of bits",
     0,
     2,
     1,
     0,
     {0xA0, 0x60, 0x00, 0xA0},
     tvkTypePalette,
     {green, blue, white, blue, black, blue},
     PaletteRgb,
     {0, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255}},
    {"palette, planes in words",
     FlagAtariPlanes,
     2,
     1,
     0,
     {0xA0, 0, 0x60, 0, 0, 0, 0xA0, 0},
     tvkTypePalette,
     {green, blue, white, blue, black, blue},
     PaletteRgb,
     {0, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255}},
    {"words",
     0,
     1,
     16,
     0,
     {0x00, 0x7C, 0xE0, 0x03, 0x1F, 0x00, 0xFF, 0x7F, 0, 0, 0x00, 0x7C},
     tvkTypeRgb,
     flag},
    {"words, green with six bits",
     Flag565,
     1,
     16,
     0,
     {0x00, 0xF8, 0xE0, 0x07, 0x1F, 0x00, 0xFF, 0xFF, 0, 0, 0x00, 0xF8},
     tvkTypeRgb,
     flag},
    {"RGB",
     0,
     1,
     24,
     0,
     {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255, 0, 0, 0, 255, 0, 0},
     tvkTypeRgb,
     flag},
    {"BGR",
     FlagBgr,
     1,
     24,
     0,
     {0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 0, 0, 0, 0, 0, 255},
     tvkTypeRgb,
     flag},
    {"three planes",
     0,
     3,
     8,
     0,
     {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 0, 255, 255, 0, 0, 255, 0, 0},
     tvkTypeRgb,
     flag},
    {"samples of 16 bits",
     0,
     1,
     16,
     3,
     {0, 255, 0, 0,   0, 0,   0, 0, 0, 255, 0, 0, 0, 0,   0, 0, 0, 255,
      0, 255, 0, 255, 0, 255, 0, 0, 0, 0,   0, 0, 0, 255, 0, 0, 0, 0},
     tvkTypeRgb,
     flag},
    {"grey with alpha",
     0,
     1,
     8,
     2,
     {0, 255, 9, 0, 255, 255, 7, 1, 0, 255, 8, 255},
     tvkTypeRgba,
     {black, {9, 9, 9, 0}, white, {7, 7, 7, 1}, black, grey(8)}},
    {"BGRA",
     FlagBgra,
     1,
     32,
     0,
     {0, 0, 255, 255, 0, 255, 0, 255, 3, 2, 1, 0, 255, 255, 255, 255, 0, 0, 0, 255, 0, 0, 255, 255},
     tvkTypeRgba,
     {red, green, clear, white, black, red}},
    {"ABGR",
     FlagBgr,
     1,
     32,
     0,
     {255, 0, 0, 255, 255, 0, 255, 0, 0, 3, 2, 1, 255, 255, 255, 255, 255, 0, 0, 0, 255, 0, 0, 255},
     tvkTypeRgba,
     {red, green, clear, white, black, red}},
    {"ARGB",
     FlagArgb,
     1,
     32,
     0,
     {255, 255, 0, 0, 255, 0, 255, 0, 0, 1, 2, 3, 255, 255, 255, 255, 255, 0, 0, 0, 255, 255, 0, 0},
     tvkTypeRgba,
     {red, green, clear, white, black, red}},
    {"unused fourth byte",
     FlagAlphaIfUsed,
     1,
     32,
     0,
     {255, 0, 0, 0, 0, 255, 0, 0, 0, 0, 255, 0, 255, 255, 255, 0, 0, 0, 0, 0, 255, 0, 0, 0},
     tvkTypeRgba,
     flag},
    {"CMYK",
     FlagCmyk,
     1,
     32,
     0,
     {0, 255, 255, 0, 255, 0, 255, 0, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 0, 255, 255, 0},
     tvkTypeRgb,
     flag},
    {"CMYK of photo programs",
     FlagInvertedCmyk,
     1,
     32,
     0,
     {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255, 9, 9, 9, 0, 255, 0, 0, 255},
     tvkTypeRgb,
     flag},
};

_ld_info describe(const Layout& layout)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Flags = layout.flags;
    info.Width = 3;
    info.Height = 2;
    info.NumberOfPlanes = int16_t(layout.planes);
    info.BitsPerPlane = int16_t(layout.bits);
    info.ComponentsPerPixel = int16_t(layout.components);
    info.BytesPerPlane = int(layout.rows.size()) / 2 / layout.planes;
    return info;
}

TEST(ReadRows, TurnEveryLayoutIntoTheBitmaps)
{
    for (const Layout& layout : layouts) {
        SCOPED_TRACE(layout.what);
        Load load;
        _ld_info info = describe(layout);
        ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
        for (size_t y = 0; y < 2; ++y) {
            const size_t size = layout.rows.size() / 2;
            // InitializeReadBlock has to come first, as the row goes into info.Buffer. The buffer
            // takes one row with all its planes, which is why ReadBlock gets -1 instead of a plane
            // number; the second -1 leaves the row to the order of the calls.
            memcpy(info.Buffer, &layout.rows[y * size], size);
            EXPECT_EQ(ReadBlock(&load.context, -1, -1, 1), tvkOk);
        }
        // The palette comes last, so the type can be judged only after this call: the same bits
        // 0x40 0xA0 end as a one-bit picture with white and black, but as a palette picture with
        // red and blue.
        ExitReadBlock(&load.context, layout.paletteKind, 8,
                      layout.palette.empty() ? nullptr : layout.palette.data());
        EXPECT_EQ(load.picture.Type, layout.type);
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(colourAt(load.picture, i % 3, i / 3), layout.pixels[size_t(i)]) << "pixel " << i;
    }
}

// Where the stored pixels 0 to 5 (rows of three) stand in the upright picture.
const struct {
    // width is that of the upright picture, which is 2 when the stored rows are its columns.
    int origin, width;
    // places[i] is the number of the stored pixel that is found at upright position i. For
    // OriginColumns the stored row 0 1 2 becomes the left column, so the first upright row is 0 3.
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

TEST(ReadRows, StandUprightWhateverTheStoredOrder)
{
    for (const auto& row : origins)
        for (const int planes : {1, 3}) {
            SCOPED_TRACE("origin " + std::to_string(row.origin) + ", planes " + std::to_string(planes));
            Load load;
            _ld_info info;
            LoadInfoInit(&info);
            info.Origin = int16_t(row.origin);
            info.Flags = planes > 1 ? uint32_t(FlagSeparatePlanes) : 0;
            info.Width = 3;
            info.Height = 2;
            info.NumberOfPlanes = int16_t(planes);
            info.BitsPerPlane = 8;
            info.BytesPerPlane = 3;
            ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
            // Planes come one after the other, each with both rows, so the row count has to start
            // again for each plane.
            for (int plane = 0; plane < planes; ++plane)
                for (int y = 0; y < 2; ++y) {
                    // The grey level is the number of the stored pixel, so a wrong place shows in
                    // the value. All planes carry the same levels, which makes the expected RGB
                    // grey too.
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

TEST(ReadRows, PutTilesInTheirPlaces)
{
    for (const int bits : {1, 24}) {
        Load load;
        _ld_info info;
        LoadInfoInit(&info);
        info.Flags = FlagTiled;
        info.Width = 11;
        info.Height = 3;
        info.BitsPerPlane = int16_t(bits);
        info.BytesPerPlane = 8 * bits / 8;
        ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
        // The second tile starts at column 8 and would reach column 15, but the picture ends at
        // 10. What sticks out must be cut off and not spill into the next row.
        for (int tile = 0; tile < 2; ++tile)
            for (int y = 0; y < 3; ++y) {
                memset(info.Buffer, tile ? 255 : 0, size_t(info.BytesPerPlane));
                ReadTiledBlock(&load.context, -1, y, 1, tile * 8, 8);
            }
        ExitReadBlock(&load.context, 0, 0, nullptr);
        for (int i = 0; i < 33; ++i)
            EXPECT_EQ(colourAt(load.picture, i % 11, i / 11), i % 11 < 8 ? black : white) << i;
    }
}

TEST(ReadRows, ReduceTowardsTheWantedSize)
{
    Load load;
    load.context.Params.Flags = tvkLoadReduced;
    load.context.Params.WantedWidth = load.context.Params.WantedHeight = 2;
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = 5;
    info.Height = 4;
    info.BitsPerPlane = 32;
    info.BytesPerPlane = 20;
    ASSERT_EQ(InitializeReadBlock(&load.context, &info), tvkOk);
    for (int y = 0; y < 4; ++y) {
        for (int x = 0; x < 5; ++x) {
            // Odd columns are clear but have red 255, so that a leak of hidden colour would show.
            const unsigned char pixel[4] = {(unsigned char)(x % 2 ? 255 : 100), 50, 0,
                                            (unsigned char)(x % 2 ? 0 : 255)};
            memcpy(info.Buffer + 4 * x, pixel, 4);
        }
        ReadBlock(&load.context, -1, -1, 1);
    }
    ExitReadBlock(&load.context, 0, 0, nullptr);
    // New pixel (1, 1) takes columns 2 and 3: alpha 255 and 0 average to 127.5, rounded to 128,
    // and red stays 100 instead of going towards 255. With column 4, which is opaque, alpha would
    // be 170, so the odd column has to be left out.
    ASSERT_EQ(load.picture.Width, 2);
    ASSERT_EQ(load.picture.Height, 2);
    // What cannot be seen does not colour the rest.
    EXPECT_EQ(colourAt(load.picture, 1, 1), (Colour{100, 50, 0, 128}));
    // The facts keep the full width, even though the picture is smaller.
    EXPECT_EQ(load.facts.Width, 5);
}

TEST(ReadRows, RefuseWhatCannotBe)
{
    // A width of 100 at 24 bits needs 300 bytes but gets 100. The last case has rows of the right
    // length, 900000 bytes, and is refused with another answer because the whole picture would
    // take 270000000000 bytes.
    const struct {
        const char* what;
        int width, height, planes, bits, bytes, answer;
    } rows[] = {
        {"no width", 0, 2, 1, 8, 10, tvkNotRecognised},
        {"too high", 3, 400000, 1, 8, 3, tvkNotRecognised},
        {"too deep", 3, 2, 5, 8, 3, tvkNotRecognised},
        {"rows shorter than their pixels", 100, 2, 1, 24, 100, tvkNotRecognised},
        {"more than memory holds", 300000, 300000, 1, 24, 900000, tvkNoMemory},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        Load load;
        _ld_info info;
        LoadInfoInit(&info);
        info.Width = row.width;
        info.Height = row.height;
        info.NumberOfPlanes = int16_t(row.planes);
        info.BitsPerPlane = int16_t(row.bits);
        info.BytesPerPlane = row.bytes;
        EXPECT_EQ(InitializeReadBlock(&load.context, &info), row.answer);
        // No ExitReadBlock follows a refusal, so no pixels may have been left in the picture.
        EXPECT_EQ(load.picture.Data, nullptr);
    }
}

struct StoredLayout {
    const char* what;
    int type;
    uint32_t flags;
    int planes, bits;
    Bytes row;  // of the picture below
};

// A row of three pixels: black or red, middle, white or clear.
void paintRow(TVK_BITMAP* bitmap, int type)
{
    ASSERT_TRUE(tvkAllock(bitmap, type, 4, 3, 1));
    // Grey and palette pictures get the numbers 0, 2 and 3 out of four. RGB takes 3 bytes of each
    // rgba pixel and so loses alpha; CMYK takes the same 4 bytes as its inks.
    static const unsigned char rgba[] = {255, 0, 0, 255, 10, 20, 30, 255, 1, 2, 3, 0}, levels[] = {0, 2, 3};
    for (int x = 0; x < 3; ++x)
        if (type == tvkTypeBit)
            tvkCleanAndSetBitAtBuffer(bitmap->Data, x, x != 1);
        else
            memcpy(bitmap->Data + x * bitmap->BytePerPixel,
                   bitmap->BytePerPixel == 1 ? levels + x : rgba + 4 * x, bitmap->BytePerPixel);
    if (type & (tvkTypeGrey | tvkTypePalette))
        bitmap->ColorUsed = 4;
}

// Grey levels are scaled to the bits asked for, palette indices are not: 0, 2, 3 become 0, 10, 15
// in four bits of grey, but stay 0, 2, 3 in a palette. Inverted in two planes the levels are 3, 1,
// 0; the first plane has the low bits 110, or 0xC0, and the second the high bits 100, or 0x80. RGB
// written with 32 bits gets 255 as its fourth byte.
const StoredLayout storedLayouts[] = {
    {"bits", tvkTypeBit, 0, 1, 1, {0xA0}},
    {"bits, black set", tvkTypeBit, FlagInvertLevels, 1, 1, {0x40}},
    {"bits as grey", tvkTypeBit, 0, 1, 8, {255, 0, 255}},
    {"four levels as grey", tvkTypeGrey, 0, 1, 8, {0, 170, 255}},
    {"four levels in four bits", tvkTypeGrey, 0, 1, 4, {0x0A, 0xF0}},
    {"levels in planes", tvkTypeGrey, FlagInvertLevels, 2, 1, {0xC0, 0x80}},
    {"palette in four bits", tvkTypePalette, 0, 1, 4, {0x02, 0x30}},
    {"RGB", tvkTypeRgb, 0, 1, 24, {255, 0, 0, 10, 20, 30, 1, 2, 3}},
    {"BGR", tvkTypeRgb, FlagBgr, 1, 24, {0, 0, 255, 30, 20, 10, 3, 2, 1}},
    {"planes", tvkTypeRgb, 0, 3, 8, {255, 10, 1, 0, 20, 2, 0, 30, 3}},
    {"RGB with alpha", tvkTypeRgb, 0, 1, 32, {255, 0, 0, 255, 10, 20, 30, 255, 1, 2, 3, 255}},
    {"BGRA", tvkTypeRgba, FlagBgra, 1, 32, {0, 0, 255, 255, 30, 20, 10, 255, 3, 2, 1, 0}},
    {"ARGB", tvkTypeRgba, FlagArgb, 1, 32, {255, 255, 0, 0, 255, 10, 20, 30, 0, 1, 2, 3}},
    {"inverted CMYK",
     tvkTypeCmyk,
     FlagInvertedCmyk,
     1,
     32,
     {0, 255, 255, 0, 245, 235, 225, 0, 254, 253, 252, 255}},
};

TEST(WriteRows, GiveEveryLayoutThatWritersAskFor)
{
    for (const StoredLayout& layout : storedLayouts) {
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
        info.BytesPerPlane = int(layout.row.size()) / layout.planes;
        ASSERT_EQ(InitializeWriteBlock(&context, &info), tvkOk);
        EXPECT_EQ(WriteBlock(&context, -1, 1), tvkOk);
        // No stream is set in the context, so the converted row is looked up in the buffer, before
        // ExitWriteBlock ends its use.
        EXPECT_EQ(Bytes(info.Buffer, info.Buffer + layout.row.size()), layout.row);
        ExitWriteBlock(&context);
    }
}

TEST(Metadata, BlocksKeepTheirKind)
{
    Load load;
    // The zero is added as a char because a literal converted to a string would end at it.
    const std::string icc(100, 'i'),
        extended = std::string("http://ns.adobe.com/xmp/extension/") + '\0' + "rest";
    const std::string xmp = std::string("http://name/") + '\0' + "<x:xmpmeta xmlns:";
    AddMetadata(&load.context, tvkMetaIcc, icc.data(), 100);
    AddMetadata(&load.context, tvkMetaXmp, xmp.data(), int(xmp.size()));
    AddMetadata(&load.context, tvkMetaXmp, extended.data(), int(extended.size()));
    AddMetadata(&load.context, tvkMetaIptc, "odd", 3);
    AddMetadata(&load.context, tvkMetaAdobe, "Adobe", 5);  // too short to be one
    // A second ICC block is joined to the first, which gives 200 bytes and leaves the entry at the
    // head of the list.
    AddMetadata(&load.context, tvkMetaIcc, icc.data(), 100);
    // Entries stand in the order in which their kinds first came. The plain XMP block loses its
    // name and the zero, which leaves 17 bytes; the extended one keeps them. The 3 bytes of IPTC
    // are padded to 4, and the Adobe block has no entry.
    const _tvk_metadatentry* entry = load.context.Metadata;
    for (const auto& expected : std::vector<std::pair<int, int>>{{tvkMetaIcc, 200},
                                                                 {tvkMetaXmp, 17},
                                                                 {tvkMetaExtendedXmp, int(extended.size())},
                                                                 {tvkMetaIptc, 4}}) {
        ASSERT_TRUE(entry);
        EXPECT_EQ(entry->Type, expected.first);
        EXPECT_EQ(entry->Size, expected.second);
        EXPECT_EQ(entry->Data[entry->Size], 0);
        entry = entry->Next;
    }
    EXPECT_FALSE(entry);
}

TEST(PackBits, SurvivesARoundTripAndOtherWritersFiles)
{
    // 254 repeats the next byte 257 - 254 = 3 times, and 1 is followed by 1 + 1 = 2 plain bytes,
    // so the row is 7 7 7 1 2. The last byte, 9, belongs to the next row.
    const MemoryFile file(std::string("\x80\xFE\x07\x01\x01\x02\x09", 7));  // 128 says nothing
    tvkStreamName name;
    const std::string path = file.path();
    tvkStreamNameSet(&name, path.c_str());
    _tvk_iostream_* stream = tvkStreamOpen(&name, tvkStreamRead);
    unsigned char row[5];
    EXPECT_EQ(PlaneUnPackbits(stream, row, 5), tvkOk);
    EXPECT_EQ(Bytes(row, row + 5), (Bytes{7, 7, 7, 1, 2}));
    EXPECT_EQ(getc(stream->File), 9);  // the next row begins right behind
    tvkStreamClose(stream);

    Bytes data;
    // Runs of 200 equal bytes are longer than the 128 that one packet can hold, so they have to be
    // split. Between them lie 100 bytes in which no two neighbours are equal.
    for (int i = 0; i < 1000; ++i)
        data.push_back((unsigned char)(i % 300 < 200 ? i / 300 : i * 7));
    stream = tvkStreamOpen(&name, tvkStreamWrite);
    int written = 0;
    EXPECT_EQ(PlanePackbits(stream, data.data(), 1000, &written), tvkOk);
    // Closing writes out what is still buffered, so the size of the file is looked at only
    // afterwards.
    EXPECT_EQ(tvkStreamClose(stream), tvkOk);
    EXPECT_EQ(file.read().size(), size_t(written));
    stream = tvkStreamOpen(&name, tvkStreamRead);
    Bytes back(1000);
    EXPECT_EQ(PlaneUnPackbits(stream, back.data(), 1000), tvkOk);
    EXPECT_EQ(back, data);
    EXPECT_EQ(PlaneUnPackbits(stream, back.data(), 1000), tvkReadError);
    tvkStreamClose(stream);
}

TEST(Streams, SayWhenTheDiskIsFull)
{
    tvkStreamName name;
    // Writing to this Linux device fails for lack of space.
    tvkStreamNameSet(&name, "/dev/full");
    _tvk_iostream_* const stream = tvkStreamOpen(&name, tvkStreamWrite);
    // The text fits into the buffer of the stream, so the device is first written to when closing
    // flushes it. That is why the error has to come from tvkStreamClose.
    tvkStreamWriteString(stream, "small enough for the buffer");
    EXPECT_EQ(tvkStreamClose(stream), tvkWriteError);
    EXPECT_EQ(tvkStreamOpen(&name, tvkStreamRead), nullptr);  // reading devices would never end
}

}  // namespace
