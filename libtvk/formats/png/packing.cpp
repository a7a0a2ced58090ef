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

bool pngUnpackImage(_tvk_iostream_* stream, int64_t* position, unsigned char* rows, int64_t size)
{
    const int64_t most = size + size / 64 + 4096;  // compression hardly ever makes rows larger
    const int64_t room = std::min(stream->Size - *position, most);
    const PixelBlock packed(tvkPixelsAllock(room));
    const Decompressor unpacker(libdeflate_alloc_decompressor());
    if (!packed || !unpacker || fseeko(stream->File, *position, SEEK_SET))
        return false;
    // IDAT chunks often hold only a few kilobytes each: read them all at once, then join their data in place.
    ByteReader chunks(packed.get(), fread(packed.get(), 1, size_t(room), stream->File));
    size_t used = 0;
    for (;;) {
        const size_t length = chunks.be32();
        const uint8_t* const type = chunks.data();
        if (chunks.be32() != be32Of("IDAT"))
            break;
        const uint8_t* const data = chunks.take(length);
        if (!data || chunks.be32() != libdeflate_crc32(0, type, length + 4))
            return false;
        memmove(&packed[used], data, length);
        used += length;
        *position += int64_t(length) + 12;
    }
    const libdeflate_result result =
        libdeflate_zlib_decompress(unpacker.get(), packed.get(), used, rows, size_t(size), nullptr);
    return result == LIBDEFLATE_SUCCESS;
}

PngPacker::PngPacker(int rowBytes, int pixelBytes, int height, int filter)
    : m_rowBytes(size_t(rowBytes)),
      m_pixelBytes(size_t(pixelBytes)),
      m_filter(filter),
      m_row(m_rowBytes + m_pixelBytes),
      m_above(m_rowBytes + m_pixelBytes),
      m_trial(m_rowBytes)
{
    const int64_t size = (int64_t(rowBytes) + 1) * height;
    if (size <= tvkMemoryLimit / 2)  // the compressed data need memory too
        m_stored.reset(tvkPixelsAllock(size));
}

void PngPacker::add(const unsigned char* row)
{
    std::copy(row, row + m_rowBytes, &m_row[m_pixelBytes]);
    const int first = m_filter == PngFilterBest ? int(PngFilterNone) : m_filter;
    const int last = m_filter == PngFilterBest ? int(PngFilterPaeth) : m_filter;
    unsigned char* const best = &m_stored[m_used];
    unsigned leastCost = 0;
    for (int filter = first; filter <= last; ++filter) {
        pngApplyFilter(filter, &m_row[m_pixelBytes], &m_above[m_pixelBytes], m_trial.data(), int(m_rowBytes),
                       int(m_pixelBytes));
        const unsigned cost = pngFilterCost(m_trial.data(), int(m_rowBytes));
        if (filter > first && cost >= leastCost)
            continue;
        leastCost = cost;
        best[0] = (unsigned char)filter;
        std::copy(m_trial.begin(), m_trial.end(), best + 1);
    }
    m_used += m_rowBytes + 1;
    m_row.swap(m_above);
}

PixelBlock PngPacker::pack(int level, size_t* size)
{
    const Compressor packer(libdeflate_alloc_compressor(level));
    if (!packer)
        return nullptr;
    const size_t most = libdeflate_zlib_compress_bound(packer.get(), m_used);
    PixelBlock packed(tvkPixelsAllock(int64_t(most)));
    if (packed)
        *size = libdeflate_zlib_compress(packer.get(), m_stored.get(), m_used, packed.get(), most);
    return packed;
}
