// Dumps of the Commodore 64's bitmap screen. The programs differ only in the size of the file, the load
// address in its first two bytes, and where they put the blocks.
#include <algorithm>

#include "libtvk/formats-special/homecomputer/screenmemory.h"

namespace {

// A dump is recognised by its row's name, its exact size and its load address, which together
// select a Variant. The variant's C64_DATA tells LoadC64 where the bitmap and colours lie, so one
// drawing routine serves all the programs. dumpRow builds the table rows for plain dumps, whose
// loader loadDump reads the whole file. packed makes loaders that first unpack the runs and then
// draw with a fixed layout. In both cases the buffer is enlarged to the layout's end before
// LoadC64 indexes it without checks.
const uint32_t C64Palette[] = {0x000000, 0xFFFFFF, 0x68372B, 0x70A4B2, 0x6F3D86, 0x588D43,
                               0x352879, 0xB8C76F, 0x6F4F25, 0x433900, 0x9A6759, 0x444444,
                               0x6C6C6C, 0x9AD284, 0x6C5EB5, 0x959595};
// The screen has 40 x 25 cells of 8 x 8 pixels: 1000 cells with 8 bitmap bytes each.
const int bitmapBytes = 8000, cellCount = 1000;
// Must stay -1: C64_DATA::end() adds block lengths to it and counts on the sum staying below the
// end of the bitmap.
const int none = -1;

enum class Mode {
    Multicolour,   // pairs of bits: the background, the two colours of the screen RAM, the colour RAM
    OneColourRam,  // the same, with one byte as the colour RAM of all cells
    Hires,         // a bit picks one of the screen RAM's two colours
    WhiteOnBlack,
    BlackOnWhite,
};

// Offsets of the blocks.
struct C64_DATA {
    Mode mode;
    int bitmap, screen = none, colourRam = none;
    int background = none;  // black if absent

    // The least number of bytes that holds all the blocks. An absent screen gives -1 + 1000 = 999
    // and an absent background 0, so neither can exceed the bitmap's end. For koala the largest is
    // the background, 10002 + 1 = 10003.
    size_t end() const
    {
        const int colourBytes = mode == Mode::Multicolour ? cellCount : 1;
        return size_t(
            std::max({bitmap + bitmapBytes, screen + cellCount, colourRam + colourBytes, background + 1}));
    }
};

constexpr C64_DATA multicolour(int bitmap, int screen, int colourRam, int background)
{
    return {Mode::Multicolour, bitmap, screen, colourRam, background};
}
// Leaves the colour RAM and background at `none`; LoadC64 does not read them in this mode.
constexpr C64_DATA hires(int bitmap, int screen)
{
    return {Mode::Hires, bitmap, screen};
}

// One accepted kind of dump. Any of the sizes may go with any of the addresses; where the pairing
// or the layout differs, a name has several entries, as "ocp" and "dd" do.
struct Variant {
    const char* name;  // of its row in the format table
    const char* description;
    std::vector<int> sizes, addresses;
    C64_DATA layout;
};

// Offsets count from the start of the file, so the two bytes of the load address come before the
// bitmap at 2.
constexpr C64_DATA koala = multicolour(2, 8002, 9002, 10002), plainBitmap = {Mode::WhiteOnBlack, 2};

const std::vector<int> koalaSizes = {10003, 10006, 10008},
                       koalaAddresses = {0x0000, 0x2000, 0x4000, 0x4400, 0x6000};

// Searched from the top, and the first entry that fits wins. When adding one, keep layout.end() in
// mind: what lies beyond the file is drawn from zeros.
const Variant variants[] = {
    {"koa", "Koala Paint", koalaSizes, koalaAddresses, koala},
    {"rpm", "RunPaint Multicolor", koalaSizes, koalaAddresses, koala},
    {"cipt", "InterPaint Multicolor", koalaSizes, koalaAddresses, koala},
    {"a64", "Artist 64", {10242}, {0x4000}, multicolour(2, 8194, 9218, 10241)},
    {"p64", "Picasso 64", {10050}, {0x1800}, multicolour(2050, 1026, 2, 2049)},
    {"sar", "Saracen Paint", {10018, 10219}, {0x7800}, multicolour(1026, 2, 9218, 1010)},
    {"drz", "Draz Paint", {10051}, {0x5800}, multicolour(2050, 1026, 2, 10050)},
    {"vid", "Vidcom 64", {10050}, {0x5800}, multicolour(2050, 1026, 2, 2026)},
    {"cdu", "CDU Paint", {10277}, {0x7EEF}, multicolour(275, 8275, 9275, 10275)},
    {"fpt", "FacePainter", {10004}, {0x4000}, koala},
    {"dol", "DolphinEd", {10242}, {0x5800}, multicolour(2050, 1026, 2, 2026)},
    {"cwg", "CreateWithGarfield", {10007}, {0x8000}, koala},
    {"che", "Cheese", {20482}, {0x8000}, multicolour(2, 16898, 18434, 20479)},
    {"pi", "Blazing Paddles", {10242}, {0xA000}, multicolour(2, 8194, 9218, 8066)},
    {"cism", "Image System (Multicolor)", {10218}, {0x3C00}, multicolour(1026, 9218, 2, 9217)},
    {"rp", "Rainbow Painter", {10242}, {0x5C00}, multicolour(1026, 2, 9218, none)},
    {"mil", "Micro Illustrator Uncompressed", {10022}, {0x18DC}, multicolour(2022, 22, 1022, 0)},
    {"pmg", "Paint Magic", {9332}, {0x3F8E}, {Mode::OneColourRam, 116, 8308, 8119, 8116}},
    {"gig", "GigaPaint Multi", {10003}, {0x6000}, koala},
    {"hed", "Hi-Eddi", {9218}, {0x2000}, hires(2, 8194)},
    {"cish", "Image System (Hires)", {9194}, {0x4000}, hires(2, 8194)},
    {"ciph", "Interpaint (Hires)", {9002}, {0x4000}, hires(2, 8002)},
    {"gih", "GigaPaint Hi-res", {8002}, {0x6000}, {Mode::BlackOnWhite, 2}},
    {"ocp", "Art Studio", {9003, 9009}, {0x2000}, hires(2, 8002)},
    {"ocp", "Advanced Art Studio", {10018}, {0x2000}, multicolour(2, 8002, 9018, 9003)},
    {"dd", "Doodle C64", {9026, 9218}, {0x1C00, 0x5C00}, hires(1026, 2)},
    {"dd", "Doodle C64", {9344}, {0x5C00}, hires(1026, 2)},
    {"mon", "Mono Magic", {8194}, {0x2000}, plainBitmap},
    {"gcd", "Gigacad Hires", {8194}, {0x2000}, plainBitmap},
    {"fgs", "Fun Graphics Machine Hires", {8002}, {0x2000}, plainBitmap},
    {"hir", "Hires C64", {8002}, {0x2000}, plainBitmap},
};

// `data` must be at least layout.end() bytes long.
short LoadC64(const _tvk_iostream_* stream, _ld_fileio* context, const uint8_t* data, const C64_DATA& layout,
              const char* description)
{
    // These modes have no colour blocks, so the bitmap goes straight to readCells as one bit per
    // pixel.
    if (layout.mode == Mode::WhiteOnBlack || layout.mode == Mode::BlackOnWhite) {
        Raster raster(description, 320, 200, 1);
        if (layout.mode == Mode::BlackOnWhite)
            raster.invert();
        return readCells(stream, context, raster, data + layout.bitmap, bitmapBytes);
    }
    Raster raster(description, 320, 200, 4, 1, FlagBytePerPixel);
    raster.setColours(C64Palette, 16);
    // The whole byte is taken here; its upper half is masked off when the pixel is written.
    const int background = layout.background == none ? 0 : data[layout.background];
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        // Walks the 40 cells of the row that holds line y: for y = 19 these are cells 80 to 119.
        for (int cell = y / 8 * 40, end = cell + 40; cell < end; ++cell, row += 8) {
            const int bits = data[layout.bitmap + cell * 8 + y % 8], screen = data[layout.screen + cell];
            if (layout.mode == Mode::Hires) {
                drawBits(row, bits, screen);
                continue;
            }
            // With a single colour byte, all cells must use index 0; `cell` would run past the
            // block.
            const int own = data[layout.colourRam + (layout.mode == Mode::Multicolour ? cell : 0)];
            // Indexed by the pair of bits, 0 to 3. The second and third come from the upper and
            // lower half of the screen byte; the final & 15 reduces `screen` to its lower half.
            const int colours[] = {background, screen >> 4, screen, own};
            // Each pair covers two pixels, as x & 6 drops the lowest bit: x = 2 and x = 3 both
            // shift by 4. The bits 00 01 10 11 thus draw the four colours in order, two pixels
            // each.
            for (int x = 0; x < 8; ++x)
                row[x] = uint8_t(colours[bits >> (6 - (x & 6)) & 3] & 15);
        }
        return true;
    });
}

bool contains(const std::vector<int>& values, int64_t value)
{
    return std::find(values.begin(), values.end(), value) != values.end();
}

// Finds the variant for a row of the format table. Name and size are compared first, so the file
// is read only when both fit.
short loadDump(_tvk_iostream_* stream, _ld_fileio* context, const char* name)
{
    for (const Variant& variant : variants) {
        if (strcmp(variant.name, name) || !contains(variant.sizes, stream->Size))
            continue;
        // An earlier entry may already have read the stream, so each attempt starts again from the
        // beginning.
        seekTo(stream, 0);
        ByteReader file(stream);
        // A size that differs from the stream's means that not everything could be read. le16()
        // also moves past the address, which is why the copy below returns to 0.
        if (int64_t(file.size()) != stream->Size || !contains(variant.addresses, file.le16()))
            continue;
        // The shorter Saracen files end inside their colour RAM.
        std::vector<uint8_t> data(std::max(file.size(), variant.layout.end()));
        file.at(0).copy(data.data(), data.size());
        return LoadC64(stream, context, data.data(), variant.layout, variant.description);
    }
    return tvkNotRecognised;
}

// The name is both the row's key and the key into `variants`; a row without an entry there never
// recognises a file. Only the pointer is captured, so pass a string literal.
_tvk_format dumpRow(const char* name, const char* description, const char* extensions)
{
    return formatRow(name, description, extensions)
        .exactSize()
        .reads(
            [name](_tvk_iostream_* stream, _ld_fileio* context) { return loadDump(stream, context, name); });
}

// The layout's offsets are relative to the unpacked data, which exclude the load address.
tvkLoadFunction packed(const char* description, int escape, Run run, C64_DATA layout)
{
    // Captures by value, since the loader outlives the call that makes it.
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        const size_t size = layout.end();
        // Starts behind the load address, so the offsets are 2 lower than in the plain dumps:
        // koala's 8002 is 8000 here.
        ByteReader in = pixelData(stream, context, 2);
        std::vector<uint8_t> data = unpackRuns(in, size, escape, run);
        giveBack(stream, in);
        // Runs that end early leave fewer bytes; the zeros added here meet LoadC64's demand for
        // layout.end() bytes.
        data.resize(size);
        // The picture is drawn even if the input was cut short; the cut only affects the result
        // returned.
        return unlessCut(LoadC64(stream, context, data.data(), layout, description), in.cut());
    };
}

}  // namespace

// The names must match those in `variants`. The two-byte signatures of the compressed formats are
// load addresses, low byte first, such as 0x6000 for "\0\x60"; so little evidence is why they are
// marked weak.
extern const FormatRows c64ScreenFormats = {
    dumpRow("koa", "Koala Paint", "koa,kla"),
    dumpRow("rpm", "RunPaint (Multicolor)", "rpm"),
    dumpRow("cipt", "InterPaint (Multicolor)", "ipt"),
    dumpRow("a64", "Artist 64", "a64"),
    dumpRow("p64", "Picasso 64", "p64"),
    dumpRow("sar", "Saracen Paint", "sar"),
    dumpRow("drz", "Draz Paint", "drz"),
    dumpRow("vid", "Vidcom 64", "vid"),
    dumpRow("cdu", "CDU Paint", "cdu"),
    dumpRow("fpt", "Face Painter", "fpt"),
    dumpRow("dol", "DolphinEd", "dol"),
    dumpRow("cwg", "CreateWithGarfield", "cwg"),
    dumpRow("che", "Cheese", "che"),
    dumpRow("pi", "Blazing Paddles", "pi"),
    dumpRow("cism", "Image System (Multicolor)", "ism"),
    dumpRow("rp", "Rainbow Painter", "rp"),
    dumpRow("mil", "Micro Illustrator Uncompressed", "mil"),
    dumpRow("pmg", "Paint Magic", "pmg"),
    dumpRow("gig", "GigaPaint Multi", "gig").byContent(),
    dumpRow("hed", "Hi-Eddi", "hed"),
    dumpRow("cish", "Image System (Hires)", "ish"),
    dumpRow("ciph", "InterPaint (Hires)", "iph"),
    dumpRow("gih", "GigaPaint Hi-res", "gih"),
    dumpRow("ocp", "Advanced Art Studio", "ocp,art,pic"),
    dumpRow("dd", "Doodle C64", "dd"),
    dumpRow("mon", "Mono Magic", "mon"),
    dumpRow("gcd", "Gigacad (Hires)", "gcd"),
    dumpRow("fgs", "Fun Graphics Machine Hires", "fgs"),
    dumpRow("hir", "Hires C64", "hir,hbm"),
    formatRow("gg", "Koala Paint (Compressed)", "gg")
        .signature("\0\x60")
        .weak()
        .reads(packed("Koala Paint (Compressed)", 0xFE, Run::ValueCount, multicolour(0, 8000, 9000, 10000))),
    formatRow("jj", "Doodle C64 (Compressed)", "jj")
        .signature("\0\x5C")
        .weak()
        .reads(packed("Doodle C64 (Compressed)", 0xFE, Run::ValueCount, hires(1024, 0))),
    formatRow("ami", "Amica Paint", "ami,[b]")
        .signature("\0\x40")
        .weak()
        .reads(packed("Amica Paint", 0xC2, Run::CountValue, multicolour(0, 8000, 9000, 10000))),
};
