// Paint and imaging programs with a run-length or delta coding of their own.
#include <algorithm>
#include <random>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/sidefile.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

Raster packedRaster(const char* description, int64_t width, int64_t height, int bits)
{
    Raster raster(description, width, height, bits);
    raster.Compression = CompressionRle;
    return raster;
}

// The end marker of the last row may be missing.
bool expectsCode(const ByteReader& in, const ByteSink& row)
{
    // A full row alone does not end the loop, because its end marker still has to be consumed or
    // the next row would start with it. Only a full row at the very end of the data does without
    // one.
    return !in.cut() && !(row.full() && in.left() == 0);
}

// ---- MacPaint ----

short LoadMacPaint(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int macBinaryBytes = 128;
    ByteReader head(stream, macBinaryBytes);
    const uint32_t version = head.be32();
    const bool wrapped = head.at(65).accept("PNTG");
    // The rows follow a 512-byte header. A MacBinary wrapper, known by the file type at 65, moves
    // them from 512 to 640.
    const int offset = 512 + (wrapped ? macBinaryBytes : 0);
    // Without the wrapper a small version number is the only mark of the format, so anything above
    // 3 is refused.
    if ((!wrapped && version > 3) || stream->Size <= offset)
        return tvkNotRecognised;
    // The size is not stored: a MacPaint picture is 576 x 720.
    Raster raster = packedRaster("Apple Macintosh MacPaint", 576, 720, 1);
    raster.invert();
    return readCodedRows(stream, context, raster, offset, decodePackBits);
}

// ---- Dr Halo ----

// The file consists of 512-byte blocks; a colour never crosses a block boundary.
bool readHaloPalette(const _tvk_iostream_* stream, Raster& raster)
{
    const size_t block = 512, colourBytes = 6;
    const OwnedStream file = openSideFile(stream, "pal");
    if (!file)
        return false;
    ByteReader in(file.get(), 4 * block);
    if (!in.accept("AH\xE3\0"))
        return false;
    // Colours start at 40 as three 16-bit values each, of which the low byte is kept.
    in.at(40);
    uint8_t palette[3 * 256];
    for (size_t i = 0; i < sizeof palette; ++i) {
        // Only checked before the first value of a colour. The first block has room for 78 colours
        // from 40 to 508; the 4 bytes left are too few for another, so the reader moves on to 512.
        // Later blocks hold 85 colours and end with 2 unused bytes.
        const size_t room = block - in.position() % block;
        in.skip(i % 3 == 0 && room < colourBytes ? room : 0);
        palette[i] = uint8_t(in.le16());
    }
    raster.setPalette(palette, 256);
    return true;
}

void setGreyRamp(Raster& raster, uint32_t highest)
{
    uint32_t colours[256] = {};
    // Starting at 1 leaves entry 0 black and means that highest = 0 never divides by zero. With
    // highest = 15, entry 5 becomes 85 in all three channels; entries above highest stay black.
    for (uint32_t i = 1; i <= highest; ++i)
        colours[i] = i * 255 / highest * 0x010101;
    raster.setColours(colours, 256);
}

void decodeHaloRow(ByteReader& in, ByteSink& row)
{
    in.skip(2);  // the row's length
    while (expectsCode(in, row)) {
        // The high bit tells a run of one value from literal bytes, the other seven are the count.
        // A zero byte ends the row.
        const size_t code = in.u8(), count = code & 0x7F;
        if (code == 0)
            return;
        // Has to be worked out before the row is written to, as that uses up the room. A count
        // that goes past the row's end also finishes the row, with no end marker expected after
        // it.
        const bool overruns = count > row.room();
        if (code & 0x80)
            row.fill(in.u8(), count);
        else
            row.put(in, count);
        if (overruns)
            return;
    }
}

// Without a palette the highest value in the picture is white.
short LoadDrhalo(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 6);
    const int width = head.le16(), height = head.le16();
    Raster raster = packedRaster("Dr Halo", width, height, 8);
    // Moving to 6 and testing cut() makes sure that the whole header was there, although its last
    // two bytes are not used.
    if (head.at(6).cut() || !raster.sidesWithin(15999))
        return tvkNotRecognised;
    if (readHaloPalette(stream, raster))
        return readCodedRows(stream, context, raster, 6, decodeHaloRow);
    uint8_t highest = 0;
    setGreyRamp(raster, highest);
    // Pixels are palette indexes, so the ramp can still change after rows have been decoded. If
    // the first rows reach 3, that is white at first; once a later row holds 15, the ramp is set
    // again and 3 becomes the grey 51. The right palette is therefore known only after the last
    // row.
    return readCodedRows(stream, context, raster, 6, [&](ByteReader& in, ByteSink& row) {
        decodeHaloRow(in, row);
        const uint8_t highestOfRow = *std::max_element(row.data(), row.data() + row.size());
        if (highestOfRow > highest)
            setGreyRamp(raster, highest = highestOfRow);
    });
}

// ---- Microsoft Paint ----

void decodeMspRow(ByteReader& in, size_t length, ByteSink& row)
{
    // The row's end in the file comes from the length table, not from the codes, so a row that is
    // too short or too long does not shift the ones after it.
    const size_t end = in.position() + length;
    while (row.wants(in) && in.position() < end) {
        // A non-zero byte is a count of literal bytes. Zero starts a run: 00 05 FF writes five
        // bytes of FF.
        if (const size_t literals = in.u8()) {
            row.put(in, literals);
        } else {
            const size_t count = in.u8();
            row.fill(in.u8(), count);
        }
    }
    // Whatever the codes leave open becomes white, so a row with length 0 is a blank line.
    row.fill(0xFF, row.room());
    // Goes to the stated end even if the row filled up earlier, but not beyond the data.
    in.at(std::min(end, in.size()));
}

short LoadMsp(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 32;
    ByteReader head(stream, headerBytes);
    const bool stored = head.accept("DanM");
    if (!stored && !head.accept("LinS") && !head.accept("LinM") && !head.accept("DanS"))
        return tvkNotRecognised;
    const int width = head.le16(), height = head.le16();
    Raster raster("Microsoft Paint", width, height, 1);
    // Reads on from where the header reader left the stream, so it must be created after head.
    // Stored pictures have no length table and get an empty reader.
    ByteReader lengths(stream, stored ? 0 : 2 * size_t(height));
    if (head.at(headerBytes).cut() || !raster.sidesWithin(15999))
        return tvkNotRecognised;
    if (stored)
        return readStoredRows(stream, context, raster, headerBytes);
    if (lengths.size() < 2 * size_t(height))
        return tvkNotRecognised;
    raster.Compression = CompressionRle;
    // The rows follow the table: with 350 rows they start at 32 + 700 = 732. Each call takes the
    // next length, so the rows have to be decoded in order, once each.
    return readCodedRows(stream, context, raster, headerBytes + 2 * height,
                         [&](ByteReader& in, ByteSink& row) { decodeMspRow(in, lengths.le16(), row); });
}

// ---- CP8 ----

void decodeCp8(ByteReader& in, RowFeeder& rows, uint8_t& last)
{
    enum { Literals, FourBitSteps, TwoBitSteps, Run };
    // The two high bits are the kind and the other six the count, where 0 means 64.
    const int code = in.u8(), kind = code >> 6, count = code & 63 ? code & 63 : 64;
    if (kind == Run)
        return rows.fill(last = in.u8(), size_t(count));
    // Literals take 8 bits a pixel, the steps 4 or 2; sign is the top bit of such a field.
    const int bits = 8 >> kind, sign = 1 << (bits - 1);
    for (int i = 0, byte = 0; i < count && !rows.done(); ++i, byte >>= bits) {
        // A new byte is needed after 1, 2 or 4 pixels; in between, the loop shifts the next field
        // down, so the low bits come first.
        if (i * bits % 8 == 0)
            byte = in.u8();
        if (in.cut())
            return;
        // Steps are two's complement numbers added to the previous pixel, wrapping at 256. After a
        // pixel of 100, the codes 42 1E mean two 4-bit steps: E is -2 and gives 98, then 1 gives
        // 99.
        last = uint8_t(kind == Literals ? byte : last + (byte & (sign - 1)) - (byte & sign));
        rows.put(&last, 1);
    }
}

short LoadCp8(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    const int width = head.at(6).be16(), height = head.be16();
    if (head.at(16).cut())
        return tvkNotRecognised;
    if (width > 16000 || height > 16000)
        return tvkDecline(context, "CP8 : Bad picture's size !");
    Raster raster("CP8", width, height, 8);
    // Kept outside the decoder because steps build on the previous pixel even across codes and row
    // ends.
    uint8_t last = 0;
    return readCodes(stream, context, raster, 16,
                     [&](ByteReader& in, RowFeeder& rows) { decodeCp8(in, rows, last); });
}

// ---- CAD-Camera ----

// A code has its kind in the two high bits and its count in the rest, or is only a kind, followed by a 16-bit
// count.
void decodeCadRow(ByteReader& in, ByteSink& row)
{
    enum { Set = 1, Clear, Literals, EndOfRow, EndOfPicture };
    while (expectsCode(in, row)) {
        // The short form can only express kinds 1 to 3: 45 sets five bytes to FF. A byte below 64
        // is itself the kind, so 02 01 00 clears 256 bytes, and the two end markers exist only in
        // this form.
        const int code = in.u8(), kind = code >= 64 ? code >> 6 : code;
        if (kind == EndOfRow || kind == EndOfPicture)
            return;
        // Bytes that name no kind, 0 and 6 to 63, are passed over without a count.
        if (kind < Set || kind > Literals)
            continue;
        const size_t count = code >= 64 ? size_t(code & 63) : in.be16();
        if (kind == Literals)
            row.put(in, count);
        else
            row.fill(kind == Set ? 0xFF : 0, count);
    }
}

short LoadAcad(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerBytes = 38, stored = 1, packed = 2;
    ByteReader head(stream, headerBytes);
    const int width = head.at(28).be16(), height = head.be16(), mode = head.at(35).u8();
    if (head.at(headerBytes).cut() || (mode != stored && mode != packed))
        return tvkNotRecognised;
    Raster raster("Autocad CAD-Camera", width, height, 1);
    if (mode == stored)
        return readStoredRows(stream, context, raster, headerBytes);
    raster.Compression = CompressionRle;
    return readCodedRows(stream, context, raster, headerBytes, decodeCadRow);
}

// ---- Light Work ----

short LoadLwi(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int imageTag = 1, numberTag = 19;
    ByteReader head(stream, 1 << 20);
    // Tagged fields start at 55. A number has four bytes, other fields begin with a length byte,
    // and the loop stops at the tag that comes before the size or where the data ends.
    head.at(55);
    for (int tag = head.u8(); tag != imageTag && !head.cut(); tag = head.u8())
        head.skip(tag == numberTag ? 4 : head.u8());
    const uint32_t width = head.be32(), height = head.be32();
    head.skip(9);
    // The reader's position becomes the start of the pixels, so the optional 14 bytes must be
    // passed over before it is used.
    head.skip(head.be32() == 0x7FFFFFF ? 14 : 0);
    if (head.cut())
        return tvkNotRecognised;
    Raster raster = packedRaster("Light Work Image", width, height, 24);
    // Pixels come in groups of four bytes: a count and the three bytes of a colour. A count of 0
    // still writes one pixel.
    return readCodedRows(stream, context, raster, int64_t(head.position()),
                         [](ByteReader& in, ByteSink& row) {
                             while (row.wants(in))
                                 if (const uint8_t* const run = in.take(4))
                                     row.repeat(run + 1, 3, std::max<size_t>(run[0], 1));
                         });
}

// ---- Punk Productions ----

// A number that runs into the end of the file may have lost digits.
int readPunkNumber(ByteReader& in)
{
    // Failure is recorded in the reader, not in the result: callers read several numbers in a row
    // and test cut() once afterwards. A missing number counts as 0 until then.
    const std::optional<int> number = readDecimal(in);
    if (!number || in.left() == 0)
        in.giveUp();
    return number.value_or(0);
}

void decodePunkRun(ByteReader& in, RowFeeder& rows, int noise, std::minstd_rand& random)
{
    const int count = readPunkNumber(in);
    // Braced initialisers are evaluated from left to right, which keeps the three numbers in file
    // order.
    const int colour[] = {readPunkNumber(in), readPunkNumber(in), readPunkNumber(in)};
    // Noise is added only if no channel can overflow. With noise = 10 the brightest channel must
    // be below 245, and at most 9 is added, so 253 is the limit. Each channel of each pixel gets
    // its own random number.
    const bool noisy = noise > 0 && *std::max_element(colour, colour + 3) < 255 - noise;
    for (int i = 0; i < count && !in.cut() && !rows.done(); ++i)
        for (const int level : colour)
            rows.fill(uint8_t(unsigned(level) + (noisy ? random() % unsigned(noise) : 0)), 1);
}

short readPunkText(_tvk_iostream_* stream, _ld_fileio* context, ByteReader& head)
{
    const int width = readPunkNumber(head), height = readPunkNumber(head);
    const bool hasRuns = readPunkNumber(head) == 1;
    const int noise = readPunkNumber(head);
    // The fifth number is not used, but has to be read to reach the pixels.
    readPunkNumber(head);
    if (head.cut())
        return tvkNotRecognised;
    Raster raster("Punk Productions Picture(Ascii)", width, height, 24);
    raster.Compression = hasRuns ? CompressionRle : CompressionNone;
    std::minstd_rand random;  // fixed seed: the same picture on every load
    // With runs, each code is a count and a colour; without them, each number is a single channel
    // of a pixel.
    return readCodes(stream, context, raster, int64_t(head.position()), [&](ByteReader& in, RowFeeder& rows) {
        if (hasRuns)
            decodePunkRun(in, rows, noise, random);
        else
            rows.fill(uint8_t(readPunkNumber(in)), 1);
    });
}

short LoadPunkProd(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 256);
    if (head.accept("Punk 1 "))
        return readPunkText(stream, context, head);
    if (!head.accept("PP\2"))
        return tvkNotRecognised;
    const int width = head.le16(), height = head.le16();
    Raster raster("Punk Productions Picture(Binary)", width, height, 24, 1, FlagBgr);
    // The binary kind is laid out like a Windows bitmap: bottom row first, blue before red, rows
    // padded to four bytes.
    raster.Origin = OriginBottom;
    raster.Compression = CompressionZip;
    raster.padRowsTo(4);
    // All rows form a single deflate stream starting at 15, so they are unpacked together and not
    // row by row.
    return readWholePicture(stream, context, raster, 15,
                            [](ByteReader& in, ByteSink& picture) { return picture.inflate(in); });
}

}  // namespace

// The Microsoft Paint entry matches only the "n" at offset 2, the one letter that its four markers
// DanM, LinS, LinM and DanS have in the same place; LoadMsp then checks the full marker.
extern const FormatRows runLengthFormats = {
    formatRow("mac", "Mac Paint", "mac,mpnt,macp,pntg,pnt,paint").weak().reads(LoadMacPaint),
    formatRow("cut", "Dr Halo", "cut").weak().reads(LoadDrhalo),
    formatRow("msp", "Microsoft Paint", "msp").signature("n", 2).reads(LoadMsp).byContent(),
    formatRow("cp8", "CP8 256 Gray Scale", "cp8")
        .signature("\0C\0P\0"
                   "8")
        .reads(LoadCp8)
        .byContent(),
    formatRow("cadc", "Autocad CAD-Camera", "img")
        .signature("CAD/camera image 1.0\x1A")
        .reads(LoadAcad)
        .byContent(),
    formatRow("lwi", "Light Work Image", "lwi")
        .signature("Copyright_lightWork_Design_Limited:LightWorkImage\0", 2)
        .reads(LoadLwi)
        .byContent(),
    formatRow("ppp", "Punk Productions Picture", "ppp").signature("P").weak().reads(LoadPunkProd).byContent(),
};
