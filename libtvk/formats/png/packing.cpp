#include "libtvk/formats/png/packing.h"

#include <libdeflate.h>

#include <algorithm>

#include "libtvk/formats/png/filters.h"

namespace {

struct CompressorRelease {
    void operator()(libdeflate_compressor* packer) const { libdeflate_free_compressor(packer); }
};
typedef std::unique_ptr<libdeflate_compressor, CompressorRelease> Compressor;

struct DecompressorRelease {
    void operator()(libdeflate_decompressor* unpacker) const { libdeflate_free_decompressor(unpacker); }
};
typedef std::unique_ptr<libdeflate_decompressor, DecompressorRelease> Decompressor;

}  // namespace

PixelBlock pngUnpackImage(_tvk_iostream_* stream, int64_t* position, int64_t size)
{
    const int64_t most = size + size / 64 + 4096;  // packing hardly ever makes rows larger
    const int64_t room = std::min(stream->Size - *position, most);
    PixelBlock rows(tvkPixelsAllock(size + pngSpareBytes));
    const PixelBlock packed(tvkPixelsAllock(room));
    const Decompressor unpacker(libdeflate_alloc_decompressor());
    if (!rows || !packed || !unpacker || fseeko(stream->File, *position, SEEK_SET))
        return nullptr;
    // The file's chunks often hold a few kilobytes each: read at once, their data move together afterwards.
    ByteReader chunks(packed.get(), fread(packed.get(), 1, size_t(room), stream->File));
    size_t used = 0;
    for (;;) {
        const size_t length = chunks.be32();
        const uint8_t* const type = chunks.data();
        if (chunks.be32() != pngType("IDAT"))
            break;
        const uint8_t* const data = chunks.take(length);
        if (!data || chunks.be32() != libdeflate_crc32(0, type, length + 4))
            return nullptr;
        memmove(&packed[used], data, length);
        used += length;
        *position += int64_t(length) + 12;
    }
    const libdeflate_result result =
        libdeflate_zlib_decompress(unpacker.get(), packed.get(), used, rows.get(), size_t(size), nullptr);
    return result == LIBDEFLATE_SUCCESS ? std::move(rows) : nullptr;
}

PngPacker::PngPacker(int rowBytes, int pixelBytes, int height, int filter)
    : rowBytes_(size_t(rowBytes)),
      pixelBytes_(size_t(pixelBytes)),
      filter_(filter),
      row_(rowBytes_ + pixelBytes_),
      above_(rowBytes_ + pixelBytes_),
      trial_(rowBytes_)
{
    const int64_t size = (int64_t(rowBytes) + 1) * height;
    if (size <= tvkMemoryLimit / 2)  // the packed form needs room too
        stored_.reset(tvkPixelsAllock(size));
}

void PngPacker::add(const unsigned char* row)
{
    std::copy(row, row + rowBytes_, &row_[pixelBytes_]);
    const int first = filter_ == PngFilterBest ? int(PngFilterNone) : filter_;
    const int last = filter_ == PngFilterBest ? int(PngFilterPaeth) : filter_;
    unsigned char* const best = &stored_[used_];
    unsigned leastCost = 0;
    for (int filter = first; filter <= last; ++filter) {
        pngApplyFilter(filter, &row_[pixelBytes_], &above_[pixelBytes_], trial_.data(), int(rowBytes_),
                       int(pixelBytes_));
        const unsigned cost = pngFilterCost(trial_.data(), int(rowBytes_));
        if (filter > first && cost >= leastCost)
            continue;
        leastCost = cost;
        best[0] = (unsigned char)filter;
        std::copy(trial_.begin(), trial_.end(), best + 1);
    }
    used_ += rowBytes_ + 1;
    row_.swap(above_);
}

PixelBlock PngPacker::pack(int level, size_t* size)
{
    const Compressor packer(libdeflate_alloc_compressor(level));
    if (!packer)
        return nullptr;
    const size_t most = libdeflate_zlib_compress_bound(packer.get(), used_);
    PixelBlock packed(tvkPixelsAllock(int64_t(most)));
    if (packed)
        *size = libdeflate_zlib_compress(packer.get(), stored_.get(), used_, packed.get(), most);
    return packed;
}
