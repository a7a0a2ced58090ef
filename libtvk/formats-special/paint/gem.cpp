// GEM raster images: rows of bit planes, packed as solid runs, patterns and repeated rows. Some programs keep
// a palette in a longer header. True colour is not read.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"

namespace {

// Levels run from 0 to 63, which is why setPalette passes this table on with a depth of 6 bits.
// White comes first and black last.
const uint8_t GemStandardPalette[16][3] = {
    {63, 63, 63}, {63, 0, 0}, {0, 63, 0}, {63, 63, 0}, {0, 0, 63}, {63, 0, 63}, {0, 63, 63}, {43, 43, 43},
    {21, 21, 21}, {43, 0, 0}, {0, 43, 0}, {43, 43, 0}, {0, 0, 43}, {43, 0, 43}, {0, 43, 43}, {0, 0, 0}};

// `rest` is the part of the header after its first eight words.
void setPalette(Raster& raster, ByteReader& rest)
{
    const size_t colours = size_t(1) << raster.NumberOfPlanes, hyperPaintBytes = 34;
    // The tag takes four bytes, a skipped word two, and each colour three words, so 16 colours
    // need 102 bytes.
    if (rest.size() >= 6 + 6 * colours && rest.accept("XIMG")) {
        rest.skip(2);
        uint8_t palette[3 * 256];
        // Levels are in thousandths: 500 becomes 127, and larger values than 1000 count as 1000.
        // LoadImg has limited the planes to 8, so the 256 entries suffice.
        for (size_t i = 0; i < 3 * colours; ++i)
            palette[i] = uint8_t(std::min<int>(rest.be16(), 1000) * 255 / 1000);
        raster.setPalette(palette, colours);
    } else if (rest.size() == hyperPaintBytes && colours > 2 && rest.accept("\0\x80")) {
        raster.readPalette(rest, 16, PaletteAtariSt);
    } else if (colours == 16) {
        raster.setPalette(GemStandardPalette, 16, PaletteRgb, 6);
    } else if (colours == 2) {
        raster.invert();
    }
}

void decodeRow(ByteReader& in, ByteSink& row, size_t patternBytes)
{
    while (row.wants(in)) {
        // 0 is followed by a count and a pattern to repeat, 0x80 by a count and that many literal
        // bytes. In other codes the top bit selects the fill and the rest is the length: 0x85
        // gives five bytes of 0xFF.
        const size_t code = in.u8();
        if (code == 0) {
            const size_t count = in.u8();
            if (const uint8_t* const pattern = in.take(patternBytes))
                row.repeat(pattern, patternBytes, count);
        } else if (code == 0x80) {
            row.put(in, in.u8());
        } else {
            row.fill(code & 0x80 ? 0xFF : 0, code & 0x7F);
        }
    }
}

int dotsPerInch(int micrometres)
{
    // The header gives the size of a pixel, so 85 micrometres become 298 dots per inch. A size of
    // 0 leaves the resolution at 0.
    return micrometres > 0 ? int(25399.166666666668 / micrometres) : 0;
}

short LoadImg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 16);
    // The length is stored in words, so 8 means 16 bytes. A shorter one must be refused below
    // before 16 is subtracted from it, or the unsigned result would wrap.
    const size_t headerBytes = 2 * size_t(head.at(2).be16());
    const int planes = head.be16(), patternBytes = head.be16(), pixelWidth = head.be16(),
              pixelHeight = head.be16();
    const int width = head.be16(), height = head.be16();
    Raster raster("GEM Paint", width, height, 1, planes);
    if (headerBytes < 16 || int64_t(headerBytes) >= stream->Size || planes < 1 || planes > 8 ||
        !raster.sidesWithin(16000))
        return tvkNotRecognised;
    raster.Xdpi = dotsPerInch(pixelWidth);
    raster.Ydpi = dotsPerInch(pixelHeight);
    raster.Compression = CompressionRle;
    ByteReader rest(stream, headerBytes - 16);
    setPalette(raster, rest);

    std::vector<uint8_t> bytes(size_t(tvkStoredRowBytes(raster)));
    return readCodes(stream, context, raster, int64_t(headerBytes), [&](ByteReader& in, RowFeeder& rows) {
        // This prefix must be tested before decodeRow, which would take its first two bytes for a
        // pattern repeated 0 times.
        const int repeats = in.accept("\0\0\xFF") ? in.u8() : 1;
        ByteSink row(bytes.data(), bytes.size());
        decodeRow(in, row, size_t(patternBytes));
        // The row is unpacked once and put out as often as the prefix says. A row that was cut
        // short is dropped.
        for (int i = 0; i < repeats && !in.cut() && !rows.done(); ++i)
            rows.put(bytes.data(), bytes.size());
    });
}

}  // namespace

extern const FormatRows gemFormats = {
    formatRow("gem", "Digital Research (GEM Paint)", "img,gem")
        .signature("\0\1")
        .weak()
        .reads(LoadImg)
        .byContent(),
};
