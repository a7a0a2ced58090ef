// NIST IHead, used for fingerprint cards and forms: a header of decimal text, then uncompressed rows, Group 4
// data, or predictive coding as in lossless JPEG.
#include <algorithm>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/fax/page.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// Codes have at most 10 bits. Category 9 covers differences from -511 to 511.
const int longestCode = 10, largestCategory = 9;

// Describes a canonical Huffman code by its lengths alone. The values point into the coded block,
// which must outlive the table.
struct NistHuffTable {
    uint8_t counts[longestCode];  // the number of codes of each length
    const uint8_t* values;
    int valueCount;

    // The number of bits of the next difference; -1 for a code that the table does not have.
    int readCategory(MsbBitReader& bits) const
    {
        // Codes of one length are consecutive numbers. With counts 0, 2, 1 the codes are 00, 01
        // and 100: after two bits firstIndex is 2 and firstCode is (0 + 2) << 1 = 4, so the bits
        // 100 select value 2 + 4 - 4 = 2.
        int code = 0, firstCode = 0, firstIndex = 0;
        for (const int count : counts) {
            code = code << 1 | int(bits.get(1));
            if (code - firstCode < count) {
                const int index = firstIndex + code - firstCode;
                // The counts may promise more codes than there are values, so the index is checked
                // before use.
                return index < valueCount && values[index] <= largestCategory ? values[index] : -1;
            }
            firstIndex += count;
            firstCode = (firstCode + count) << 1;
        }
        return -1;
    }
};

// Estimates the sample about to be stored at pixel, whose index is at, from samples decoded
// earlier. Only addresses before pixel are read.
int predict(int predictor, const uint8_t* pixel, size_t at, size_t width)
{
    // The first row has nothing above it, so it uses the left neighbour whatever the predictor is,
    // and 128 for the very first sample.
    if (at < width)
        return at == 0 ? 128 : pixel[-1];
    const uint8_t* const above = pixel - width;
    // The first column has no left neighbour in its own row, so it takes the sample above.
    if (at % width == 0)
        return *above;
    // Left, above and above left. For 100, 110 and 105, predictor 4 gives 105 and predictor 5
    // gives 100 + 55 - 52 = 103.
    const int a = pixel[-1], b = above[0], c = above[-1];
    const int predictions[] = {
        0, a, b, c, a + b - c, a + (b >> 1) - (c >> 1), b + (a >> 1) - (c >> 1), (a + b) >> 1};
    return predictor < 8 ? predictions[predictor] : 0;
}

bool decodeNistLossless(ByteReader& in, size_t width, ByteSink& picture)
{
    NistHuffTable table;
    // The first byte counts the ten lengths and the values together, so 19 means 9 values. Smaller
    // counts than 10 give an empty list.
    table.valueCount = std::max(in.u8() - longestCode, 0);
    in.copy(table.counts, longestCode);
    table.values = in.take(size_t(table.valueCount));
    const int predictor = in.u8();
    if (in.cut())
        return false;
    for (MsbBitReader bits(in); !picture.full();) {
        const int category = table.readCategory(bits);
        if (category < 0)
            return false;
        // The upper half of a category's codes are positive differences and the lower half
        // negative. In category 3 the bits 101 mean 5, while 010 is 2, below 4, and means 2 - 7 =
        // -5.
        int difference = int(bits.get(category));
        if (category > 0 && difference < 1 << (category - 1))
            difference -= (1 << category) - 1;
        // Checked after the difference bits as well, so that no sample is stored from bits beyond
        // the end of the data.
        if (bits.cut())
            return false;
        // The sum wraps to 8 bits: a prediction of 250 and a difference of 10 store 4.
        picture.put(
            uint8_t(predict(predictor, picture.data() + picture.used(), picture.used(), width) + difference));
    }
    return true;
}

short LoadNist(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Stored = 0, Group4 = 2, Lossless = 6 };
    // The pixel data starts at byte 296, after an 8-digit record length and the record itself.
    const int recordSize = 288, offset = 8 + recordSize;
    ByteReader head(stream, offset);
    // There is no signature to test, so the record length, written as decimal text, has to be 288.
    if (readDecimalField(head, 8) != recordSize || head.size() < offset)
        return tvkNotRecognised;
    head.skip(106);
    const auto next = [&] { return readDecimalField(head, 8); };
    // Each call takes the next 8 characters, so these declarations must stay in the order of the
    // header fields, the first of which is at byte 114.
    const int width = next(), height = next(), depth = next(), density = next(), coding = next(),
              codedSize = next();
    if (depth != 1 && depth != 8)
        return tvkNotRecognised;
    Raster raster("NIST IHDR", width, height, depth);
    raster.Xdpi = raster.Ydpi = std::max(density, 0);
    if (coding == Stored) {
        // Only one-bit samples are inverted; 8-bit grey levels are used as stored.
        if (depth == 1)
            raster.invert();
        return readStoredRows(stream, context, raster, offset);
    }
    if (coding == Group4 && depth == 1)
        return readFaxPage(stream, context, raster, offset, group4MsbFirst);
    if (coding != Lossless || depth != 8)
        return tvkDecline(context, "NIST: Compression is not supported !");
    raster.Compression = CompressionJpeg;
    return readWholePicture(stream, context, raster, offset, [&](ByteReader& in, ByteSink& picture) {
        // Confines the decoder to the length given in the header, or to what is left if that is
        // less. A negative length becomes 0, which the decoder rejects for want of a table.
        ByteReader block(in.data(), std::min(in.left(), size_t(std::max(codedSize, 0))));
        return decodeNistLossless(block, size_t(width), picture);
    });
}

}  // namespace

extern const FormatRows nistFormats = {
    formatRow("nist", "NIST ihdr", "pct").reads(LoadNist).byContent(),
};
