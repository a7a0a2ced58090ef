// B3D pictures: chunks of typed fields, then a block for each channel of each row.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"

namespace {

enum Item { ChunkStart = 1, Separator = 2 };

struct Header {
    uint32_t colourKind = 0, width = 0, height = 0, channels = 0;
};

// Expects the type byte to be consumed already. Types from 128 on are followed by a 32-bit length;
// a smaller type beyond the table takes no bytes.
void B3dSkipField(ByteReader& in, size_t type)
{
    const uint8_t B3dFieldSizes[] = {0, 8, 0, 0, 0, 0, 0, 0, 0, 0,  0,  1,  1, 2,
                                     2, 4, 4, 8, 8, 4, 8, 1, 8, 12, 24, 48, 96};
    in.skip(type >= 128 ? in.be32() : type < sizeof B3dFieldSizes ? B3dFieldSizes[type] : 0);
}

// Reads `count` 32-bit fields and returns the last.
uint32_t readFields(ByteReader& in, size_t count = 1)
{
    // A field is a type byte and 4 bytes of value. For 3 fields this skips 11 of 15 bytes: two
    // whole fields and the last type byte. A count of 0 would wrap around.
    in.skip(5 * count - 4);
    return in.be32();
}

// Leaves the reader at the pixel data.
bool readChunks(ByteReader& in, Header& h)
{
    // Only the "BdVx" chunk ends the search early. If the data run out first, the result is still
    // true, but the channel count stays 0, which LoadB3d declines for either colour kind.
    while (in.left() > 0) {
        const int item = in.u8();
        if (item == Separator)
            continue;
        if (item != ChunkStart)
            return false;
        const uint32_t name = in.be32();
        const int32_t value = int32_t(in.be32());
        if (name == be32Of("BdVx")) {
            h.width = readFields(in, 3);
            h.height = readFields(in);
            h.channels = readFields(in);
            break;
        }
        if (name == be32Of("BdTx") && value >= 0) {
            readFields(in, 2);
            if (value == 1)
                h.colourKind = readFields(in);
        }
        // Looks at the next byte without consuming it, so that the marker of the next chunk is
        // left for the outer loop.
        while (in.left() > 0 && *in.data() != ChunkStart && *in.data() != Separator)
            B3dSkipField(in, in.u8());
    }
    return true;
}

// False for an unknown compression.
bool decodeChannel(ByteReader& in, uint8_t* channel, size_t width)
{
    enum { Stored, PackBits };
    // Only the low byte of the 16-bit value tells the compression.
    const int compression = in.be16() & 0xFF;
    in.skip(1);
    const size_t size = in.be32();
    const uint8_t* const bytes = in.take(size);
    ByteReader block(bytes, bytes ? size : 0);
    if (compression == Stored)
        block.copy(channel, std::min(width, block.size()));
    else if (compression == PackBits && tvkUnpackBits(block, channel, int(width)))
        in.giveUp();
    return compression <= PackBits;
}

short LoadB3d(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Grey = 2, Colour = 4 };
    ByteReader in(stream);
    Header h;
    if (!readChunks(in.at(8), h))
        return tvkNotRecognised;
    if (h.colourKind == Grey ? h.channels != 1 : h.colourKind != Colour || h.channels < 3 || h.channels > 4)
        return tvkDecline(context, "B3D : Bad colormode !");
    Raster raster("B3D", h.width, h.height, 8, h.channels);
    bool isKnown = true;
    const short result = makeRows(stream, context, raster, [&](int, uint8_t* row) {
        // Channels are stored one after another within a row: at a width of 100, the second starts
        // at byte 100. After an unknown compression, the rest are not read, because the flag must
        // stay false.
        for (size_t c = 0; c < h.channels && isKnown; ++c)
            isKnown = decodeChannel(in, row + c * h.width, h.width);
        return isKnown && !in.cut();
    });
    // The row function returns false both for cut data and for an unknown compression; the flag
    // tells which message is due.
    return isKnown ? result : tvkDecline(context, "B3D : Bad compression !");
}

}  // namespace

extern const FormatRows b3dFormats = {
    formatRow("b3d", "B3D (images)", "b3d").signature("AC4DBody").reads(LoadB3d).byContent(),
};
