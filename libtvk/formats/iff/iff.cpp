// Amiga IFF pictures. Rows are bit planes (ILBM) or bytes (PBM). In "hold and modify" (HAM) pictures, a pixel
// may repeat the previous pixel's colour with one channel changed.
#include <algorithm>

#include "libtvk/core/module.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/iff/linecolours.h"

namespace {

const uint32_t holdAndModify = 0x800;  // flag of the view mode
const int hasMaskPlane = 1, hasTransparentColour = 2;

// What the chunks before the BODY say about the picture. LoadIff fills it, and readBody changes
// the palette while it goes through the rows.
struct Picture {
    bool chunky = false;
    int width = 0, height = 0, planes = 0;
    int masking = 0, compression = 0;
    uint32_t viewMode = 0;
    int colours = 0;
    unsigned char palette[3 * 256] = {};
    IffLineColours lineColours;

    bool isHam() const { return viewMode & holdAndModify && planes <= 8 && !chunky; }
    bool hasLineColours() const { return !lineColours.isEmpty() && planes <= 8 && !chunky; }
    // Rows of a plane are padded to 2 bytes: 17 pixels take 4 bytes, or 18 if each has its own
    // byte.
    int planeBytes() const { return tvkPaddedBytes(width, chunky ? 8 : 1, 2); }
};

void readHeader(ByteReader& in, Picture* picture)
{
    picture->width = in.be16();
    picture->height = in.be16();
    in.skip(4);  // place on the screen
    picture->planes = in.u8();
    picture->masking = in.u8();
    picture->compression = in.u8();
}

// Colours as four inks, for printing.
void readInks(ByteReader& in, size_t size, Picture* picture)
{
    picture->colours = int(std::min<size_t>(size / 4, 256));
    for (int i = 0; i < picture->colours; ++i) {
        unsigned char inks[4];
        in.copy(inks, sizeof inks);
        // The black ink darkens the others: ink 55 without black gives 200, and with black 155 it
        // gives 200 * 100 / 255 = 78.
        for (int c = 0; c < 3; ++c)
            picture->palette[3 * i + c] = (unsigned char)((255 - inks[c]) * (255 - inks[3]) / 255);
    }
}

void addHalfBrightColours(Picture* picture)
{
    unsigned char* const palette = picture->palette;
    const bool halfBright = picture->planes == 6 && picture->colours <= 32 && !picture->isHam();
    // In this mode the sixth plane halves the brightness: if colour 5 has a red of 200, colour 37
    // gets 100.
    for (int i = 0; halfBright && i < 3 * 32; ++i)
        palette[3 * 32 + i] = palette[i] / 2;
}

// Indexes beyond the last colour show the first one.
void completePalette(Picture* picture)
{
    // This comes first because the half-bright colours replace entries 32 to 63. Without colours,
    // the palette stays black.
    for (int i = picture->colours; i < 256; ++i)
        memcpy(picture->palette + 3 * i, picture->palette, 3);
    addHalfBrightColours(picture);
}

void describe(const Picture& picture, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = picture.width;
    info->Height = picture.height;
    info->NumberOfPlanes = int16_t(picture.planes);
    info->BytesPerPlane = picture.planeBytes();
    info->Compression = picture.compression ? CompressionRle : CompressionNone;
    tvkSetText(info->Description, "Amiga Interchange Format IFF/ILBM");
    if (picture.chunky) {
        info->Flags = FlagBytePerPixel;
        info->NumberOfPlanes = 1;
        info->BitsPerPlane = int16_t(picture.planes);
    } else if (picture.isHam() || picture.hasLineColours()) {
        // Such a row may hold more colours than a palette, or use another palette than the row
        // above, so pixels are delivered as 24-bit colours.
        info->NumberOfPlanes = 1;
        info->BitsPerPlane = 24;
        info->BytesPerPlane = 0;
    }
}

int indexAt(const unsigned char* planes, int count, int planeBytes, int x)
{
    int value = 0;
    // Plane 0 holds the lowest bit: bits 1, 0, 1 in planes 0 to 2 make 5.
    for (int plane = 0; plane < count; ++plane)
        value |= tvkGetBitAtBuffer(planes + plane * planeBytes, x) << plane;
    return value;
}

// The upper two bits of a value say what the others are: a palette index, or a new blue, red or green.
void putHamRow(const unsigned char* planes, const Picture& picture, RowFeeder& rows)
{
    const int numberBits = picture.planes > 6 ? 6 : 4, mask = (1 << numberBits) - 1;
    const int planeBytes = picture.planeBytes();
    // Offsets in a colour stored as red, green, blue. Commands 1, 2 and 3 change blue, red and
    // green; command 0 replaces the whole colour and needs no offset.
    static const int channels[] = {0, 2, 0, 1};
    unsigned char colour[3];
    // Every row starts from colour 0, so no colour is carried over from the row above.
    memcpy(colour, picture.palette, 3);
    for (int x = 0; x < picture.width; ++x) {
        const int value = indexAt(planes, picture.planes, planeBytes, x), number = value & mask,
                  command = value >> numberBits;
        unsigned char& channel = colour[channels[command]];
        // A 4-bit number is spread over the full range, 10 becoming 170. A 6-bit number replaces
        // the upper bits alone: 10 turns a channel of 7 into 40 | 3 = 43.
        if (command == 0)
            memcpy(colour, picture.palette + 3 * number, 3);
        else
            channel = (unsigned char)(numberBits == 4 ? number * 17 : number << 2 | (channel & 3));
        rows.put(colour, 3);
    }
}

void putColoursOfRow(const unsigned char* planes, const Picture& picture, RowFeeder& rows)
{
    const int planeBytes = picture.planeBytes();
    // The palette must already hold the colours of this row, which is why readBody applies the
    // changes first.
    for (int x = 0; x < picture.width; ++x)
        rows.put(picture.palette + 3 * indexAt(planes, picture.planes, planeBytes, x), 3);
}

bool isReadable(const Picture& picture)
{
    const bool hasIndexes = picture.planes >= 1 && picture.planes <= 8;
    const bool hasColours = picture.planes == 24 || picture.planes == 32;
    return picture.compression <= 1 && (hasIndexes || (hasColours && !picture.chunky));
}

short readBody(ByteReader& in, _ld_fileio* context, Picture* picture)
{
    if (picture->width == 0 || picture->height == 0)
        return tvkDecline(context, "Iff : Bad picture's size !");
    if (!isReadable(*picture))
        return tvkDecline(context, "IFF : Not valid !");
    _ld_info info;
    describe(*picture, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    RowFeeder rows(context, info);
    completePalette(picture);
    if (picture->colours > 0 && info.BitsPerPlane <= 8 && info.NumberOfPlanes <= 8)
        rows.setPalette(PaletteRgb, 8, picture->palette);
    // A mask plane must be read with the row, though it is not delivered. Being last, it does not
    // disturb the others: 320 pixels in 5 planes and a mask take 6 * 40 = 240 bytes.
    const int planes = picture->chunky ? 1 : picture->planes + (picture->masking == hasMaskPlane);
    std::vector<unsigned char> row(size_t(planes) * picture->planeBytes());
    for (int y = 0; !rows.done();) {
        if (picture->compression)
            tvkUnpackBits(in, row.data(), int(row.size()));
        else
            in.copy(row.data(), row.size());
        if (in.cut())
            break;
        // Half-bright colours 32 to 63 depend on the first 32, so they are worked out again after
        // a change.
        if (picture->lineColours.change(y++, picture->palette))
            addHalfBrightColours(picture);
        if (picture->isHam())
            putHamRow(row.data(), *picture, rows);
        else if (picture->hasLineColours())
            putColoursOfRow(row.data(), *picture, rows);
        else
            rows.put(row.data(), size_t(tvkStoredRowBytes(info)));
    }
    return rows.result();
}

size_t writeHead(_tvk_iostream_* stream, const _sv_fileio& context, const _sv_info& info)
{
    const int transparent = tvkStoredTransparent(&context);
    ByteWriter out;
    out.put("FORM\0\0\0\0ILBM", 12);
    out.put("BMHD", 4);
    out.be32(20);
    out.be16(context.Width);
    out.be16(context.Height);
    out.be32(0);  // place on the screen
    out.u8(info.NumberOfPlanes);
    out.u8(transparent < 0 ? 0 : hasTransparentColour);
    out.u8(context.Params.Compression ? 1 : 0);
    out.u8(0);
    out.be16(std::max(transparent, 0));
    out.u8(1);  // square pixels
    out.u8(1);
    out.be16(context.Width);  // the screen
    out.be16(context.Height);
    if (info.Palette) {
        // Three bytes per colour: 4 planes give 3 << 4 = 48. With one plane or more the size is
        // even, so no padding is needed.
        const uint32_t size = 3u << info.NumberOfPlanes;
        out.put("CMAP", 4);
        out.be32(size);
        out.put(info.Palette, size);
    }
    out.put("CAMG", 4);
    out.be32(4);
    out.be32(4096);
    out.put("BODY", 4);
    // This size must stay the last thing in the head, because writeSizes looks for it 4 bytes
    // before the rows.
    out.be32(0);
    const size_t size = out.size();
    out.writeTo(stream);
    return size;
}

short writeCodedRows(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info)
{
    return tvkWriteCodedRows(stream, context, info, [&](const unsigned char* row, int size, ByteWriter& out) {
        // Each plane is packed by itself, so a run never crosses into the next plane.
        for (int plane = 0; plane < size; plane += info.BytesPerPlane)
            tvkPackBits(row + plane, info.BytesPerPlane, out);
    });
}

// Patches the sizes of the BODY and FORM chunks, which are known only at the end.
void writeSizes(_tvk_iostream_* stream, size_t headSize)
{
    const off_t end = ftello(stream->File);
    // Chunks take an even number of bytes. With a head of 120 bytes and an end at 1121, BODY gets
    // 1001 without the padding byte, and FORM gets 1121 + 1 - 8 = 1114 with it.
    if (end & 1)
        putc(0, stream->File);
    fseeko(stream->File, off_t(headSize) - 4, SEEK_SET);
    tvkStreamWriteLongMsbf(uint32_t(end - off_t(headSize)), stream);
    fseeko(stream->File, 4, SEEK_SET);
    tvkStreamWriteLongMsbf(uint32_t(end + (end & 1) - 8), stream);
}

short writeIff(_tvk_iostream_* stream, _sv_fileio* context)
{
    const bool trueColour = context->Type == tvkTrueColourTypes;
    _sv_info info;
    SaveInfoInit(&info);
    info.NumberOfPlanes = int16_t(trueColour ? 24 : GetBitsPerColors(context->ColorUsed));
    info.BytesPerPlane = tvkPaddedBytes(context->Width, 1, 2);
    info.PaletteKind = trueColour ? 0 : PaletteRgb;
    info.PaletteBits = 8;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    const size_t headSize = writeHead(stream, *context, info);
    const short result = context->Params.Compression ? writeCodedRows(stream, context, info)
                                                     : WriteUncompressedData(stream, context, info);
    // Runs after a failure too; the result of the rows is what the caller gets.
    writeSizes(stream, headSize);
    return result;
}

}  // namespace

short LoadIff(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 12);
    const bool isForm = head.be32() == be32Of("FORM");
    head.skip(4);
    const uint32_t kind = head.be32();
    if (!isForm || (kind != be32Of("ILBM") && kind != be32Of("PBM ")))
        return tvkNotRecognised;

    Picture picture;
    picture.chunky = kind == be32Of("PBM ");
    ByteReader in(stream);
    while (in.left() > 0) {
        const uint32_t name = in.be32(), size = in.be32();
        // Worked out before the chunk is read, so that unread or unknown parts are skipped. A
        // chunk of 5 bytes at position 20 is followed by one at 26.
        const size_t next = in.position() + size + (size & 1);
        if (name == be32Of("BMHD")) {
            readHeader(in, &picture);
            if (picture.planes > 32)
                return tvkNotRecognised;
        } else if (name == be32Of("CMAP")) {
            picture.colours = int(size / 3);
            // Keeps the copy below within the 768 bytes of the palette.
            if (size / 3 > 256)
                return tvkNotRecognised;
            in.copy(picture.palette, size_t(picture.colours) * 3);
        } else if (name == be32Of("CMYK") && picture.colours == 0) {
            readInks(in, size, &picture);
        } else if (name == be32Of("CAMG")) {
            picture.viewMode = in.be32();
        } else if (IffLineColours::isIn(name)) {
            // A reader of its own stops at the end of the chunk. The height is passed on, so the
            // header must come earlier.
            ByteReader changes(in.data(), std::min<size_t>(size, in.left()));
            picture.lineColours.read(name, changes, picture.height);
        } else if (name == be32Of("BODY") && picture.planes > 0) {
            // Ends the loading: chunks behind the rows have no effect. A BODY without a header
            // before it is passed over, since `planes` is still 0.
            return readBody(in, context, &picture);
        }
        in.seek(next);
    }
    // A header without rows is a read error.
    return picture.planes > 0 ? short(tvkReadError) : tvkDecline(context, "IFF : Not valid !");
}

short SaveIff(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeIff);
}

extern const FormatRows iffFormats = {
    formatRow("iff", "Amiga IFF", "iff,blk")
        .reads(refusingBombs(LoadIff))
        .writes(SaveIff)
        .holdsSidesUpTo(UINT16_MAX)
        .holds(0, HoldsIndex)
        .byContent(),
    formatRow("lbm", "Deluxe Paint, Electronic Arts", "lbm,ilbm").reads(refusingBombs(LoadIff)),
};
