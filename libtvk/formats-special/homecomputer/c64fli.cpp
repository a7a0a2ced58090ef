// Commodore 64 pictures that switch to another screen RAM on every line (FLI), and those that also alternate
// between two frames (IFLI).
#include "libtvk/formats-special/homecomputer/screenmemory.h"

namespace {

// Draws C64 bitmaps whose cells take their colours from eight screen RAMs, one for each line of a
// cell. LoadBigFli tells the kinds apart by the first bytes, gathers the blocks in FLI_DATA and
// lets LoadFliData draw them with indexed colours. LoadGunPaint and LoadFunPainter pass a memory
// image and the offsets of its blocks to LoadIfliData, which mixes two frames into 24-bit colours.
// Both ways number the cells in rows of 40 and keep the 8 bitmap bytes of a cell together.
const uint32_t FliPalette[] = {0x000000, 0xFFFFFF, 0x880000, 0xAAFFEE, 0xCC44CC, 0x00CC55,
                               0x0000AA, 0xEEEE77, 0xDD8855, 0x664400, 0xFF7777, 0x333333,
                               0x777777, 0xAAFF66, 0x0088FF, 0xBBBBBB};
const uint32_t IfliPalette[] = {0x000000, 0xF0F0F0, 0xF00000, 0x00F0F0, 0xF000F0, 0x00F000,
                                0x0000F0, 0xF0F000, 0xF06000, 0xA04000, 0xF07070, 0x505050,
                                0x808080, 0x90F090, 0x9090F0, 0xB0B0B0};

// The video chip has no time to fetch the colours of the first cells of a line, so these are fixed.
const int blindCells = 3, blindScreen = 0xFF, blindColourRam = 9;

enum class FliMode { Fli, Afli, Bfli };

// A big (BFLI) picture has twice as many cells; its colour RAM wraps around.
struct FLI_DATA {
    uint8_t BitmapBytes[16000];
    uint8_t Screens[8][2048];
    uint8_t ColorRam[1024];
    // One colour per line, starting at index 6, so 200 lines end at 205. They stay 0 if the file
    // has none.
    uint8_t Backgrounds[256];
};

int pairColour(int bits, int pair, int background, int screen, int colourRam)
{
    // Each bit pair chooses a source: 0 the background, 1 the high and 2 the low half of the
    // screen byte, 3 the colour RAM. Pair 0 is the leftmost, so bits 0x1B use the four in this
    // order.
    const int colours[] = {background, screen >> 4, screen, colourRam};
    return colours[bits >> (6 - 2 * pair) & 3] & 15;
}

short LoadFliData(const _tvk_iostream_* stream, _ld_fileio* context, FliMode mode, const FLI_DATA& data)
{
    const char* const names[] = {"FLI", "AFLI", "BFLI"};
    Raster raster(names[int(mode)], 320, mode == FliMode::Bfli ? 400 : 200, 4, 1, FlagBytePerPixel);
    raster.setColours(FliPalette, 16);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        const int background = mode == FliMode::Fli ? data.Backgrounds[6 + y] : 0;
        for (int column = 0; column < 40; ++column, row += 8) {
            const int cell = y / 8 * 40 + column, bits = data.BitmapBytes[cell * 8 + y % 8];
            const int screen = column < blindCells ? blindScreen : data.Screens[y % 8][cell];
            // The last cell of a big picture, 1999, wraps to colour 975.
            const int colourRam = column < blindCells ? blindColourRam : data.ColorRam[cell % 1024];
            if (mode == FliMode::Afli)
                drawBits(row, bits, screen);
            else
                for (int x = 0; x < 8; ++x)
                    row[x] = uint8_t(pairColour(bits, x / 2, background, screen, colourRam));
        }
        return true;
    });
}

void readUpperHalf(ByteReader& in, FLI_DATA& data)
{
    for (uint8_t* const screen : data.Screens)
        in.copy(screen, 1024);
    in.copy(data.BitmapBytes, 8000);
}

// In each block, the first 24 cells of the lower half are stored last.
void readLowerHalf(ByteReader& in, FLI_DATA& data)
{
    const size_t wrapped = 24;
    // The upper bitmap fills 8000 bytes of an 8192-byte block; this skips the rest.
    in.skip(8 * wrapped);
    for (uint8_t* const screen : data.Screens) {
        in.copy(screen + 1024, 1000 - wrapped);
        in.skip(wrapped);
        // These are cells 1000 to 1023. They replace the 24 spare bytes that readUpperHalf copied
        // to the same place, so the upper half must be read first.
        in.copy(screen + 1000, wrapped);
    }
    in.copy(data.BitmapBytes + 8192, 8000 - 8 * wrapped);
    in.skip(8 * wrapped);
    in.copy(data.BitmapBytes + 8000, 8 * wrapped);
}

short LoadBigFli(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The length of a big picture, the longest kind: 3 bytes, 1024 of colour RAM, 16192 for the
    // upper half and 16576 for the lower.
    ByteReader in(stream, 33795);
    const auto data = std::make_unique<FLI_DATA>();
    FliMode mode = FliMode::Fli;
    if (in.accept("\xFF\x3B"
                  "b")) {
        mode = FliMode::Bfli;
    } else if (in.accept("\0\x40")) {
        mode = FliMode::Afli;
    } else {
        const bool hasBackgrounds = in.accept("\0\x3B");
        // 17474 is 2 + 256 + 1024 + 8192 + 8000 bytes; without the backgrounds it is 17218. Up to
        // 2048 further bytes are accepted.
        const int64_t surplus = stream->Size - (hasBackgrounds ? 17474 : 17218);
        if (!(hasBackgrounds || in.accept("\0\x3C")) || surplus < 0 || surplus > 2048)
            return tvkNotRecognised;
        in.copy(data->Backgrounds, hasBackgrounds ? 256 : 0);
    }
    in.copy(data->ColorRam, mode == FliMode::Afli ? 0 : 1024);
    readUpperHalf(in, *data);
    if (mode == FliMode::Bfli)
        readLowerHalf(in, *data);
    if (in.cut())
        return tvkNotRecognised;
    giveBack(stream, in);
    return LoadFliData(stream, context, mode, *data);
}

// Offsets of the blocks of an interlaced picture, and where the last one ends.
struct IfliLayout {
    int bitmaps[2], screens[2], colourRam;
    size_t size;
};

// The second frame is shifted one pixel to the right; the two frames are averaged, as the eye would.
short LoadIfliData(const _tvk_iostream_* stream, _ld_fileio* context, const char* description,
                   std::vector<uint8_t> data, const IfliLayout& layout)
{
    // This has to be noted before the resize, which fills missing bytes with zeros and hides that
    // the data was short.
    const bool cut = data.size() < layout.size;
    data.resize(layout.size);
    const uint8_t* const memory = data.data();
    const auto colour = [&](int frame, int x, int y) {
        const int cell = y / 8 * 40 + x / 8, bits = memory[layout.bitmaps[frame] + cell * 8 + y % 8];
        const int screen = memory[layout.screens[frame] + y % 8 * 1024 + cell];
        return IfliPalette[pairColour(bits, x % 8 / 2, 0, screen, memory[layout.colourRam + cell])];
    };
    Raster raster(description, 320, 200, 24);
    const short result = makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (int x = 0; x < 320; ++x) {
            // The first column has no pixel from the shifted frame and is averaged with black.
            // Elsewhere 0xF0 and 0x50 in a channel give 0xA0.
            const uint32_t first = colour(0, x, y), second = x > 0 ? colour(1, x - 1, y) : 0;
            for (const int shift : {16, 8, 0})
                *row++ = uint8_t(((first >> shift & 255) + (second >> shift & 255)) / 2);
        }
        return true;
    });
    return unlessCut(result, cut);
}

std::vector<uint8_t> nextBytes(const ByteReader& in, size_t most)
{
    return {in.data(), in.data() + std::min(in.left(), most)};
}

short LoadGunPaint(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The second frame starts 1024 bytes after the colour RAM: 16384 + 1024 = 17408. Its screens
    // take 8192 bytes and its bitmap 8000, which gives the end, 33600.
    const IfliLayout layout = {{8192, 25600}, {0, 17408}, 16384, 33600};
    ByteReader in(stream, 2 + layout.size);
    if (in.le16() != 0x4000)
        return tvkNotRecognised;
    return LoadIfliData(stream, context, "IFLI", nextBytes(in, layout.size), layout);
}

short LoadFunPainter(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Here the colour RAM takes only its 1000 used bytes, so the second frame starts 24 bytes
    // earlier than in GunPaint files.
    const IfliLayout layout = {{8192, 25576}, {0, 17384}, 16384, 33576};
    ByteReader in(stream);
    // The signature ends at byte 16. A flag and the escape byte follow, so the data starts at 18;
    // the escape matters only if the flag is not 0.
    const int packed = in.at(16).u8(), escape = in.u8();
    return LoadIfliData(
        stream, context, "Fun Painter II",
        packed ? unpackRuns(in, layout.size, escape, Run::CountValue) : nextBytes(in, layout.size), layout);
}

}  // namespace

// The GunPaint signature at 1002 is at 1000 in memory, after the two address bytes: it lies in the
// 24 bytes that the first screen's 1000 cells leave free.
extern const FormatRows c64FliFormats = {
    formatRow("bfli", "BFLI", "bfl,bfli,fli,flp,afl").weak().reads(LoadBigFli),
    formatRow("gun", "GunPaint", "gun,ifl").signature("GUNPAINT (JZ) ", 1002).reads(LoadGunPaint),
    formatRow("fp2", "Fun Painter II", "fp2,fun")
        .signature("\xF0\x3F"
                   "FUNPAINT (MT) ")
        .reads(LoadFunPainter)
        .byContent(),
};
