// WordPerfect Graphics, version 1. Only the first bitmap among the drawing's records is read.
#include <algorithm>

#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

enum RecordType { PlainBitmap = 11, ColourMap = 14, PlacedBitmap = 20 };

size_t readRecordLength(ByteReader& in)
{
    // Lengths come in three sizes: one byte; FF and a word; or FF, a word with its top bit set and
    // a second word with the low half. FF 01 80 34 12 gives 0x11234.
    const size_t byte = in.u8();
    if (byte != 0xFF)
        return byte;
    const size_t word = in.le16();
    return word & 0x8000 ? (word & 0x7FFF) << 16 | in.le16() : word;
}

// Decodes over the previous row's content. Returns how many times the row occurs in the picture.
int decodeRow(ByteReader& in, ByteSink row)
{
    while (row.wants(in)) {
        // Codes 01 to 7F copy that many bytes, 81 to FF repeat the next byte, 80 writes a stated
        // number of FF bytes, and 00 ends the row with a repeat count. So 83 00 gives three zero
        // bytes.
        const int code = in.u8();
        const size_t count = size_t(code & 0x7F);
        if (code == 0)
            return in.u8();
        if (code < 0x80)
            row.put(in, count);
        else if (count > 0)
            row.fill(in.u8(), count);
        else
            row.fill(0xFF, in.u8());
    }
    return 1;
}

short LoadWpg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    if (!file.at(8).accept("\1\x16\1"))  // product, kind of file, version
        return tvkNotRecognised;
    file.at(file.at(4).le32());

    uint8_t palette[3 * 256] = {};
    bool hasPalette = false;
    int type;
    for (;;) {
        type = file.u8();
        const size_t length = readRecordLength(file), end = file.position() + length;
        if (length == 0 || file.cut())
            return tvkDecline(context, "WPG : No bitmap !");
        if (type == PlainBitmap || type == PlacedBitmap)
            break;
        if (type == ColourMap) {
            // Both numbers are limited to the palette's 256 entries: with a first entry of 250 and
            // a count of 20, six are copied.
            const size_t first = std::min<size_t>(file.le16(), 256);
            file.copy(palette + 3 * first, 3 * std::min<size_t>(file.le16(), 256 - first));
            hasPalette = true;
        }
        file.at(end);
    }

    file.skip(type == PlacedBitmap ? 10 : 0);
    const int width = file.le16(), height = file.le16(), bits = file.le16();
    const int xDpi = file.le16(), yDpi = file.le16();
    Raster raster("Word Perfect Bitmap", width, height, bits);
    if (!raster.sidesWithin(15999))
        return tvkDecline(context, "WPG : No bitmap !");
    if (bits > 8)
        return tvkNotRecognised;
    raster.Compression = CompressionRle;
    if (type == PlacedBitmap) {
        raster.Xdpi = xDpi;
        raster.Ydpi = yDpi;
    }
    if (hasPalette && bits > 1)
        raster.setPalette(palette, 256);

    // Kept between rows, because a row that starts with code 00 leaves it unchanged and so repeats
    // the row before. A repeat count of 0 yields no row, and decoding goes on until there is one
    // to hand out or the data ends.
    std::vector<uint8_t> decoded(size_t(raster.BytesPerPlane));
    int copies = 0;
    return makeRows(stream, context, raster, [&](int, uint8_t* row) {
        while (copies == 0 && !file.cut())
            copies = decodeRow(file, {decoded.data(), decoded.size()});
        --copies;
        std::copy(decoded.begin(), decoded.end(), row);
        return !file.cut();
    });
}

}  // namespace

extern const FormatRows wpgFormats = {
    documentRow("wpg", "Word Perfect Graphics (images)", "wpg").signature("\xFFWPC").reads(LoadWpg),
};
