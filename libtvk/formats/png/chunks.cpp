/*
 * Walks through the chunks of a PNG file and writes chunks to memory. A call of next finds the
 * head of a chunk, and read then fetches its data if they are wanted; both ways use the same
 * checksum.
 */
#include "libtvk/formats/png/chunks.h"

#include <endian.h>
#include <libdeflate.h>

#include "libtvk/core/bitmap/memory.h"

const unsigned char pngSignature[pngSignatureSize] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

namespace {

uint32_t checksum(uint32_t type, const void* data, size_t size)
{
    // The checksum covers type and data but not the length, with the type in the file's byte
    // order.
    const uint32_t stored = htobe32(type);
    return libdeflate_crc32(libdeflate_crc32(0, &stored, sizeof stored), data, size);
}

void addNumber(PngBytes* file, uint32_t number)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        file->push_back((unsigned char)(number >> shift));
}

}  // namespace

bool PngChunks::next()
{
    if (m_type == be32Of("IEND"))
        return false;
    m_at = m_next;
    m_size = m_file.u32(m_at);
    m_type = m_file.u32(m_at + 4);
    // Length, type and checksum take 12 bytes: 13 bytes of data at 8 put the next chunk at 33.
    m_next += int64_t(m_size) + 12;
    return m_next <= m_file.size();
}

bool PngChunks::read(PngBytes* data)
{
    const int64_t headSize = 8;
    if (int64_t(m_size) > tvkMemoryLimit || fseeko(m_stream->File, m_at + headSize, SEEK_SET))
        return false;
    data->resize(m_size);
    if (fread(data->data(), 1, m_size, m_stream->File) != m_size)
        return false;
    // The stored checksum follows the data directly, so the stream is already there.
    return tvkStreamReadLongMsbf(m_stream) == checksum(m_type, data->data(), m_size);
}

PngBytes pngNewFile()
{
    return PngBytes(pngSignature, pngSignature + pngSignatureSize);
}

void pngAddChunk(PngBytes* file, uint32_t type, const void* data, size_t size)
{
    addNumber(file, uint32_t(size));
    addNumber(file, type);
    const unsigned char* const bytes = static_cast<const unsigned char*>(data);
    file->insert(file->end(), bytes, bytes + size);
    addNumber(file, checksum(type, data, size));
}
