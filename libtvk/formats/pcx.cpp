// PCX, and DCX, which holds several PCX pictures after a table of their offsets. Runs may cross the end of a
// row; a palette of 256 colours follows the rows.
#include <algorithm>
#include <memory>

#include "libtvk/core/module.h"
#include "libtvk/core/rows/bombs.h"

namespace {

// Red, green and blue of the pixel values 0 to 15. Bit 0 of a value adds blue, bit 1 green and bit
// 2 red, each as 170, and bit 3 adds 85 to all three. Value 6 is the exception: it has a green of
// 85, which makes it brown.
const unsigned char standardColours[3 * 16] = {0,   0,  0,  0,   0,  170, 0,   170, 0,  0,   170, 170,
                                               170, 0,  0,  170, 0,  170, 170, 85,  0,  170, 170, 170,
                                               85,  85, 85, 85,  85, 255, 85,  255, 85, 85,  255, 255,
                                               255, 85, 85, 255, 85, 255, 255, 255, 85, 255, 255, 255};

const int coloursMark = 12;  // before the 256 colours

struct Header {
    int manufacturer, version, encoding, bits;
    int left, top, right, bottom;
    int xDpi, yDpi;
    unsigned char palette[3 * 16];
    int planes, bytesPerPlane;
    int paletteKind;  // 0 in files of the first years

    // Bits of a whole pixel: 4 planes of 1 bit give 4, so 16 colours, and 3 planes of 8 bits give
    // 24.
    int depth() const { return bits * planes; }
};

// The reads follow the layout of the file, so their order can't change. They take 70 bytes; the
// rest of the 128 is left unread in the caller's reader.
Header readHeader(ByteReader& in)
{
    Header h;
    h.manufacturer = in.u8();
    h.version = in.u8();
    h.encoding = in.u8();
    h.bits = in.u8();
    h.left = in.le16();
    h.top = in.le16();
    h.right = in.le16();
    h.bottom = in.le16();
    h.xDpi = in.le16();
    h.yDpi = in.le16();
    in.copy(h.palette, sizeof h.palette);
    // A reserved byte lies between the palette and the number of planes.
    in.skip(1);
    h.planes = in.u8();
    h.bytesPerPlane = in.le16();
    h.paletteKind = in.le16();
    return h;
}

// The format has only a single byte as its signature, so the other fields must be plausible as
// well before a file is accepted.
bool isPcx(const Header& h)
{
    const int depth = h.depth();
    if (h.manufacturer != 10 || h.version > 5 || h.version == 1)
        return false;
    if (h.planes < 1 || h.planes > 8 || h.bits < 1 || (h.bits > 8 && h.bits < 15) || h.bits > 24)
        return false;
    if ((h.planes == 2 && h.bits == 8) || (h.planes > 2 && h.bits == 4))
        return false;
    // No picture has 5 to 7 bits per pixel, such as 3 planes of 2 bits.
    return depth < 5 || depth > 7;
}

void describe(const Header& h, _ld_info* info)
{
    LoadInfoInit(info);
    // Both corners belong to the picture: columns 0 to 639 make a width of 640. readPcx has
    // refused reversed corners before this.
    info->Width = h.right - h.left + 1;
    info->Height = h.bottom - h.top + 1;
    info->NumberOfPlanes = int16_t(h.planes);
    info->BitsPerPlane = int16_t(h.bits);
    info->BytesPerPlane = h.bytesPerPlane;
    info->Xdpi = h.xDpi;
    info->Ydpi = h.yDpi;
    info->Compression = h.encoding ? CompressionRle : CompressionNone;
    tvkSetText(info->Description, "Zsoft Paintbrush");
}

// A byte below 0xC0 stands for itself. Any other holds a count in its low six bits and is followed
// by the value to repeat: C5 07 gives five bytes of 7. Runs go to the feeder without regard to
// rows, and reading stops when it is full or the input ends.
void readRuns(ByteReader& in, RowFeeder& rows)
{
    const int runMark = 0xC0;
    while (!rows.done()) {
        const uint8_t* const byte = in.take(1);
        if (!byte)
            return;
        if (*byte < runMark)
            rows.put(byte, 1);
        else if (const uint8_t* value = in.take(1))
            rows.fill(*value, size_t(*byte - runMark));
    }
}

// Leaves the reader just behind the mark, where the colours begin. Up to 31 other bytes may come
// before it, and the first byte with the value of the mark counts.
bool findColoursMark(ByteReader& in)
{
    const int searched = 32;
    for (int i = 0; i < searched; ++i)
        if (in.u8() == coloursMark)
            return true;
    return false;
}

// Many black-and-white files have garbage in the palette, or black and white swapped. The two colours are
// used only if the rest of the palette is zero and they are not just black and white. Nor is a lone first
// byte a colour: it is the number of one, for screens that had few.
bool hasTwoColours(const Header& h)
{
    const auto isZero = [](unsigned char level) { return level == 0; };
    const auto isPlain = [](const unsigned char* colour) {
        return !memcmp(colour, "\0\0\0", 3) || !memcmp(colour, "\xFF\xFF\xFF", 3);
    };
    // The first byte is left out of this test because it may be that number.
    if (h.paletteKind == 0 && std::all_of(h.palette + 1, std::end(h.palette), isZero))
        return false;
    // Bytes 0 to 2 are the colour of value 0 and bytes 3 to 5 that of value 1. Black and white in
    // either order are refused, as are two equal colours, while a dark blue with white is
    // accepted.
    return h.version == 5 && std::all_of(h.palette + 6, std::end(h.palette), isZero) &&
           memcmp(h.palette, h.palette + 3, 3) && !(isPlain(h.palette) && isPlain(h.palette + 3));
}

// The palette in the header, or the standard one for files of 8 and 16 colours without it, among them all of
// versions 3 and 4; null when there is no usable palette.
const unsigned char* headerColours(const Header& h)
{
    if (h.depth() == 1)
        return hasTwoColours(h) ? h.palette : nullptr;
    const unsigned char* const end = h.palette + sizeof h.palette;
    const bool none = h.version == 3 || h.version == 4 ||
                      std::all_of(h.palette, end, [](unsigned char level) { return level == 0; });
    // With 3 bits, only the first 8 standard colours are reached by pixels. A picture of 2 bits
    // without a palette gets null, since the standard table isn't meant for 4 colours.
    return !none ? h.palette : h.depth() >= 3 ? standardColours : nullptr;
}

// `size` is the most bytes that the picture may take, including its header.
short readPcx(_tvk_iostream_* stream, _ld_fileio* context, size_t size)
{
    const size_t headerSize = 128;
    ByteReader head(stream, headerSize);
    const Header h = readHeader(head);
    // The length is tested first, so that the fields of a shorter file don't count.
    if (head.size() < headerSize || !isPcx(h))
        return tvkNotRecognised;
    if (h.right < h.left || h.bottom < h.top) {
        tvkSetText(context->ErrorText, "Pcx : Bad picture's size !");
        return tvkNotRecognised;
    }

    _ld_info info;
    describe(h, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    unsigned char palette[3 * 256] = {};
    RowFeeder rows(context, info);
    // The header has already been taken from the stream and counts towards `size`. The minimum
    // keeps the subtraction from wrapping round to a huge number when a DCX file leaves less than
    // 128 bytes for a picture.
    ByteReader in(stream, size - std::min(size, headerSize));
    if (h.encoding)
        readRuns(in, rows);
    else
        rows.put(in, size_t(tvkStoredRowBytes(info)) * info.Height);
    // Three bytes for each colour: 48 for 4 bits and 768 for 8. The limit of 8 also keeps the
    // shift in range for deeper pictures.
    const size_t paletteSize = size_t(3) << std::min(h.depth(), 8);
    // Small palettes are in the header too, so a mark that no palette follows is just a stray byte.
    if (h.version == 5 && h.depth() <= 8 && findColoursMark(in) &&
        (h.depth() == 8 || in.left() >= paletteSize)) {
        // With 8 bits the mark alone has led here, so the palette may be incomplete. The colours
        // that exist are still used, but the result is then a read error.
        in.copy(palette, paletteSize);
        rows.setPalette(PaletteRgb, 8, palette);
        return in.cut() ? short(tvkReadError) : rows.result();
    }
    if (h.depth() <= 4)
        rows.setPalette(PaletteRgb, 8, headerColours(h));
    return rows.result();
}

// Chooses the layout by type: three planes of 8 bits for true colour, one plane of 1 bit for black
// and white, four planes of 1 bit for palettes of up to 16 colours, and one plane of 8 bits for
// the others.
void describe(const _sv_fileio& context, _sv_info* info)
{
    SaveInfoInit(info);
    info->BitsPerPlane = 8;
    if (context.Type == tvkTrueColourTypes) {
        info->NumberOfPlanes = 3;
    } else {
        info->PaletteKind = PaletteRgb;
        info->PaletteBits = 8;
        if (context.Type == tvkTypeBit)
            info->BitsPerPlane = 1;
        if (context.Type == tvkTypePalette && context.ColorUsed <= 16) {
            info->BitsPerPlane = 1;
            info->NumberOfPlanes = 4;
        }
    }
    // Rows of a plane take an even number of bytes: 9 pixels need 2 bytes with 1 bit each and 10
    // with 8 bits.
    info->BytesPerPlane = tvkPaddedBytes(context.Width, info->BitsPerPlane, 2);
}

void writeHeader(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    const int depth = info.NumberOfPlanes * info.BitsPerPlane;
    // Up to 16 colours go into the header. For 8 bits this is 0, the field stays zero, and
    // SavePcxData puts the colours after the rows.
    const size_t paletteSize = depth <= 4 ? size_t(3) << depth : 0;
    ByteWriter out;
    out.u8(10);
    out.u8(5);
    out.u8(context.Params.Compression ? 1 : 0);
    out.u8(info.BitsPerPlane);
    out.le32(0);  // left and top
    out.le16(context.Width - 1);
    out.le16(context.Height - 1);
    out.le16(context.Xdpi);
    out.le16(context.Ydpi);
    out.put(info.Palette, paletteSize);
    // The rest of the 48 bytes and the reserved byte behind them: after the 6 bytes of two
    // colours, 43 zeros.
    out.fill(0, 3 * 16 - paletteSize + 1);
    out.u8(info.NumberOfPlanes);
    out.le16(info.BytesPerPlane);
    out.le16(1);  // the palette has colours
    out.fill(0, 128 - out.size());
    out.writeTo(stream);
}

// Codes one row by itself, so no run crosses its end. A count has six bits, hence at most 63: 70
// bytes of 5 become FF 05 C7 05.
void codeRow(const unsigned char* row, int size, ByteWriter& out)
{
    const int longest = 63, runMark = 0xC0;
    for (int at = 0, count; at < size; at += count) {
        count = 1;
        while (count < longest && at + count < size && row[at + count] == row[at])
            ++count;
        // A single byte from 0xC0 on needs a count too, or readRuns would take it for a mark: C8
        // is written as C1 C8.
        if (count > 1 || row[at] >= runMark)
            out.u8(runMark + count);
        out.u8(row[at]);
    }
}

short SavePcxData(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    describe(*context, &info);
    // A refusal ends the saving before any byte is written.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    writeHeader(stream, *context, info);
    const short result = context->Params.Compression ? tvkWriteCodedRows(stream, context, info, codeRow)
                                                     : WriteUncompressedData(stream, context, info);
    // Smaller palettes are already in the header. These 769 bytes come directly after the rows,
    // where readPcx looks for the mark.
    if (info.Palette && info.BitsPerPlane == 8) {
        ByteWriter out;
        out.u8(coloursMark);
        out.put(info.Palette, 3 * 256);
        out.writeTo(stream);
    }
    return result;
}

// A row of 65535 bytes would be padded to 65536, which a 16-bit field can't hold.
const int largestSide = UINT16_MAX - 1;  // with the padding of rows, this fits into the header

const uint32_t dcxMark = 987654321;

// What is kept between the calls for one file. The offsets are gathered here because the table at
// the start can be filled in only when all pictures are written.
struct DcxFile {
    OwnedStream stream;
    std::vector<uint32_t> places;
};

short DcxCreate(const char* path, int pages, const TVK_SAVE_PARAMS*, void** handle)
{
    // With the zero that ends the list, this makes 1024 entries, as many as LoadDcx reads.
    const int mostPages = 1023;
    OwnedStream stream = pages <= mostPages ? tvkCreateFile(path) : nullptr;
    if (!stream)
        return tvkCannotCreate;
    ByteWriter table;
    table.le32(dcxMark);
    // Reserves an entry for each page and one for the closing zero, so the pictures start behind
    // the table: at byte 20 for 3 pages. No more pictures may be added than were announced here.
    table.fill(0, (size_t(pages) + 1) * 4);
    table.writeTo(stream.get());
    *handle = new DcxFile{std::move(stream), {}};
    return tvkOk;
}

short DcxAddPicture(void* handle, _sv_fileio* context)
{
    DcxFile* const file = static_cast<DcxFile*>(handle);
    // Taken before the picture is written, as its start is what the table needs. A picture that
    // fails gets no entry.
    const int64_t place = ftello(file->stream->File);
    if (place > UINT32_MAX)  // the table has 32-bit offsets
        return tvkWriteError;
    const short result = SavePcxData(file->stream.get(), context);
    if (result == tvkOk)
        file->places.push_back(uint32_t(place));
    return result;
}

short DcxClose(void* handle)
{
    const std::unique_ptr<DcxFile> file(static_cast<DcxFile*>(handle));
    ByteWriter table;
    for (const uint32_t place : file->places)
        table.le32(place);
    // Goes back to the first entry, behind the mark. Entries that aren't overwritten keep their
    // zeros from DcxCreate, and the first of them ends the list.
    fseeko(file->stream->File, 4, SEEK_SET);
    table.writeTo(file->stream.get());
    // The stream is released because tvkStreamClose takes it over; `file` then deletes only the
    // rest.
    return tvkStreamClose(file->stream.release());
}

const tvkPageWriter dcxPages = {DcxCreate, DcxAddPicture, DcxClose};

}  // namespace

short LoadPcx(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readPcx(stream, context, SIZE_MAX);
}

short SavePcx(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, SavePcxData);
}

void PcxGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypePalette, tvkTypeGrey, tvkTypeBit});
}

short LoadDcx(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t mostPages = 1024;
    ByteReader table(stream, 4 + 4 * mostPages);
    if (table.le32() != dcxMark)
        return tvkNotRecognised;
    std::vector<uint32_t> places;
    while (places.size() < mostPages) {
        const uint32_t place = table.le32();
        // One offset outside the file, or a table that breaks off, rejects the whole file, as the
        // mark alone isn't enough.
        if (table.cut() || place >= stream->Size)
            return tvkNotRecognised;
        if (place == 0)
            break;
        places.push_back(place);
    }
    if (places.empty())
        return tvkNotRecognised;

    context->NumberOfImages = int(places.size());
    const size_t wanted = size_t(context->Params.ImageWanted);
    // A number beyond the last picture gives the first one, and so does a negative one, which the
    // cast makes huge.
    const uint32_t place = places[wanted < places.size() ? wanted : 0];
    // Sorted only now, because ImageWanted counts in the order of the table. The next higher
    // offset limits the picture: with 20, 5000 and 300, the one at 20 may take 280 bytes. Without
    // this limit, the search for the palette could run into the following picture. The last one in
    // the file has no limit.
    std::sort(places.begin(), places.end());
    const auto next = std::upper_bound(places.begin(), places.end(), place);
    fseeko(stream->File, place, SEEK_SET);
    return readPcx(stream, context, next == places.end() ? SIZE_MAX : *next - place);
}

short SaveDcx(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(dcxPages, path, context);
}

extern const FormatRows pcxFormats = {
    formatRow("pcx", "Zsoft Publisher's Paintbrush", "pcx,pcc,dcx")
        .reads(refusingBombs(LoadPcx))
        .writes(SavePcx, PcxGetFormat)
        .holdsSidesUpTo(largestSide),
    formatRow("dcx", "Zsoft Multi-page Paintbrush", "dcx")
        .reads(refusingBombs(LoadDcx))
        .writes(SaveDcx, PcxGetFormat)
        .holdsSidesUpTo(largestSide)
        .writesPages(&dcxPages)
        .byContent(),
};
