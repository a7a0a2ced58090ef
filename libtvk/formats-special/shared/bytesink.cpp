#include "libtvk/formats-special/shared/bytesink.h"

#include <zlib.h>

#include <algorithm>
#include <climits>

void ByteSink::put(const void* data, size_t size)
{
    size = std::min(size, room());
    std::copy_n(static_cast<const uint8_t*>(data), size, m_data + m_used);
    m_used += size;
}

void ByteSink::put(ByteReader& in, size_t size)
{
    put(in.data(), std::min(size, in.left()));
    in.skip(size);
}

void ByteSink::fill(uint8_t value, size_t count)
{
    count = std::min(count, room());
    std::fill_n(m_data + m_used, count, value);
    m_used += count;
}

void ByteSink::repeat(const void* pattern, size_t size, size_t count)
{
    for (; count > 0 && size > 0 && !full(); --count)
        put(pattern, size);
}

bool ByteSink::inflate(ByteReader& in)
{
    z_stream stream = {};
    stream.next_in = const_cast<Bytef*>(in.data());
    stream.avail_in = uInt(std::min<size_t>(in.left(), UINT_MAX));
    stream.next_out = m_data + m_used;
    stream.avail_out = uInt(std::min<size_t>(room(), UINT_MAX));
    const int zlibOrGzip = MAX_WBITS + 32;
    if (inflateInit2(&stream, zlibOrGzip) != Z_OK)
        return false;
    const int state = ::inflate(&stream, Z_FINISH);
    in.skip(stream.total_in);
    m_used += stream.total_out;
    inflateEnd(&stream);
    return full() && (state == Z_STREAM_END || state == Z_BUF_ERROR);
}
