/*
 * Enlarges a ByteWriter's buffer and flushes its used bytes to a stream, keeping the memory for
 * reuse.
 */
#include "libtvk/core/io/bytewriter.h"

#include <algorithm>

#include "libtvk/core/io/stream.h"

void ByteWriter::grow(size_t size)
{
    m_bytes.resize(std::max<size_t>({256, m_bytes.size() * 2, m_used + size}));
}

void ByteWriter::writeTo(_tvk_iostream_* stream)
{
    if (m_used > 0)
        fwrite(m_bytes.data(), 1, m_used, stream->File);
    m_used = 0;
}
