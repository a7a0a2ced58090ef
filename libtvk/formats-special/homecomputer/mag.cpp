// MAKIchan pictures of Japanese computers. Each pair of bytes is either a literal or a copy of a nearby pair.
// The codes that select the source are stored as XOR differences from those of the previous row.
#include <algorithm>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// The source for each code, in pairs to the left and rows up. Code 0 is a literal.
const struct {
    uint8_t left, up;
} sources[16] = {{0, 0}, {1, 0}, {2, 0}, {4, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2},
                 {2, 2}, {0, 4}, {1, 4}, {2, 4}, {0, 8}, {1, 8}, {2, 8}, {0, 16}};

// Offsets are relative to the start of the header.
struct Blocks {
    size_t changeBits, changes, changesSize, pixels, pixelsSize;
};

bool unpack(ByteReader& in, const Blocks& blocks, size_t rowBytes, ByteSink& picture)
{
    const auto block = [&](size_t offset) {
        return ByteReader(in.at(offset).data(), in.size() - std::min(offset, in.size()));
    };
    MsbBitReader isChanged(in.at(blocks.changeBits));
    ByteReader changes = block(blocks.changes), pixels = block(blocks.pixels);
    std::vector<uint8_t> codes(rowBytes / 4);
    while (picture.wants(pixels) && !isChanged.cut())
        for (uint8_t& twoCodes : codes) {
            if (isChanged.get(1))
                twoCodes ^= changes.u8();
            for (const int code : {twoCodes >> 4, twoCodes & 15}) {
                const size_t back = 2 * sources[code].left + rowBytes * sources[code].up;
                if (code == 0)
                    picture.put(pixels, 2);
                else if (back <= picture.used())
                    picture.put(picture.data() + picture.used() - back, 2);
                else
                    picture.fill(0, 2);
            }
        }
    return !isChanged.cut() && !changes.cut() && !pixels.cut();
}

short LoadMag(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t commentAt = 31, longestComment = 512;
    ByteReader head(stream, commentAt + longestComment + 32 + 768);
    head.at(commentAt);
    while (head.u8() != 0x1A)
        if (head.cut() || head.position() >= commentAt + longestComment)
            return tvkNotRecognised;
    const int64_t base = int64_t(head.position());
    if (head.u8() != 0)
        return tvkNotRecognised;
    head.skip(2);
    const int bits = head.u8() & 0x80 ? 8 : 4, group = 32 / bits;
    const int left = head.le16() / group * group, top = head.le16(), right = head.le16() | (group - 1),
              bottom = head.le16();
    const Blocks blocks = {head.le32(), head.le32(), head.le32(), head.le32(), head.le32()};
    Raster raster("MAGIchan graphics", right - left + 1, bottom - top + 1, bits);
    uint32_t colours[256];
    for (int i = 0; i < 1 << bits; ++i) {
        const uint32_t green = head.u8(), red = head.u8(), blue = head.u8();
        colours[i] = red << 16 | green << 8 | blue;
    }
    raster.setColours(colours, size_t(1) << bits);
    const size_t end = std::max({blocks.changeBits + size_t(raster.storedBytes()) / 32,
                                 blocks.changes + blocks.changesSize, blocks.pixels + blocks.pixelsSize});
    if (head.cut() || int64_t(end) > stream->Size - base)
        return tvkNotRecognised;
    return readWholePicture(stream, context, raster, base, [&](ByteReader& in, ByteSink& picture) {
        return unpack(in, blocks, size_t(raster.BytesPerPlane), picture);
    });
}

}  // namespace

extern const FormatRows magFormats = {
    formatRow("mag", "MAKIchan Graphics", "mag").signature("MAKI02  ").reads(LoadMag).byContent(),
};
