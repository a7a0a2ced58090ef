// Satellite scenes and charts.
#include "libtvk/formats-special/scientific/bands.h"
#include "libtvk/formats-special/shared/stretch.h"
#include "libtvk/formats-special/shared/textfields.h"

namespace {

// The header's offset and scale convert samples to physical values. After the stretch only the sign of the
// scale matters.
short LoadByuSir(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 512);
    // The header is an array of signed 16-bit big-endian words, addressed by index.
    const auto word = [&](size_t index) { return int16_t(head.at(2 * index).be16()); };
    const int scale = word(10), headerBlocks = word(40), kind = word(47);
    const SampleType type = kind == 1 ? SampleType::S8 : kind == 4 ? SampleType::Float : SampleType::S16;
    Raster raster("BYU SIR", word(0), word(1), 8);
    raster.Origin = OriginBottom;
    // A negative scale makes larger samples mean smaller values, so the greys are reversed. Floats
    // are taken as they are.
    if (scale < 0 && type != SampleType::Float)
        raster.invert();
    // The header is counted in blocks of 512 bytes, and a count of 0 is taken as one block.
    return readStretchedRows(stream, context, raster, 512 * (headerBlocks ? headerBlocks : 1),
                             {type, Endian::Big});
}

// A record for each line of each band.
short LoadSpot(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Each record starts with 32 bytes that are not pixels.
    const int prefix = 32;
    ByteReader head(stream, 256);
    const uint32_t offset = head.at(8).be32();
    // The text is tested at byte 12, where reading the offset has left the reader, so the order of
    // these two steps matters.
    if ((offset != 5400 && offset != 8640 && offset != 10980 && offset != 12240) || !head.accept("A   "))
        return tvkNotRecognised;
    const auto number = [&](size_t at, size_t size) { return readDecimalField(head.at(at), size); };
    const int record = number(186, 6), bands = number(232, 4), shown = int(shownBands(bands, context));
    Raster raster("SPOT image", number(248, 8), number(236, 8), 8, shown, shown > 2 ? uint32_t(FlagBgr) : 0);
    // The last test ensures that a record holds its prefix and a full line, on which joinBands
    // relies.
    if (number(216, 4) != 8 || number(220, 4) != 1 || number(224, 4) != 1 || bands > 4 ||
        record < prefix + raster.Width)
        return tvkNotRecognised;
    // Puts the bands of a line one after another in the row. With records of 3060 bytes, the
    // pixels of the third band start at 2 * 3060 + 32 = 6152.
    const auto joinBands = [&](ByteReader& stored, uint8_t* row) {
        for (int band = 0; band < shown; ++band)
            stored.at(size_t(band * record + prefix)).copy(row + band * raster.Width, size_t(raster.Width));
    };
    // The step covers the records of all bands, including any that are not shown.
    return readStoredRows(stream, context, raster, {offset, int64_t(record) * bands, joinBands});
}

short LoadAVHRR(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 38);
    const int width = head.at(34).be16(), height = head.be16();
    Raster raster("AVHRR Image", width, height, 8);
    // The size must be exactly the 1024-byte header and two bytes for each pixel, which confirms
    // the dimensions read above.
    if (stream->Size != 1024 + 2 * raster.storedBytes())
        return tvkNotRecognised;
    return readShiftedRows(stream, context, raster, 1024, Endian::Big, 7);
}

// There is no header: the sides are fixed and the pixels start at byte 0.
short LoadImi(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster("TMSat", 1020, 1020, 8);
    return readRowsToEnd(stream, context, raster, ByteReader(stream, 0));
}

short LoadAirnav(_tvk_iostream_* stream, _ld_fileio* context)
{
    // 54 bytes of header and 256 colours of 4 bytes make 1078, which is also where the pixels
    // start.
    ByteReader head(stream, 1078);
    const uint32_t width = head.at(18).le32(), height = head.le32();
    Raster raster("Airnav", width, height, 8);
    raster.Origin = OriginBottom;
    // Rows are stored in multiples of 4 bytes, so a width of 101 takes 104.
    raster.padRowsTo(4);
    uint32_t colours[256];
    // Moves the reader to the colour table; the loop then reads on from there.
    head.at(54);
    // The fourth byte of each entry is not part of the colour and is masked off.
    for (uint32_t& colour : colours)
        colour = head.le32() & 0xFFFFFF;
    raster.setColours(colours, 256);
    // The sides come unchecked from the header, so they are limited before any row is read.
    return raster.sidesWithin(16000) ? readStoredRows(stream, context, raster, 1078)
                                     : short(tvkNotRecognised);
}

}  // namespace

extern const FormatRows remoteSensingFormats = {
    formatRow("byusir", "BYU SIR", "sir").weak().reads(LoadByuSir),
    formatRow("spot", "SPOT", "dat").signature("\0\0\0\1\x3F\xC0\x12\x12").reads(LoadSpot),
    formatRow("sst", "AVHRR Image", "sst").signature("\xD5\xC8").exactSize().reads(LoadAVHRR),
    formatRow("imi", "TMSat image", "imi").exactSize().reads(LoadImi),
    formatRow("anv", "AirNav", "anv").signature("AN").weak().reads(LoadAirnav).byContent(),
};
