#include "libtvk/core/io/bytereader.h"

#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/io/stream.h"

ByteReader::ByteReader(_tvk_iostream_* stream) : ByteReader(stream, size_t(tvkMemoryLimit)) {}

// Allocates only for the bytes that really exist, never for a size that the file claims.
ByteReader::ByteReader(_tvk_iostream_* stream, size_t size)
{
    const int64_t there = std::clamp<int64_t>(stream->Size - ftello(stream->File), 0, tvkMemoryLimit);
    size = std::min(size, size_t(there));
    m_owned = tvkPixelsAllock(int64_t(size));
    m_begin = m_at = m_owned;
    m_end = m_begin + (m_owned ? fread(m_owned, 1, size, stream->File) : 0);
}

ByteReader::~ByteReader()
{
    tvkPixelsFree(m_owned);
}
