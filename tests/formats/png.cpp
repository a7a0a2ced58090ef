/*
 * Tests reading and writing of PNG, largely on files put together from chunks in memory. The
 * helpers make single chunks and file joins them in the order given, so that a test can place a
 * chunk before or behind the image data. The case rows cover plain pictures; many other tests go
 * through Loaded, which loads a file in its constructor and frees the information when it is
 * destroyed. libpng serves as a second reader for what is written.
 */
#include <gtest/gtest.h>
#include <png.h>
#include <zlib.h>

#include <cstring>

#include "libtvk/api/formats.h"
#include "libtvk/core/module.h"
#include "libtvk/formats/png/chunks.h"
#include "libtvk/formats/png/data.h"
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"
#include "tests/support/memoryfile.h"

namespace {

// Holds binary data, zeros included. A literal with a zero inside needs its length given, since
// the conversion from a bare literal stops at the first zero.
typedef std::string Bytes;

// Rows, each with its filter's number, as image data.
Bytes packed(const Bytes& rows)
{
    uLongf size = compressBound(rows.size());
    Bytes data(size, '\0');
    compress(reinterpret_cast<Bytef*>(&data[0]), &size, reinterpret_cast<const Bytef*>(rows.data()),
             rows.size());
    return data.substr(0, size);
}

struct Chunk {
    uint32_t type;
    Bytes data;
};

Bytes file(const std::vector<Chunk>& chunks)
{
    PngBytes all = pngNewFile();
    for (const Chunk& chunk : chunks)
        pngAddChunk(&all, chunk.type, chunk.data.data(), chunk.data.size());
    return Bytes(all.begin(), all.end());
}

Chunk header(int width, int depth, int colourType)
{
    return {be32Of("IHDR"), be32(uint32_t(width)) + be32(1) + Bytes{char(depth), char(colourType), 0, 0, 0}};
}
const Chunk palette = {be32Of("PLTE"), Bytes("\377\0\0\0\377\0\0\0\377\0\0\0", 12)};
const Chunk end = {be32Of("IEND"), {}};

// What the data means depends on the colour type: one alpha byte for each palette entry, where
// entries left out are opaque, or for grey and RGB the one transparent colour, in 16 bits for each
// channel.
Chunk transparency(const Bytes& data)
{
    return {be32Of("tRNS"), data};
}

Chunk text(const Bytes& key, const Bytes& value)
{
    return {be32Of("tEXt"), key + Bytes(1, '\0') + value};
}

// Texts stand on both sides of a single black pixel. The IPTC profile is a length and hexadecimal
// digits, here 4 bytes that spell 8BIM. The last text, Cut, has no zero byte between key and
// value.
Bytes withTexts(const Bytes& iptc = "4\n3842494D")
{
    return file({header(1, 8, 0),
                 text("Title", "Before"),
                 text("Raw profile type iptc", "\niptc\n       " + iptc + "\n"),
                 {be32Of("IDAT"), packed(Bytes(2, '\0'))},
                 text("Title", "Behind"),
                 text("comment", "Said of it"),
                 text("Unknown", "x"),
                 {be32Of("eXIf"), Bytes("II*\0\10\0\0\0\0\0\0\0\0\0", 14)},
                 {be32Of("tEXt"), "Cut"},
                 end});
}

// After a sequence number come width, height 1, x, y 0 and a delay of 1/100 second. Disposal says
// what happens to the frame's area afterwards: 0 leaves it, 1 clears it, 2 restores what was
// there. With blends at 1 the frame is drawn over the canvas, with 0 it replaces the pixels.
Chunk control(int width, int x, int disposal, int blends)
{
    return {be32Of("fcTL"), be32(0) + be32(uint32_t(width)) + be32(1) + be32(uint32_t(x)) + be32(0) +
                                Bytes{0, 1, 0, 100, char(disposal), char(blends)}};
}

Chunk frameData(const Bytes& row)
{
    return {be32Of("fdAT"), be32(0) + packed(row)};
}

// Six frames behind a picture that only other viewers show.
Bytes animation()
{
    // The image data comes before the first fcTL, which keeps it apart from the animation: three
    // pixels of entry 2, blue with alpha 128.
    return file({header(3, 8, 3),
                 palette,
                 transparency("\377\377\200" + Bytes(1, '\0')),
                 {be32Of("acTL"), be32(6) + be32(0)},
                 {be32Of("IDAT"), packed(Bytes("\0\2\2\2", 4))},
                 control(3, 0, 0, 0),
                 frameData(Bytes("\0\0\1\0", 4)),
                 control(2, 1, 2, 1),
                 frameData(Bytes("\0\2\3", 3)),
                 control(1, 0, 1, 0),
                 frameData(Bytes("\0\2", 2)),
                 control(1, 2, 0, 0),
                 frameData(Bytes("\0\1", 2)),
                 control(1, 0, 0, 1),
                 frameData(Bytes("\0\2", 2)),
                 control(1, 0, 0, 1),
                 frameData(Bytes("\0\2", 2)),
                 end});
}

// Image data without the header and the checksum of zlib; blue, green, red, multiplied by alpha.
Bytes phoneVariant()
{
    const Bytes data = packed(Bytes("\0\3\2\1\377\62\62\144\144", 9));
    // Drops 2 bytes of header and 4 of checksum. The rest is split after 3 bytes, so the reader
    // has to join both chunks. Of the second pixel, 50, 50, 100 with alpha 100, red is expected as
    // 100 * 255 / 100 = 255 and the others as 50 * 255 / 100, rounded to 128.
    const Bytes bare = data.substr(2, data.size() - 6);
    return file({{be32Of("CgBI"), Bytes("\120\0\40\2", 4)},
                 header(2, 8, 6),
                 {be32Of("IDAT"), bare.substr(0, 3)},
                 {be32Of("IDAT"), bare.substr(3)},
                 end});
}

WriterCase writer(int type, int width, int height, int colours = 256)
{
    WriterCase row = {"png", type, width, height};
    row.colours = colours;
    row.loadedType = type & tvkAlphaTypes ? tvkTypeRgba : type & tvkTrueColourTypes ? tvkTypeRgb : type;
    return row;
}

WriterCase writer(int type, const std::function<void(TVK_SAVE_PARAMS&)>& options)
{
    WriterCase row = writer(type, 47, 33);
    row.options = options;
    return row;
}

std::function<void(TVK_SAVE_PARAMS&)> filter(int filter)
{
    return [filter](TVK_SAVE_PARAMS& params) { params.PngFilter = int16_t(filter); };
}

std::function<void(TVK_SAVE_PARAMS&)> level(int level)
{
    return [level](TVK_SAVE_PARAMS& params) { params.PngCompressionLevel = int16_t(level); };
}

void interlaced(TVK_SAVE_PARAMS& params)
{
    params.Interlaced = 1;
}

ReaderCase reader(const char* what, const Bytes& file, int type, const std::vector<Colour>& pixels)
{
    return {"png", what, file, type, int(pixels.size()), 1, pixels};
}

// One row of pixels that no filter has changed.
ReaderCase reader(const char* what, int depth, int colourType, const std::vector<Chunk>& colours,
                  const Bytes& row, int type, const std::vector<Colour>& pixels)
{
    // Palette and transparency go between header and image data, as PNG demands. The zero byte in
    // front of the row means no filter.
    std::vector<Chunk> chunks = {header(int(pixels.size()), depth, colourType)};
    chunks.insert(chunks.end(), colours.begin(), colours.end());
    chunks.push_back({be32Of("IDAT"), packed(Bytes(1, '\0') + row)});
    chunks.push_back(end);
    return reader(what, file(chunks), type, pixels);
}

Colour grey(int level, int alpha = 255)
{
    return {level, level, level, alpha};
}
const Colour red = {255, 0, 0, 255}, green = {0, 255, 0, 255}, blue = {0, 0, 255, 255},
             haze = {0, 0, 255, 128}, clear = {0, 0, 0, 0};

// Two grey pixels in a JPEG, with their transparency in front.
ReaderCase jng(const char* what, const Chunk& alpha, int level)
{
    const JpegFile colours = {2, 1, 90, 1};
    // The header is the same for both kinds of alpha chunk, so it is the chunk's type that tells
    // JPEG from PNG transparency.
    Bytes all = file({{be32Of("JHDR"), be32(2) + be32(1) + Bytes{12, 8, 8, 0, 8, 0, 0, 0}},
                      text("Title", Bytes(512, ' ')),
                      alpha,
                      {be32Of("JDAT"), makeJpeg(colours)},
                      end});
    // JNG differs from PNG in the first two bytes of the signature, 8B J instead of 89 P; the
    // other six are the same.
    all.replace(0, 2, "\x8BJ");
    return {
        "*", what, all, tvkTypeRgba, 2, 1, {grey(90, level), grey(90, level)}, false, tvkPictureHoldsMore};
}

// Packed samples run from the high bits down: A0 is 1, 0, 1, and 1B in 2 bits starts with 0, 1, 2,
// the levels 0, 85, 170. Of 16 bits the high byte is kept without rounding, so 01FF gives 1. The
// transparent level is compared before that: 0102 and 0103 both become 1, but the second stays
// opaque.
const CaseRows rows(
    {
        writer(tvkTypeBit, 47, 33),     writer(tvkTypeBit, 3, 2),           writer(tvkTypeGrey, 47, 33),
        writer(tvkTypePalette, 47, 33), writer(tvkTypePalette, 47, 33, 17), writer(tvkTypePalette, 5, 7, 16),
        writer(tvkTypeRgb, 47, 33),     writer(tvkTypeRgb, 1, 1),           writer(tvkTypeRgba, 47, 33),
        writer(tvkTypeRgba, 3, 2),      writer(tvkTypeBgr, 3, 2),           writer(tvkTypeArgb, 3, 2),
        writer(tvkTypeRgb, filter(1)),  writer(tvkTypeRgb, filter(2)),      writer(tvkTypeRgb, filter(3)),
        writer(tvkTypeRgb, filter(4)),  writer(tvkTypeRgba, filter(1)),     writer(tvkTypeRgba, filter(3)),
        writer(tvkTypeRgba, filter(4)), writer(tvkTypePalette, filter(5)),  writer(tvkTypeRgb, level(0)),
        writer(tvkTypeRgb, level(12)),  writer(tvkTypeRgb, interlaced),     writer(tvkTypeBit, interlaced),
    },
    {
        jng("transparency as JPEG", {be32Of("JDAA"), makeJpeg({2, 1, 60, 1})}, 60),
        jng("transparency as PNG", {be32Of("IDAT"), packed(Bytes("\0\7\7", 3))}, 7),
        reader("grey, 1 bit", 1, 0, {}, "\xA0", tvkTypeBit, {grey(255), grey(0), grey(255)}),
        reader("grey, 2 bits, one level transparent", 2, 0, {transparency({0, 1})}, "\x1B", tvkTypeGrey,
               {grey(0), grey(85, 0), grey(170)}),
        reader("grey, 16 bits", 16, 0, {}, "\x80\xFF\1\xFF", tvkTypeGrey, {grey(128), grey(1)}),
        reader("grey, 16 bits, one level transparent", 16, 0, {transparency({1, 2})}, "\1\2\1\3", tvkTypeRgba,
               {grey(1, 0), grey(1)}),
        reader("grey with alpha", 8, 4, {}, "\x80\xFF\x07\x09", tvkTypeRgba, {grey(128), grey(7, 9)}),
        reader("grey with alpha, 16 bits", 16, 4, {}, "\x80\1\x40\2", tvkTypeRgba, {grey(128, 64)}),
        reader("palette, 2 bits", 2, 3, {palette}, "\x18", tvkTypePalette, {red, green, blue}),
        reader("palette, one colour transparent", 4, 3, {palette, transparency({char(255), 0})}, "\x01\x20",
               tvkTypePalette, {red, {0, 255, 0, 0}, blue}),
        reader("palette, all colours equally translucent", 2, 3, {palette, transparency(Bytes(4, 100))},
               "\x18", tvkTypePalette, {{255, 0, 0, 100}, {0, 255, 0, 100}, {0, 0, 255, 100}}),
        reader("palette, one colour translucent", 4, 3, {palette, transparency({char(255), 100})}, "\x01\x20",
               tvkTypePalette, {red, {0, 255, 0, 100}, blue}),
        reader("palette with alpha", 4, 3, {palette, transparency({char(255), 0, 0})}, "\x01\x20",
               tvkTypePalette, {red, {0, 255, 0, 0}, {0, 0, 255, 0}}),
        reader("RGB, one colour transparent", 8, 2, {transparency({0, 1, 0, 2, 0, 3})}, "\1\2\3\1\2\4",
               tvkTypeRgba, {{1, 2, 3, 0}, {1, 2, 4, 255}}),
        reader("RGB, 16 bits", 16, 2, {}, "\1\xFF\2\xFF\3\xFF", tvkTypeRgb, {{1, 2, 3, 255}}),
        reader("RGBA, 16 bits", 16, 6, {}, "\1\xFF\2\xFF\3\xFF\4\xFF", tvkTypeRgba, {{1, 2, 3, 4}}),
        reader("texts on both sides of the image data", withTexts(), tvkTypeGrey, {grey(0)}),
        reader("animation", animation(), tvkTypeRgba, {red, green, red}),
        reader("variant of phone apps", phoneVariant(), tvkTypeRgba, {{1, 2, 3, 255}, {255, 128, 128, 100}}),
    });

struct Loaded {
    Picture picture;
    TVK_FILEINFO info;
    short result;

    // The options run after the defaults and flags are set, so a test can add to them or replace
    // them.
    explicit Loaded(const Bytes& file, const std::function<void(TVK_LOAD_PARAMS&)>& options = {})
    {
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata;
        if (options)
            options(params);
        result = tvkLoad(MemoryFile(file).path().c_str(), &picture, &params, &info);
    }
    ~Loaded() { tvkFileInformationFree(&info); }

    Bytes block(int type) const
    {
        const _tvk_metadatentry* const entry = tvkMetadataGetConst(info.Metadata, type);
        return entry ? Bytes(reinterpret_cast<const char*>(entry->Data), size_t(entry->Size)) : Bytes("none");
    }

    std::vector<Colour> firstRow() const
    {
        std::vector<Colour> colours;
        for (int x = 0; x < picture.Width; ++x)
            colours.push_back(colourAt(picture, x, 0));
        return colours;
    }
};

// Any other program reads what is written: here libpng on its own.
TEST(Png, WritesWhatLibpngReads)
{
    for (const WriterCase& row : writerCases()) {
        if (strcmp(row.format, "png"))
            continue;
        SCOPED_TRACE("type " + std::to_string(row.type) + ", " + std::to_string(row.width) + " wide");
        const Bytes written = saved(row);
        Picture expected, found;
        paint(&expected, row.type, row.width, row.height, row.colours);
        ASSERT_TRUE(tvkAllock(&found, tvkTypeRgba, 1, row.width, row.height));
        // libpng wants the structure zeroed and its version set before the first call. The stride
        // of 0 below stands for rows without gaps.
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        ASSERT_TRUE(png_image_begin_read_from_memory(&image, written.data(), written.size()));
        image.format = PNG_FORMAT_RGBA;
        EXPECT_TRUE(png_image_finish_read(&image, nullptr, found.Data, 0, nullptr));
        EXPECT_EQ(image.warning_or_error, 0u) << image.message;
        EXPECT_EQ(difference(expected, found, 0), "");
    }
}

Bytes colourProfile()
{
    Bytes all(532, '\0');
    // Starts behind the 128 bytes of ICC header and the count of tags, which stays 0. The lines
    // below fill header fields: size, class and colour spaces, signature, and at 68 the D50 white
    // point in 16.16 fixed point, F6D6 being 0.9642.
    for (size_t i = 132; i < all.size(); ++i)  // libpng takes a profile that packs too well for a damaged one
        all[i] = char(i * i >> 3);
    all.replace(0, 4, be32(532));
    all.replace(12, 12, "mntrRGB XYZ ");
    all.replace(36, 4, "acsp");
    all.replace(68, 12, be32(0xF6D6) + be32(0x10000) + be32(0xD32D));
    return all;
}

Bytes savedWith(const TVK_BITMAP& bitmap, uint32_t flags = 0, bool keepBlocks = false)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("png"));
    params.Flags = flags;
    params.KeepExif = params.KeepXmp = keepBlocks;
    const MemoryFile target;
    EXPECT_EQ(tvkSave(target.path().c_str(), &bitmap, &params), tvkOk);
    return target.read();
}

TEST(Png, CarriesMetadata)
{
    // The block of texts is a little-endian count, then each key and value with a zero behind it:
    // 4 + 7 + 8 + 5 + 6 = 30 bytes.
    const Bytes exif("Exif\0\0MM\0*\0\0\0\10\0\0\0\0\0\0", 20),
        xmp = "<?xpacket begin='' ?>", texts("\2\0\0\0Author\0J\xC3\xBCrgen\0Poem\0Roses\0", 30);
    Picture picture;
    paint(&picture, tvkTypeRgb, 5, 4);
    picture.Comment = strdup("Said of it");
    addBlock(&picture, tvkMetaExif, exif);
    addBlock(&picture, tvkMetaXmp, xmp);
    addBlock(&picture, tvkMetaPngTexts, texts);
    addBlock(&picture, tvkMetaIcc, colourProfile());
    const Loaded all(savedWith(picture, tvkSaveKeepIcc, true));
    EXPECT_STREQ(all.picture.Comment, "Said of it");
    EXPECT_EQ(all.block(tvkMetaExif), exif);
    EXPECT_EQ(all.block(tvkMetaXmp), xmp);
    EXPECT_EQ(all.block(tvkMetaPngTexts), texts);
    EXPECT_EQ(all.block(tvkMetaIcc), colourProfile());
    EXPECT_EQ(all.picture.Xdpi, 300);
    // Without the flag and keepBlocks, none of the four blocks comes back.
    EXPECT_EQ(Loaded(savedWith(picture)).info.Metadata, nullptr);

    // Many profiles have their white point rounded otherwise than readers of PNG files expect it.
    Picture rounded;
    paint(&rounded, tvkTypeRgb, 5, 4);
    Bytes profile = colourProfile();
    // This is the last byte of the white point's third value, so D32D becomes D32C. The check
    // compares just the size and does not demand the same bytes back.
    --profile[79];
    addBlock(&rounded, tvkMetaIcc, profile);
    EXPECT_EQ(Loaded(savedWith(rounded, tvkSaveKeepIcc, true)).block(tvkMetaIcc).size(), profile.size());

    // A profile for colours says nothing about grey: the picture is written without it.
    Picture greyPicture;
    paint(&greyPicture, tvkTypeGrey, 5, 4);
    addBlock(&greyPicture, tvkMetaIcc, colourProfile());
    EXPECT_EQ(Loaded(savedWith(greyPicture, tvkSaveKeepIcc, true)).info.Metadata, nullptr);
}

// The numbers are what a browser shows.
TEST(Png, BringsLevelsOfAnotherGammaToSrgb)
{
    enum { Grey = 0, Rgb = 2, Palette = 3, Rgba = 6 };
    const auto gamma = [](uint32_t value) { return Chunk{be32Of("gAMA"), be32(value)}; };
    const Chunk linear = gamma(100000);
    // gAMA holds the exponent times 100000, so linear is 1. Octal 12 is 10, and 10 / 255 = 0.039
    // of linear light is 0.219 in sRGB, or 56. In 16 bits, 0080 becomes 6, which it could not if
    // it were first cut to its high byte, 0. Alpha is left alone, and sRGB or cICP wins over gAMA.
    // In the last two rows levels 4 and 3 both become 0, so the transparent level has to be
    // matched before the conversion.
    const struct {
        const char* what;
        int depth, type;
        std::vector<Chunk> chunks;
        Bytes row;
        Colour colour;
    } rows[] = {
        {"grey", 8, Grey, {linear}, "\12", {56, 56, 56, 255}},
        {"few greys", 2, Grey, {linear}, "\100", {156, 156, 156, 255}},
        {"dark in 16 bits", 16, Rgb, {linear}, Bytes("\0\200\1\1\0\0", 6), {6, 13, 0, 255}},
        {"with alpha", 8, Rgba, {linear}, "\12\1\377\12", {56, 13, 255, 10}},
        {"palette", 8, Palette, {linear, {be32Of("PLTE"), "\12\1\377"}}, Bytes(1, '\0'), {56, 13, 255, 255}},
        {"nearly as usual", 8, Grey, {gamma(45000)}, "\12", {10, 10, 10, 255}},
        {"called sRGB", 8, Grey, {linear, {be32Of("sRGB"), Bytes(1, '\0')}}, "\12", {10, 10, 10, 255}},
        {"code points of sRGB",
         8,
         Rgb,
         {linear, {be32Of("cICP"), Bytes("\1\15\0\1", 4)}},
         "\12\12\12",
         {10, 10, 10, 255}},
        {"transparent", 8, Grey, {gamma(35000), transparency(Bytes("\0\4", 2))}, "\4", {0, 0, 0, 0}},
        {"as dark, but opaque",
         8,
         Grey,
         {gamma(35000), transparency(Bytes("\0\4", 2))},
         "\3",
         {0, 0, 0, 255}},
    };
    for (const auto& row : rows) {
        std::vector<Chunk> chunks = row.chunks;
        chunks.insert(chunks.begin(), header(1, row.depth, row.type));
        chunks.push_back({be32Of("IDAT"), packed(Bytes(1, '\0') + row.row)});
        chunks.push_back(end);
        const Loaded loaded(file(chunks));
        EXPECT_EQ(loaded.result, tvkOk) << row.what;
        EXPECT_EQ(colourAt(loaded.picture, 0, 0), row.colour) << row.what;
    }
}

TEST(Png, MakesAProfileOfPrimariesInNumbers)
{
    const auto load = [](uint32_t greenX, uint32_t greenY) {
        // White, red, green and blue as x and y times 100000. The values other than green are
        // those of sRGB, so green alone decides.
        const Bytes colours = be32(31270) + be32(32900) + be32(64000) + be32(33000) + be32(greenX) +
                              be32(greenY) + be32(15000) + be32(6000);
        return Loaded(file({header(1, 8, 2),
                            {be32Of("gAMA"), be32(45455)},
                            {be32Of("cHRM"), colours},
                            {be32Of("IDAT"), packed(Bytes("\0\1\2\3", 4))},
                            end}));
    };
    EXPECT_FALSE(tvkHasIccProfile(load(30000, 60000).info.Metadata)) << "sRGB";
    EXPECT_TRUE(tvkHasIccProfile(load(21000, 71000).info.Metadata));

    const Chunk displayP3 = {be32Of("cICP"), Bytes("\14\15\0\1", 4)},
                pixel = {be32Of("IDAT"), packed(Bytes("\0\1\2\3", 4))};
    EXPECT_TRUE(tvkHasIccProfile(Loaded(file({header(1, 8, 2), displayP3, pixel, end})).info.Metadata));
}

TEST(Png, KeepsTransparency)
{
    for (const int type : {tvkTypeGrey, tvkTypePalette}) {
        Picture picture;
        paint(&picture, type, 47, 33, 17);
        picture.TransparentIndex = 3;
        const Loaded oneColour(savedWith(picture));
        EXPECT_EQ(oneColour.picture.TransparentIndex, 3);
        EXPECT_EQ(difference(picture, oneColour.picture, 0), "");
        if (type == tvkTypeGrey)
            continue;
        picture.TransparentIndex = -1;
        picture.ColorMap[tvkColorMapHasAlpha] = 1;
        // Alpha values stand behind the 3 * 256 bytes of colours. The 17 entries run from 0 to 16
        // * 15 = 240, which fits a byte.
        for (int i = 0; i < 17; ++i)
            picture.ColorMap[768 + i] = (unsigned char)(i * 15);
        EXPECT_EQ(difference(picture, Loaded(savedWith(picture)).picture, 0), "");
    }
}

TEST(Png, FindsTextsOnBothSidesOfTheImageData)
{
    const Loaded loaded(withTexts());
    ASSERT_EQ(loaded.result, tvkOk);
    // Both titles are kept, in the order of the file. The comment, the IPTC profile and the cut
    // text are not among the 3 counted.
    EXPECT_EQ(loaded.block(tvkMetaPngTexts), Bytes("\3\0\0\0Title\0Before\0Title\0Behind\0Unknown\0x\0", 40));
    EXPECT_EQ(loaded.block(tvkMetaIptc), Bytes("Photoshop 3.0\0008BIM", 18));
    // Bare IPTC records are wrapped in a resource: type 0404, an empty name, length 3, the three
    // bytes and one zero to make the length even. That adds 12 bytes to the 18 above.
    EXPECT_EQ(Loaded(withTexts("3\n1c0200")).block(tvkMetaIptc),
              Bytes("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0\3\x1C\2\0\0", 30));
    EXPECT_EQ(loaded.block(tvkMetaExif).substr(0, 8), Bytes("Exif\0\0II", 8));
    EXPECT_STREQ(loaded.picture.Comment, "Said of it");
    ASSERT_EQ(loaded.info.InfoCount, 1);
    EXPECT_STREQ(loaded.info.Infos[0], "Title: Behind");

    TVK_FILEINFO info;
    const MemoryFile onDisk(withTexts());
    // The comment stands behind the image data, so a request for information alone must read that
    // far as well.
    ASSERT_EQ(tvkFileInformation(onDisk.path().c_str(), -1, tvkLoadComments | tvkLoadMetadata, &info), tvkOk);
    EXPECT_STREQ(info.Comment, "Said of it");
    tvkFileInformationFree(&info);
}

// As ImageMagick, GIMP and exiftool write them.
TEST(Png, FindsExifAndXmpInHexadecimalTexts)
{
    const Bytes exif("Exif\0\0MM\0*\0\0\0\10\0\0\0\0\0\0", 20), own("II*\0\10\0\0\0\0\0\0\0\0\0", 14);
    const Bytes xmp = "<x:xmpmeta/>", marker = "http://ns.adobe.com/xap/1.0/" + Bytes(1, '\0') + xmp;
    const auto profile = [](const char* kind, const Bytes& data) {
        Bytes digits;
        // unsigned matters, because a plain char of 80 hexadecimal or more may be negative, and
        // its shift would index in front of the digits.
        for (const unsigned char byte : data) {
            digits += "0123456789abcdef"[byte >> 4];
            digits += "0123456789abcdef"[byte & 15];
        }
        return text(Bytes("Raw profile type ") + kind,
                    Bytes("\n") + kind + "\n  " + std::to_string(data.size()) + "\n" + digits + "\n");
    };
    // APP1 is used for EXIF and XMP alike, so the start of the data has to tell which it is. An
    // eXIf chunk wins over a text; it lacks the leading Exif and two zeros, which the loaded block
    // has.
    const struct {
        const char* what;
        std::vector<Chunk> chunks;
        Bytes exif, xmp;
    } cases[] = {
        {"EXIF", {profile("exif", exif)}, exif, "none"},
        {"segments", {profile("APP1", marker), profile("APP1", exif)}, exif, xmp},
        {"XMP", {profile("xmp", xmp)}, "none", xmp},
        {"beside a chunk",
         {profile("exif", exif), {be32Of("eXIf"), own}},
         Bytes("Exif\0\0", 6) + own,
         "none"},
    };
    for (const auto& row : cases)
        for (const bool isBehind : {false, true}) {
            SCOPED_TRACE(row.what);
            std::vector<Chunk> chunks = {header(1, 8, 0), {be32Of("IDAT"), packed(Bytes(2, '\0'))}, end};
            // isBehind adds 0 or 1, which puts the texts in front of the image data or between it
            // and the end.
            chunks.insert(chunks.begin() + 1 + isBehind, row.chunks.begin(), row.chunks.end());
            const Loaded loaded(file(chunks));
            EXPECT_EQ(loaded.block(tvkMetaExif), row.exif);
            EXPECT_EQ(loaded.block(tvkMetaXmp), row.xmp);
        }
}

TEST(Png, ComposesAnimations)
{
    // Page 1 draws blue of alpha 128 over green, which leaves 127 of green and 128 of blue, and a
    // clear pixel over red, then restores both. Page 2 replaces the first pixel by haze and clears
    // it afterwards, which shows on page 3, where the last pixel turns green. Page 4 blends haze
    // over the clear pixel and page 5 over haze: 128 + 128 * 127 / 255 = 192.
    const std::vector<Colour> pages[] = {{red, green, red},    {red, {0, 127, 128, 255}, red},
                                         {haze, green, red},   {clear, green, green},
                                         {haze, green, green}, {{0, 0, 255, 192}, green, green}};
    for (int page = 0; page < 6; ++page) {
        SCOPED_TRACE("page " + std::to_string(page));
        const Loaded loaded(animation(), [&](TVK_LOAD_PARAMS& params) { params.ImageWanted = page; });
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(loaded.info.NumberOfImages, 6);
        EXPECT_EQ(loaded.firstRow(), pages[page]);
    }
    const Loaded behind(animation(), [](TVK_LOAD_PARAMS& params) { params.ImageWanted = 6; });
    EXPECT_EQ(behind.result, tvkReadError);
    // A wanted width makes the loader take the picture in front of the animation, three hazy
    // pixels, and count it as the one image.
    const Loaded thumbnail(animation(), [](TVK_LOAD_PARAMS& params) { params.WantedWidth = 100; });
    EXPECT_EQ(thumbnail.info.NumberOfImages, 1);
    EXPECT_EQ(thumbnail.firstRow(), (std::vector<Colour>{haze, haze, haze}));
}

// As the readers of all the formats do that carry PNG files inside.
TEST(Png, ReadsAPictureInsideAnotherFile)
{
    // The picture starts at 3 and has foreign bytes behind it, so positions must count from where
    // the stream stands. The outer file's 7 images must not be replaced by the 6 frames; the hazy
    // pixel comes from the picture in front of them.
    const Bytes bytes = "abc" + animation() + "def";
    const MemoryStream stream(bytes.data(), bytes.size());
    tvkStreamSeekFromCurrent(stream, 3);
    Picture found;
    TVK_FILEINFO info = {};
    _ld_fileio context = {};
    context.Bitmap = &found;
    context.Info = &info;
    context.NumberOfImages = 7;
    ASSERT_EQ(LoadPngData(stream, &context, "Album"), tvkOk);
    EXPECT_STREQ(info.Description, "Album");
    EXPECT_EQ(context.NumberOfImages, 7);
    EXPECT_EQ(colourAt(found, 0, 0), haze);
}

TEST(Png, KeepsTheRowsInFrontOfDamage)
{
    Picture whole;
    paint(&whole, tvkTypeRgb, 47, 33);
    // Level 0 packs nothing, so half of the bytes hold nearly half of the rows. A row takes 1 + 47
    // * 3 = 142 bytes and 33 take 4686; the 13 rows up to number 12 need 1846, well inside the
    // first half.
    Bytes bytes = saved(writer(tvkTypeRgb, level(0)));
    bytes.resize(bytes.size() / 2);
    EXPECT_EQ(Loaded(bytes).result, tvkReadError);
    const Loaded part(bytes, [](TVK_LOAD_PARAMS& params) { params.Flags |= tvkLoadDamaged; });
    ASSERT_EQ(part.result, tvkOk);
    EXPECT_TRUE(part.info.PictureFlags & tvkPictureIncomplete);
    EXPECT_EQ(colourAt(part.picture, 46, 12), colourAt(whole, 46, 12));
}

TEST(Png, PutsTransparentPicturesOnWhiteWhenAsked)
{
    // Black with alpha 128 on white gives 255 * 127 / 255 = 127, and red in the palette gets 127
    // in green and blue. Grey with alpha keeps its alpha even though both options are set.
    const ReaderCase pictures[] = {
        reader("RGBA", 8, 6, {}, Bytes("\0\0\0\200\1\2\3\377", 8), tvkTypeRgb, {grey(127), {1, 2, 3, 255}}),
        reader("palette", 8, 3, {palette, transparency({char(128)})}, Bytes(1, '\0'), tvkTypePalette,
               {{255, 127, 127, 255}}),
        reader("grey stays as it is", 8, 4, {}, "\1\200", tvkTypeRgba, {grey(1, 128)}),
    };
    for (const ReaderCase& row : pictures) {
        SCOPED_TRACE(row.what);
        const Loaded loaded(row.file, [](TVK_LOAD_PARAMS& params) {
            params.PngComposeWithAlpha = params.PngComposeWithTransparency = 1;
        });
        EXPECT_EQ(loaded.picture.Type, row.type);
        EXPECT_EQ(loaded.firstRow(), row.pixels);
    }
}

}  // namespace
