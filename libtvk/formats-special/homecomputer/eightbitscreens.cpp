// Screen dumps of the ZX Spectrum, MSX, Amstrad CPC, TRS-80 and Oric.
#include <algorithm>

#include "libtvk/formats-special/homecomputer/screenmemory.h"

namespace {

// These loaders map each machine's video memory to rows of pixels. They check the file size or a
// header, find the start of the screen data, and then compute for each line y which bytes hold it.
// The Spectrum, MSX and CPC loaders do this in a callback for makeRows, as their lines are not
// stored in order. The TRS-80 and Oric store lines one after another, so these use readStoredRows,
// with drawOricLine decoding the Oric's. The table at the end sets the variants of the Spectrum
// files and the signatures.
const uint32_t ZxPalette[] = {0x000000, 0x0000BF, 0xBF0000, 0xBF00BF, 0x00BF00, 0x00BFBF, 0xBFBF00, 0xBFBFBF,
                              0x000000, 0x0000FF, 0xFF0000, 0xFF00FF, 0x00FF00, 0x00FFFF, 0xFFFF00, 0xFFFFFF};
const uint32_t MsxPalette[] = {0x000000, 0x000000, 0x20C020, 0x60E060, 0x2020E0, 0x4060E0,
                               0xA02020, 0x40C0E0, 0xE02020, 0xE06060, 0xC0C020, 0xC0C080,
                               0x208020, 0xC040A0, 0xA0A0A0, 0xE0E0E0};
const uint32_t CpcPalette[] = {0x00007F, 0xFFFF00, 0x00FFFF, 0xFF0000, 0xFFFFFF, 0x000000,
                               0x0000FF, 0xFF00FF, 0x007F7F, 0x7F7F00, 0x7F7FFF, 0xFF7F7F,
                               0x00FF00, 0x7FFF7F, 0x000000, 0x000000};
const uint32_t OricPalette[] = {0x000000, 0xFF0000, 0x00FF00, 0xFFFF00,
                                0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};

struct ZxFile {
    const char* description;
    // The size must match exactly; offset is where the 6912 bytes of screen begin, such as 17 in a
    // file of 6929 bytes.
    int size, offset;
    bool showsBright;
};

// The lines within each third of the screen are interleaved. Each cell has an ink and a paper colour.
short LoadZ80scrData(_tvk_iostream_* stream, _ld_fileio* context, const ZxFile& file)
{
    const int bitmapBytes = 6144;
    if (stream->Size != file.size)
        return tvkNotRecognised;
    ByteReader in = pixelData(stream, context, file.offset);
    // 6144 bytes of bitmap are followed by 768 attributes, one for each of 32 x 24 cells. If they
    // cannot all be read, memory is null and the row callback below reports failure.
    const uint8_t* const memory = in.take(bitmapBytes + 768);
    Raster raster(file.description, 256, 192, 4, 1, FlagBytePerPixel);
    raster.setColours(ZxPalette, 16);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        // The upper two bits of y keep the third, and the line within the cell and the row of
        // cells trade places: y = 75 gives 64 + 3 * 8 + 1 = 89.
        const int line = (y & 0xC0) + (y & 7) * 8 + (y / 8 & 7);
        for (int x = 0; memory && x < 32; ++x) {
            const int attribute = memory[bitmapBytes + y / 8 * 32 + x];
            // The bright colours are the second half of ZxPalette, so bit 6 adds 8 to both ink and
            // paper.
            const int bright = file.showsBright && attribute & 0x40 ? 8 : 0;
            drawBits(row + 8 * x, memory[line * 32 + x], bright + (attribute & 7),
                     bright + (attribute >> 3 & 7));
        }
        return memory != nullptr;
    });
}

// The description is copied into the loader, so the temporaries in the format table may be passed.
tvkLoadFunction zxScreen(ZxFile file)
{
    return [=](_tvk_iostream_* stream, _ld_fileio* context) { return LoadZ80scrData(stream, context, file); };
}

// A part of the video memory, as BASIC saves it.
short LoadMsx2(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Patterns fill 0 to 6143, the names 6144 to 6911 and the colours 8192 to 14335.
    const size_t memorySize = 16384, names = 6144, namesEnd = names + 768, colours = 8192,
                 coloursEnd = colours + 6144;
    ByteReader in(stream, 7 + memorySize);
    const bool isMarked = in.u8() == 0xFE;
    const size_t start = in.le16(), last = in.le16();
    in.skip(2);
    // These limits keep `start` within the video memory and the declared length within its size.
    if (in.cut() || start >= memorySize || last <= start || last - start >= memorySize)
        return tvkNotRecognised;
    // One past the last byte that is declared, present in the file and inside the memory.
    const size_t end = std::min({last + 1, start + in.left(), memorySize});
    // A file may end early only if the colours are complete: with 16383 declared as the last byte,
    // 14336 bytes from address 0 are enough.
    if (end < std::min(last + 1, coloursEnd))
        return tvkNotRecognised;
    // Addresses outside the saved part stay zero.
    std::vector<uint8_t> video(memorySize);
    in.copy(&video[start], end - start);
    giveBack(stream, in);
    if (!isMarked)  // without the marker, there is little evidence that this is a picture
        context->PictureFlags |= tvkPictureHoldsMore;

    // Names count only if the dump holds the whole table; otherwise the patterns are shown in the
    // order of the cells.
    const bool hasNames = start <= names && end >= namesEnd;
    Raster raster("Msx 2 Screen", 256, 192, 4, 1, FlagBytePerPixel);
    raster.setColours(MsxPalette, 16);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (size_t x = 0; x < 32; ++x) {
            // Each third of the screen has 256 patterns of its own, and cell & 768 selects them:
            // cell 300 with name 5 uses pattern 256 + 5 = 261.
            const size_t cell = size_t(y / 8) * 32 + x,
                         pattern = hasNames ? (cell & 768) + video[names + cell] : cell;
            const size_t line = pattern * 8 + size_t(y % 8);
            drawBits(row + 8 * x, video[line], video[colours + line]);
        }
        return true;
    });
}

// The bits of a pixel are spread evenly over its byte, the lowest one first.
short LoadCpc(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 128, screenBytes = 16384;
    if (stream->Size != headerBytes + screenBytes)
        return tvkNotRecognised;
    ByteReader in(stream);
    // The digit follows the word MODE of the signature. Anything but '1' or '2' is taken as 4
    // bits, giving 2 pixels per byte.
    const int mode = in.at(5).u8(), bits = mode == '1' ? 2 : mode == '2' ? 1 : 4, perByte = 8 / bits;
    const uint8_t* const memory = in.at(headerBytes).take(screenBytes);
    if (!memory)
        return tvkReadError;
    // A line is 80 bytes in every mode, so the width is 160, 320 or 640.
    Raster raster("CPC screen", 80 * perByte, 200, bits, 1, FlagBytePerPixel);
    raster.setColours(CpcPalette, 16);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (int x = 0; x < raster.Width; ++x)
            for (int bit = 0; bit < bits; ++bit)
                row[x] |= uint8_t(tvkGetBitAtBuffer(memory + y % 8 * 2048 + y / 8 * 80 + x / perByte,
                                                    bit * perByte + x % perByte)
                                  << bit);
        return true;
    });
}

short LoadHr(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster("TRS-80", 640, 240, 1);
    // One bit per pixel makes 640 * 240 / 8 = 19200 bytes, and no other size is accepted.
    return stream->Size == raster.storedBytes() ? readStoredRows(stream, context, raster, 0)
                                                : short(tvkNotRecognised);
}

// 200 lines of 40 bytes, each drawn as 6 pixels for a width of 240.
const int oricScreenBytes = 8000;

// A byte either holds six pixels, or changes a colour for the rest of the line and is drawn in the paper
// colour.
void drawOricLine(ByteReader& stored, uint8_t* row)
{
    // The colours are set anew for each line; changes do not carry over to the next.
    int ink = 7, paper = 0;
    while (stored.left() > 0) {
        // The top bit inverts by XOR with 7, which gives the complement: colour 1 becomes 6.
        const int byte = stored.u8(), code = byte & 0x7F, inversion = byte & 0x80 ? 7 : 0;
        // Codes 8 to 15 and 24 to 31 change nothing, but still take up six pixels.
        if (code < 8)
            ink = code;
        else if (code >= 16 && code < 24)
            paper = code - 16;
        // Runs after the change of colour, so a new paper colour already shows in its own six
        // pixels.
        for (int bit = 5; bit >= 0; --bit)
            *row++ = uint8_t((code >= 32 && code >> bit & 1 ? ink : paper) ^ inversion);
    }
}

short LoadOricHiresData(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, const char* description)
{
    Raster raster(description, 240, 200, 3, 1, FlagBytePerPixel);
    raster.setColours(OricPalette, 8);
    return readStoredRows(stream, context, raster, {offset, 40, drawOricLine});
}

short LoadHir(_tvk_iostream_* stream, _ld_fileio* context)
{
    return stream->Size == oricScreenBytes ? LoadOricHiresData(stream, context, 0, "Oric Hires")
                                           : short(tvkNotRecognised);
}

// Tapes also hold programs; a picture is recognised by loading at the screen address.
short LoadTap(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int screenAddress = 0xA000;
    ByteReader head(stream, 128);
    // Skips at most 15 lead-in bytes; the empty body is intended, as accept() moves on by itself.
    while (head.position() < 15 && head.accept("\x16")) {
    }
    if (!head.accept("\x24"))
        return tvkNotRecognised;
    head.skip(4);
    const int last = head.be16(), first = head.be16(), spare = head.u8();
    int nameLength = 0;
    // The name ends with a zero byte. Past the 128 bytes of the header the loop relies on u8()
    // giving 0, and head.cut() then rejects the file.
    while (head.u8() != 0)
        ++nameLength;
    if (head.cut() || first != screenAddress || (spare != 0 && spare != 0xFF) || nameLength > 63 ||
        stream->Size <= oricScreenBytes)
        return tvkNotRecognised;
    // Unless the header declares a whole screen of data, the picture is taken from the end of the file.
    const int64_t data = int64_t(head.position()), surplus = stream->Size - data - oricScreenBytes;
    // A last address of 0xBF3F declares exactly 8000 bytes. A negative surplus must also start at
    // `data`, or the offset would fall inside the header.
    const bool comesFirst = last - first + 1 >= oricScreenBytes || surplus < 0;
    if (surplus > 1024)
        context->PictureFlags |= tvkPictureHoldsMore;
    return LoadOricHiresData(stream, context, comesFirst ? data : data + surplus, "Oric TAP");
}

}  // namespace

// LoadCpc and LoadTap rely on the signatures here: the first does not test for MODE itself, and
// the second would accept a tape without lead-in bytes.
extern const FormatRows eightBitScreenFormats = {
    formatRow("zxscr", "ZX Spectrum standard screen", "scr")
        .exactSize()
        .reads(zxScreen({"ZX Spectrum standard screen", 6912, 0, true})),
    formatRow("zxhob", "ZX Spectrum Hobetta", "$s,$c,!s")
        .signature("\x1B\0", 12)
        .exactSize()
        .reads(zxScreen({"ZX Spectrum Hobetta", 6929, 17, true})),
    formatRow("zxsna", "ZX Spectrum Snapshot", "sna")
        .exactSize()
        .reads(zxScreen({"ZX Spectrum Snapshot", 49179, 27, false}))
        .marks(tvkPicturePreview),
    formatRow("msx2", "Msx 2 Screen", "sc2").weak().reads(LoadMsx2),
    formatRow("cpc", "Amstrad Cpc Screen", "cpc").signature("MODE", 1).reads(LoadCpc),
    formatRow("hr", "TRS 80", "hr").exactSize().reads(LoadHr),
    formatRow("ohir", "Oric Hires", "hir").exactSize().reads(LoadHir),
    formatRow("otap", "Oric TAP", "tap").signature("\x16\x16").reads(LoadTap),
};
