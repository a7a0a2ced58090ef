// MRF and PRF: blocks of 64 x 64 pixels, each split into quarters until a square has one value.
#include <algorithm>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Both formats share this header length: four bytes of signature, two 32-bit sides and one more
// byte, which only PRF looks at.
const int blockSize = 64, headerBytes = 13;

// One plane of a row of blocks, a byte for each pixel.
struct Band {
    uint8_t* pixels;
    size_t rowStep;
    int width, height;

    // Squares may stick out over the right and lower edges and are clipped here. In a picture 100
    // wide, a square of 64 at x = 64 sets 36 bytes a row. Testing x < width first keeps width - x
    // from going negative and turning into a huge size.
    void fill(int x, int y, int size, uint8_t value) const
    {
        for (int row = y; x < width && row < std::min(y + size, height); ++row)
            memset(pixels + size_t(row) * rowStep + x, value, size_t(std::min(size, width - x)));
    }
};

// Returns false for invalid data.
typedef std::function<bool(MsbBitReader& bits, const Band& band, int x)> BlockDecoder;

// Decodes 64 rows at once when y reaches a multiple of 64, then hands them out one by one from the
// buffer. The bit reader only moves forward, so rows have to be asked for from the top down
// without gaps.
short readBands(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const BlockDecoder& decode)
{
    const ByteReader in = pixelData(stream, context, headerBytes);
    MsbBitReader bits(in);
    const size_t rowBytes = size_t(tvkStoredRowBytes(raster));
    std::vector<uint8_t> rows;
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        rows.resize(blockSize * rowBytes);
        for (int plane = 0; y % blockSize == 0 && plane < raster.NumberOfPlanes; ++plane) {
            // Planes lie side by side within each buffered row: with a width of 100, plane 2
            // starts at byte 200. The last band may be lower than a block: 100 rows leave 36 for
            // the second one.
            const Band band = {&rows[size_t(plane * raster.Width)], rowBytes, raster.Width,
                               std::min(blockSize, raster.Height - y)};
            for (int x = 0; x < raster.Width; x += blockSize)
                if (!decode(bits, band, x) || bits.cut())
                    return false;
        }
        memcpy(row, &rows[size_t(y % blockSize) * rowBytes], rowBytes);
        return true;
    });
}

// Squares outside the picture are coded too.
void MrfDecodeBlock(MsbBitReader& bits, const Band& band, int x, int y, int size)
{
    // A square of one pixel cannot be split, so it has no split bit and its value follows
    // directly. For larger squares a 1 means "one value" and the next bit is that value; a whole
    // block of one colour thus takes two bits.
    if (size == 1 || bits.get(1))
        return band.fill(x, y, size, uint8_t(bits.get(1)));
    const int half = size / 2;
    // The quarters come in the order top left, top right, bottom left, bottom right; quarter 3 is
    // moved by half in both directions.
    for (int quarter = 0; quarter < 4; ++quarter)
        MrfDecodeBlock(bits, band, x + quarter % 2 * half, y + quarter / 2 * half, half);
}

short LoadMrf(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, headerBytes);
    const uint32_t width = head.at(4).be32(), height = head.be32();
    // FlagBytePerPixel gives the one-bit picture a byte for each pixel, which is what Band writes.
    Raster raster("Mrf", width, height, 1, 1, FlagBytePerPixel);
    return readBands(stream, context, raster, [](MsbBitReader& bits, const Band& band, int x) {
        MrfDecodeBlock(bits, band, x, 0, blockSize);
        // Any bit pattern is a valid MRF block. Data that ends too early is noticed by readBands,
        // which tests bits.cut() after each block.
        return true;
    });
}

// Each square stores how many further high bits all its pixels share, then those bits.
bool PrfDecodeBlock(MsbBitReader& bits, const Band& band, int x, int y, int size, int unknown, uint32_t known,
                    uint32_t highest)
{
    // Unlike in MRF, squares wholly outside the picture have no bits in the stream, so this has to
    // return before anything is read.
    if (x >= band.width || y >= band.height)
        return true;
    // The width of the count field is just enough for the number unknown: 4 bits for 8, 2 bits for
    // 3. unknown must not be 0 here, as __builtin_clz(0) is undefined; the return below keeps such
    // squares from being split further.
    const int countBits = 32 - __builtin_clz(unsigned(unknown));
    const int shared = size == 1 ? unknown : int(bits.get(countBits));
    // The field can hold more than there are bits left, for example 15 when 8 are unknown; a
    // larger value would make unknown negative.
    if (shared > unknown)
        return false;
    unknown -= shared;
    // The new bits go directly below those known already. With 8 unknown and 3 shared bits 101,
    // unknown drops to 5 and known becomes 160.
    known |= bits.get(shared) << unknown;
    if (unknown == 0) {
        // Stretches the value to 0..255: at a depth of 4, 9 becomes 9 * 255 / 15 = 153.
        band.fill(x, y, size, uint8_t(known * 255 / highest));
        return true;
    }
    const int half = size / 2;
    for (int quarter = 0; quarter < 4; ++quarter)
        if (!PrfDecodeBlock(bits, band, x + quarter % 2 * half, y + quarter / 2 * half, half, unknown, known,
                            highest))
            return false;
    return true;
}

short LoadPrf(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, headerBytes);
    const uint32_t width = head.at(4).be32(), height = head.be32();
    // The low five bits hold the depth less one, the high three the planes less one: 0x47 gives 8
    // bits and 3 planes.
    const int kind = head.u8(), depth = (kind & 31) + 1, planes = (kind >> 5) + 1;
    if (head.cut() || width == 0 || height == 0)
        return tvkNotRecognised;
    if (depth > 8)
        return tvkDecline(context, "PRF: pixel size incompatible!");
    if (planes != 3)
        return tvkDecline(context, "PRF: plane count incompatible!");
    Raster raster("Polychrome Recursive Format", width, height, 8, planes);
    return readBands(stream, context, raster, [&](MsbBitReader& bits, const Band& band, int x) {
        // The depth is 1 to 8 here, so the highest value is 1 to 255 and neither the shift nor the
        // division in PrfDecodeBlock can fail.
        return PrfDecodeBlock(bits, band, x, 0, blockSize, depth, 0, (1u << depth) - 1);
    });
}

}  // namespace

extern const FormatRows quadtreeFormats = {
    formatRow("mrf", "Marks Russel File", "mrf").signature("MRF1").reads(LoadMrf).byContent(),
    formatRow("prf", "Polychrome Recursive Format", "prf").signature("PRF1").reads(LoadPrf).byContent(),
};
