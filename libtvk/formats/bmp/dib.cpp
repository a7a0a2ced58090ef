/*
 * Parses an uncompressed bitmap without a file header from a ByteReader and hands its rows to the
 * library. The header must be read before the rows, whose length follows from width, height and
 * bits, and both before load or deliver. The colour table and rows are plain pointers obtained
 * from the reader, and nothing here frees them.
 */
#include "libtvk/formats/bmp/dib.h"

#include <algorithm>

#include "libtvk/formats/bmp/layout.h"

uint32_t DibColorCount(int bits, uint32_t used)
{
    return used ? used : bits <= 8 ? 1u << bits : 0;
}

bool Dib::readHeader(ByteReader& in)
{
    // At 32 bits, a side of 1 << 20 makes rows of 4 MiB, so their length fits into an int.
    const int64_t longestSide = 1 << 20;
    const uint32_t size = in.le32();
    const int64_t columns = int32_t(in.le32()), lines = int32_t(in.le32());
    in.skip(2);
    bits = in.le16();
    const uint32_t compression = in.le32();
    in.skip(12);
    const uint32_t count = DibColorCount(bits, in.le32());
    in.skip(4);
    const bool isKnownDepth =
        bits == 1 || bits == 2 || bits == 4 || (bits > 0 && bits <= 32 && bits % 8 == 0);
    if (size < windowsHeaderSize || compression != Plain || !isKnownDepth || columns < 1 ||
        columns > longestSide || lines == 0 || std::abs(lines) > longestSide)
        return false;
    // The check above ensures size >= 40; a smaller one would make this unsigned difference wrap.
    in.skip(size - windowsHeaderSize);
    width = int(columns);
    height = int(std::abs(lines));
    isTopFirst = lines < 0;
    // The whole table is consumed, even beyond 256 entries, so that the rows are found behind it.
    // Only `colours` is capped, to what palette() can hold.
    table = in.take(size_t(count) * 4);
    colours = int(std::min(count, 256u));
    return !in.cut();
}

bool Dib::readRows(ByteReader& in)
{
    rows = in.take(rowBytes() * size_t(height));
    return rows;
}

void Dib::describe(_ld_info* info) const
{
    info->Width = width;
    info->Height = height;
    info->BitsPerPlane = int16_t(bits);
    info->BytesPerPlane = int(rowBytes());
    info->Origin = isTopFirst ? 0 : OriginBottom;
    info->Flags = bits == 32 ? FlagBgra | FlagAlphaIfUsed : bits == 24 ? uint32_t(FlagBgr) : 0;
}

std::vector<uint8_t> Dib::palette() const
{
    std::vector<uint8_t> triplets(3 * 256);
    for (int i = 0; i < colours; ++i)
        memcpy(&triplets[3 * size_t(i)], table + 4 * i, 3);
    return triplets;
}

short Dib::deliver(_ld_fileio* context, const _ld_info& info) const
{
    const std::vector<uint8_t> triplets = palette();
    RowFeeder feeder(context, info);
    if (bits <= 8)
        feeder.setPalette(PaletteBgr, 8, triplets.data());
    feeder.put(rows, rowBytes() * size_t(height));
    return feeder.result();
}

short Dib::load(_ld_fileio* context, _ld_info* info) const
{
    describe(info);
    const short stop = InitializeReadBlock(context, info);
    return stop ? stop : deliver(context, *info);
}
