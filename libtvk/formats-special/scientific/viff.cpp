// Khoros VIFF: a header of 1024 bytes in the byte order of the machine that wrote it, colour maps, and the
// bands one after another.
#include "libtvk/formats-special/shared/pixelorder.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

enum Storage { Bits = 0, Bytes = 1, Words = 2, Floats = 5 };

struct Header {
    Endian order;
    uint32_t width, height, location, images, bands, storage, encoding;
    uint32_t mapStorage, mapRows, mapSize, colourModel;
};

Header readHeader(ByteReader& head, Endian order)
{
    const auto at = [&](size_t offset) {
        return order == Endian::Big ? head.at(offset).be32() : head.at(offset).le32();
    };
    const bool hasMap = at(572) != 0 && at(584) != 0;
    return {order,
            at(520),
            at(524),
            at(548),
            at(556),
            at(560),
            at(564),
            at(568),
            at(576),
            hasMap ? at(580) : 0,
            hasMap ? at(584) : 0,
            at(600)};
}

const char* obstacleOf(const Header& h)
{
    if ((h.storage > Words && h.storage != Floats) || (h.bands == 3 && h.storage != Bytes))
        return "VIFF : Bad data storage type !";
    if (h.encoding != 0)
        return "VIFF : Bad data encoding scheme !";
    if (h.mapStorage > Bytes || h.mapRows > 3 || h.mapSize > 256 || (h.mapRows > 0 && h.storage == Words))
        return "VIFF : Bad map storage type !";
    if (h.colourModel > 1 && h.colourModel != 15)
        return "VIFF : Bad colorspace model !";
    if (h.location != 1)
        return "VIFF : Location type is not supported !";
    return h.images != 1 ? "VIFF : Can only read single image file !" : nullptr;
}

// Channels without a row of their own take the first.
void readMap(ByteReader& in, const Header& h, Raster& raster)
{
    uint8_t tables[3 * 256];
    for (size_t c = 0; c < 3; ++c)
        in.at(1024 + (c < h.mapRows ? c : 0) * h.mapSize).copy(tables + c * h.mapSize, h.mapSize);
    raster.setPalette(tables, h.mapSize, PaletteRgb | PaletteSeparate);
}

short LoadViff(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1024 + 3 * 256);
    const int machine = head.at(4).u8();
    const bool isBig = machine == 2 || machine == 10;
    const Header h = readHeader(head, isBig ? Endian::Big : Endian::Little);
    if (head.cut() || (!isBig && machine != 4 && machine != 8))
        return tvkNotRecognised;
    if (const char* const obstacle = obstacleOf(h))
        return tvkDecline(context, obstacle);
    const char* const comment = reinterpret_cast<const char*>(head.at(8).data());
    if (*comment)
        AddComment(context, comment, int(strnlen(comment, 512)));

    // The fourth band of a picture that names its colours is alpha.
    const bool isColour = h.bands == 3 || (h.bands == 4 && h.storage == Bytes && h.colourModel != 0);
    if (h.bands > 1 && !isColour)
        context->PictureFlags |= tvkPictureHoldsMore;
    Raster raster("Khoros Visualization image file", h.width, h.height, h.storage == Bits ? 1 : 8,
                  isColour ? h.bands : 1, isColour ? FlagSeparatePlanes | FlagAlphaIfUsed : 0);
    const int64_t offset = 1024 + h.mapRows * h.mapSize;
    const int sampleBytes = h.storage == Floats ? 4 : h.storage == Words ? 2 : 1;
    if (stream->Size - offset - raster.storedBytes() * sampleBytes >= 1024)  // another picture follows
        context->PictureFlags |= tvkPictureHoldsMore;
    if (h.storage == Bits) {
        raster.invert();
        return readStoredRows(stream, context, raster, {offset, 0, mirrorBits});
    }
    if (h.storage != Bytes)
        return readStretchedRows(stream, context, raster, offset,
                                 {h.storage == Words ? SampleType::S16 : SampleType::Float, h.order});
    if (h.mapRows > 0)
        readMap(head, h, raster);
    return readStoredRows(stream, context, raster, offset);
}

}  // namespace

extern const FormatRows viffFormats = {
    formatRow("viff", "Khoros Visualization Image file", "vif,viff,xv")
        .signature("\xAB\1")
        .reads(LoadViff)
        .byContent(),
};
