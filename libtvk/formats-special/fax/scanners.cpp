// Scanner and typesetter formats with uncompressed rows or their own run-length coding.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Reads scanner and typesetter pictures: a loader takes size and depth from fixed header
// positions, describes them in a Raster and passes that to a shared row reader. Stored rows go
// through readStoredRows. Coded rows go through readCodedRows, with a lambda that fills one row
// and leaves the input where the next row starts, so a miscounted row would shift those after it.
// For LoadGm, a Blocks object and the last pixel value carry over between rows as well.
short LoadAdex(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Room for the 12-byte header, 256 palette entries of three bytes and two more bytes. The
    // colour limit below keeps the palette within this buffer. Without a palette, the pixels start
    // at 12 + 2 = 14.
    ByteReader head(stream, 12 + 768 + 2);
    const int coding = head.at(4).u8(), bits = head.u8(), width = head.le16(), height = head.le16();
    const size_t colours = head.le16();
    if (coding > 1 || colours > 256)
        return tvkNotRecognised;
    Raster raster("ADEX", width, height, bits);
    raster.Origin = OriginBottom;
    if (colours > 0)
        raster.readPalette(head, colours);
    head.skip(2);
    if (head.cut())
        return tvkReadError;
    const int64_t offset = int64_t(head.position());
    if (coding == 0)
        return readStoredRows(stream, context, raster, offset);
    raster.Compression = CompressionRle;
    return readCodedRows(stream, context, raster, offset, [](ByteReader& in, ByteSink& row) {
        while (row.wants(in)) {
            // A run takes four bytes: a 16-bit count, then the two-byte pattern to repeat. The
            // pattern can be null at the end of the input.
            const size_t count = in.le16();
            if (const uint8_t* const pair = in.take(2))
                row.repeat(pair, 2, count);
        }
    });
}

short LoadRicoh(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 18);
    const int bits = head.at(2).u8() == 1 ? 1 : 2;
    // The digit fields adjoin, so they must be read in this order: resolution at 3, bytes per row
    // at 6, height at 10. A row of 216 bytes is 1728 pixels wide at one bit, or 864 at two.
    const int dpi = readDecimalField(head, 3), rowBytes = readDecimalField(head, 4);
    Raster raster("Ricoh IS30", rowBytes * 8 / bits, readDecimalField(head, 5), bits);
    if (head.at(17).u8() != 2)
        return tvkNotRecognised;
    raster.Xdpi = raster.Ydpi = dpi;
    raster.invert();
    return readStoredRows(stream, context, raster, 18);
}

short LoadDatacopy(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20);
    // Width is stored in bytes, directly after the height. The word after it must be zero, which
    // backs up the weak signature.
    const int height = head.at(6).le16(), width = 8 * head.le16();
    if (head.le16() != 0)
        return tvkNotRecognised;
    Raster raster("Datacopy", width, height, 1);
    raster.Xdpi = raster.Ydpi = head.at(18).le16();
    return readStoredRows(stream, context, raster, 512);
}

short LoadVitec(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerSize = 116;
    ByteReader head(stream, headerSize);
    const uint32_t width = head.at(84).be32(), height = head.be32();
    const int planes = head.at(106).be16();
    if (head.size() < headerSize || (planes != 1 && planes != 3))
        return tvkNotRecognised;
    Raster raster("VITec", width, height, 8, planes, planes > 1 ? uint32_t(FlagSeparatePlanes) : 0);
    return readStoredRows(stream, context, raster, headerSize);
}

// A row lists the positions where its colour changes, counted from the right and starting with white.
short LoadRlc2(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 4);
    const int height = head.be16(), width = head.be16();
    Raster raster("Image Systems RLC2", width, height, 1, 1, FlagBytePerPixel);
    raster.Origin = OriginRight;
    // Even an empty row takes two bytes for its count, so a file shorter than that cannot be of
    // this format, which has no signature to go by.
    if (!raster.sidesWithin(16000) || stream->Size < 4 + 2 * height)
        return tvkNotRecognised;
    return readCodedRows(stream, context, raster, 4, [&](ByteReader& in, ByteSink& row) {
        // The count is of pairs, so an even number of positions is left at each white run. With a
        // count of 1 and the positions 10 and 25, pixels 0 to 9 become white and 10 to 24 black.
        for (int left = 2 * in.be16(); left > 0 && !in.cut(); --left) {
            const size_t place = in.be16();
            if (place > row.size()) {
                if (left > 1)  // the next row would start in the middle of this row's numbers
                    context->PictureFlags |= tvkPictureIncomplete;
                return;
            }
            // Positions are absolute, so the run length is the distance from the pixels already
            // filled. A position that goes backwards gives an empty run instead of wrapping round.
            row.fill(left % 2 == 0, place - std::min(place, row.used()));
        }
    });
}

// Autologic data come in blocks that are independent of row boundaries.
class Blocks {
public:
    explicit Blocks(bool checksTags) : m_checksTags(checksTags) {}

    uint8_t next(ByteReader& in)
    {
        const int dataTag = 0xFF08;
        // A block head is a tag and a length in 16-bit words, so a length of 3 means 6 bytes. The
        // loop passes over empty blocks. The tag is read even if it is not checked, to stay in
        // step.
        while (m_left == 0 && !in.cut()) {
            if (in.be16() != dataTag && m_checksTags)
                in.giveUp();
            m_left = 2 * in.be16();
        }
        --m_left;
        return in.u8();
    }
    // The next byte of the same block; 0 at its end.
    uint8_t peek(ByteReader& in) const
    {
        if (m_left > 0 && in.left() == 0)
            in.giveUp();
        return m_left > 0 && in.left() > 0 ? *in.data() : 0;
    }

private:
    const bool m_checksTags;
    int m_left = 0;
};

short LoadGm(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int storedLevels = 255, countMark = 0x80;
    ByteReader head(stream, 18);
    const int width = head.at(4).be16(), height = head.be16(), levels = head.at(17).u8();
    if (head.cut())
        return tvkReadError;
    Raster raster("Autologic", width, height, levels >= 2 ? GetBitsPerColors(levels) : 8, 1,
                  FlagBytePerPixel);
    raster.invert();
    Blocks blocks(levels != storedLevels);
    // Kept outside the lambda, since a row may begin with a count that prolongs the last value of
    // the row before.
    uint8_t value = 0;
    return readCodedRows(stream, context, raster, 18, [&](ByteReader& in, ByteSink& row) {
        while (row.wants(in)) {
            uint8_t code = blocks.next(in);
            if (levels == storedLevels) {
                row.put(code);
                continue;
            }
            if (code < countMark) {
                value = code;
                // A value may be followed by a count with the top bit set: 0x05 0x83 gives 0x83 -
                // 0x80 + 1 = 4 pixels of value 5. Without a count it stands for one pixel. As peek
                // gives 0 at the end of a block, a count is not sought in the next one.
                code = blocks.peek(in) & countMark ? blocks.next(in) : countMark;
            }
            row.fill(value, size_t(code - countMark + 1));
        }
    });
}

}  // namespace

extern const FormatRows scannerFormats = {
    formatRow("adex", "ADEX", "img,rle").signature("PICT").reads(LoadAdex).byContent(),
    formatRow("pig", "Ricoh IS30", "pig").signature("\1\0").weak().reads(LoadRicoh).byContent(),
    formatRow("dcpy", "Datacopy", "img").signature("\xFF\xFF").weak().reads(LoadDatacopy).byContent(),
    formatRow("vit", "VITec", "vit").signature("\0\x5B\x07\x20").reads(LoadVitec).byContent(),
    formatRow("rlc2", "Image Systems RLC2 Graphic", "rlc").weak().reads(LoadRlc2),
    formatRow("gm", "Autologic", "gm,gm2,gm4").signature("\xFF\4\0\7").reads(LoadGm),
};
