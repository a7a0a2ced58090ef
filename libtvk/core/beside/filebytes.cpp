/*
 * Serves a file's bytes at any offset from one window in memory, so that small reads close
 * together cost one disk access. Searches and numbers go through piece, which keeps the size, the
 * read budget and the failure flag up to date. After a failure the size shrinks to what could be
 * read, which ends walks bounded by size().
 */
#include "libtvk/core/beside/filebytes.h"

#include <algorithm>

#include "libtvk/core/io/stream.h"

FileBytes::FileBytes(_tvk_iostream_* stream, int page)
    : m_stream(stream), m_size(stream->Size), m_readerStop(ftello(stream->File)), m_isFirstPage(page == 0)
{
}

// The file is read, not mapped: a mapped one that shrinks, or whose card is pulled out, ends the program.
std::string_view FileBytes::piece(int64_t at, int64_t size)
{
    const int64_t usualWindow = 1 << 12;
    if (at < 0 || at >= m_size || size <= 0)
        return {};
    size = std::min({size, largestPiece, m_size - at});
    const int64_t windowEnd = m_windowStart + int64_t(m_window.size());
    // A miss loads at least 4096 bytes from `at` on: u32(5000) loads 5000 to 9095, so u32(5100)
    // needs no read. A step back before the window loads again.
    if (at < m_windowStart || at + size > windowEnd) {
        m_window.resize(size_t(std::max(size, usualWindow)));
        m_bytesLeft -= int64_t(m_window.size());
        const bool isThere = m_bytesLeft >= 0 && !fseeko(m_stream->File, at, SEEK_SET);
        m_window.resize(isThere ? fread(m_window.data(), 1, m_window.size(), m_stream->File) : 0);
        m_windowStart = at;
        m_gaveUp = m_bytesLeft < 0 || ferror(m_stream->File);
        // Near the end a window below 4096 bytes is normal; only less than the requested size
        // means a shorter file.
        if (m_gaveUp || int64_t(m_window.size()) < size)  // the file has shrunk
            m_size = at + int64_t(m_window.size());       // which ends the walk
    }
    const std::string_view window(m_window.data(), m_window.size());
    return window.substr(std::min(size_t(at - m_windowStart), window.size()), size_t(size));
}

int64_t FileBytes::find(std::string_view bytes, int64_t from, int64_t searched)
{
    const int64_t end = std::min(from + searched, m_size), overlap = int64_t(bytes.size()) - 1;
    // The overlap is one byte less than the pattern, so a match across a border lies whole in the
    // next piece.
    for (int64_t at = from; at < end; at += largestPiece - overlap) {
        const size_t found = piece(at, std::min(end - at, largestPiece)).find(bytes);
        if (found != bytes.npos)
            return at + int64_t(found);
    }
    return -1;
}

uint64_t FileBytes::number(int64_t at, int size)
{
    const std::string_view bytes = piece(at, size);
    uint64_t value = 0;
    for (int i = 0; i < size; ++i) {
        // The cast keeps bytes above 127 from becoming negative. The bytes 12 34 give 0x1234, or
        // 0x3412 when little-endian.
        const uint64_t byte = size_t(i) < bytes.size() ? uint8_t(bytes[size_t(i)]) : 0;
        value |= byte << 8 * (m_isLittle ? i : size - 1 - i);
    }
    return value;
}
