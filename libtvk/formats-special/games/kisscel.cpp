// KiSS paper doll cels, whose palette is in a ".kcf" side file, and a variant with an embedded palette.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats-special/shared/sidefile.h"

namespace {

const char name[] = "KiSS Cel";

// The oldest files have no header and sixteen colours of 12 bits.
void readPaletteFile(const _tvk_iostream_* stream, Raster& raster)
{
    // Only cels with indexes need the side file; without it, the raster is left as it is.
    const OwnedStream file = raster.BitsPerPlane <= 8 ? openSideFile(stream, "kcf") : nullptr;
    if (!file)
        return;
    ByteReader in(file.get(), 32 + 768);
    const bool hasHeader = in.accept("KiSS"), isShort = !hasHeader || in.at(5).u8() == 12;
    in.at(hasHeader ? 32 : 0);
    // Limited by the colours that the file really holds: a 12-bit palette of 40 bytes with a
    // header has 8 / 2 = 4, even if the cel could use 16.
    const size_t count =
        std::min(size_t(hasHeader ? 1 << raster.BitsPerPlane : 16), in.left() / (isShort ? 2 : 3));
    if (count == 0)
        return;
    if (!isShort)
        return raster.readPalette(in, count);
    std::vector<uint32_t> colours(count);
    for (uint32_t& colour : colours) {
        const uint32_t redAndBlue = in.u8(), green = in.u8() & 15u;
        // Each 4-bit component becomes the high half of its byte: the bytes AB 0C give red A0,
        // green C0 and blue B0, or 0xA0C0B0.
        colour = (redAndBlue & 0xF0) << 16 | green << 12 | (redAndBlue & 15) << 4;
    }
    raster.setColours(colours.data(), count);
}

short LoadCel(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 800);
    if (head.accept("\x19\x91")) {
        const int width = head.le16(), height = head.le16();
        Raster raster(name, width, height, 8);
        raster.readPalette(head.at(32), 256);
        return readRowsToEnd(stream, context, raster, head);
    }
    const bool hasHeader = head.accept("KiSS");
    // Without a header the file starts directly with width and height, the depth is 4 bits and the
    // rows start at 4.
    const int bits = hasHeader ? head.at(5).u8() : 4, width = head.at(hasHeader ? 8 : 0).le16(),
              height = head.le16();
    Raster raster(name, width, height, bits, 1, bits > 24 ? uint32_t(FlagBgra) : 0);
    // A file without a header has no signature either, so its size must match the picture, with at
    // most 256 bytes over, including the 4 bytes of the sides.
    const int64_t spare = stream->Size - raster.storedBytes();
    if (!hasHeader && (spare < 0 || spare > 256))
        return tvkNotRecognised;
    readPaletteFile(stream, raster);
    return readStoredRows(stream, context, raster, hasHeader ? 32 : 4);
}

}  // namespace

extern const FormatRows kissCelFormats = {
    formatRow("cel", "Kiss Cel", "cel").exactSize().reads(LoadCel),
};
