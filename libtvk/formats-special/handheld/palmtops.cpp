// Screen formats of Palm and Sharp organisers, the Atari Portfolio and Cisco phones.
#include <algorithm>
#include <string>

#include "libtvk/core/asciitext.h"
#include "libtvk/formats-special/shared/pixelorder.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// The lowest bit of a code marks a run, and the other bits hold the count less one, which gives 1
// to 128 bytes. Code 7 repeats the next byte 4 times; code 6 copies the next 4 bytes.
void decodeTealRle(ByteReader& in, RowFeeder& rows)
{
    const size_t code = in.u8(), count = code / 2 + 1;
    if (!(code & 1))
        return rows.put(in, count);
    const uint8_t value = in.u8();
    // If the data end before the value, nothing is filled in.
    rows.fill(value, in.cut() ? 0 : count);
}

// A database with a picture in each record.
short LoadTeal(_tvk_iostream_* stream, _ld_fileio* context)
{
    context->NumberOfImages = ByteReader(stream, 78).at(76).be16();
    const int wanted = context->Params.ImageWanted;
    if (wanted < 0 || wanted >= context->NumberOfImages)
        return tvkNotRecognised;
    // Behind the 78 bytes of the database header stands a list of 8-byte entries, each beginning
    // with the offset of its record. The entry of record 3 is at 78 + 24 = 102.
    seekTo(stream, 78 + 8 * wanted);
    const int64_t record = tvkStreamReadLongMsbf(stream);
    seekTo(stream, record);
    ByteReader head(stream, 26);
    // This offset counts from the start of the record, not of the file.
    const int64_t offset = record + head.at(8).be32();
    // Reading byte 21 leaves the reader at byte 22, where width and height follow, so these lines
    // must keep their order.
    const bool isCoded = head.at(21).u8();
    const int width = head.be16(), height = head.be16();
    Raster raster("TealPaint", width, height, 1);
    // Rows take an even number of bytes: 20 pixels need 3 and are stored in 4.
    raster.padRowsTo(2);
    raster.invert();
    raster.Compression = isCoded ? CompressionRle : CompressionNone;
    return isCoded ? readCodes(stream, context, raster, offset, decodeTealRle)
                   : readStoredRows(stream, context, raster, offset);
}

// A set bit is black. The rows must end exactly at the end of the file.
tvkLoadFunction fixedScreen(const char* description, int width, int height, size_t offset)
{
    // The lambda outlives this call, so it captures by value. For the description that copies just
    // the pointer, so callers have to pass text that stays in place, such as the literals in the
    // table below.
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        Raster raster(description, width, height, 1);
        raster.invert();
        return readRowsToEnd(stream, context, raster, ByteReader(stream, offset).at(offset));
    };
}

short LoadGpb(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 14);
    // The fields are read one after another: width at byte 5, height at 7, bits at 9. Only the
    // planes need a jump, to byte 13.
    const int width = head.at(5).le16(), height = head.le16(), bits = head.u8(), planes = head.at(13).u8();
    Raster raster("Sharp GPB", width, height, bits, planes, planes > 1 ? uint32_t(FlagSeparatePlanes) : 0);
    // Rows start at byte 128. One-bit rows are mirrored because they keep the leftmost pixel in
    // the lowest bit.
    return readStoredRows(stream, context, raster, {128, 0, bits == 1 ? mirrorBits : RowChange()});
}

short LoadPgc(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster("Portfolio Graphic", 240, 64, 1);
    raster.Compression = CompressionRle;
    raster.invert();
    // The codes follow the 3 bytes of the signature. A code below 128 copies that many bytes; a
    // higher one repeats the next byte `code - 128` times, so 85 FF gives five bytes of FF. Unlike
    // in decodeTealRle, nothing is added to the count.
    return readCodes(stream, context, raster, 3, [](ByteReader& in, RowFeeder& rows) {
        const size_t code = in.u8();
        if (code < 128)
            return rows.put(in, code);
        const uint8_t value = in.u8();
        rows.fill(value, in.cut() ? 0 : code - 128);
    });
}

void decodeCiscoRow(ByteReader& in, ByteSink& row)
{
    const auto digit = [&] {
        skipWhiteSpace(in);
        const int value = hexValue(in.u8());
        if (value < 0)
            in.giveUp();
        // The mask brings the negative result for a wrong character back into the range of a
        // digit, so that the shift below gets a valid value.
        return value & 15;
    };
    while (row.wants(in)) {
        // White space may stand before any digit, even between the two of a byte. The lowest two
        // bits are the leftmost pixel, so 1B becomes E4.
        const int high = digit(), low = digit();
        row.put(mirrorPixels(high << 4 | low, 2));
    }
}

short LoadCisco(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4096);
    // Tags are searched in a lower-case copy, so their case does not matter. The copy has the same
    // length, so places found in it hold for `head` too.
    std::string text(head.size(), 0);
    std::transform(head.data(), head.data() + head.size(), text.begin(), tvkLowerCase);
    const auto behind = [&](std::string_view tag) {
        const size_t at = text.find(tag);
        // A missing tag gives a place beyond the end. The sides then become 0, and a missing data
        // tag is caught by cut().
        return at == text.npos ? text.size() + 1 : at + tag.size();
    };
    const int width = readDecimal(head.at(behind("<width>"))).value_or(0);
    const int height = readDecimal(head.at(behind("<height>"))).value_or(0);
    // The data tag has to be looked up last, since that leaves the reader at the first pixel
    // digit, where position() is taken below.
    if (text.find("<ciscoipphoneimage>") != 0 || head.at(behind("<data>")).cut())
        return tvkNotRecognised;
    Raster raster("Cisco IP Phone", width, height, 2);
    return readCodedRows(stream, context, raster, int64_t(head.position()), decodeCiscoRow);
}

}  // namespace

// Three formats share the extension pdb and are told apart by the four letters at byte 64.
extern const FormatRows palmtopFormats = {
    formatRow("teal", "TealPaint", "pdb").signature("TlPt", 64).reads(LoadTeal).byContent(),
    formatRow("mklg", "MonkeyLogo", "pdb")
        .signature("MkLG", 64)
        .reads(fixedScreen("MonkeyLogo", 72, 14, 120)),
    formatRow("mkcf", "MonkeyCard", "pdb")
        .signature("MkCF", 64)
        .reads(fixedScreen("MonkeyCard", 72, 28, 218)),
    formatRow("gpb", "Sharp GPB", "img").signature("M\0\0\0\0").weak().reads(LoadGpb).byContent(),
    formatRow("pgc", "Portfolio Graphics Compressed", "pgc")
        .signature("PG\1")
        .weak()
        .reads(LoadPgc)
        .byContent(),
    formatRow("pgf", "Portfolio Graphics", "pgf")
        .exactSize()
        .reads(fixedScreen("Portfolio Graphic Compressed", 240, 64, 0)),
    formatRow("cip", "Cisco IP Phone", "cip").reads(LoadCisco),
};
