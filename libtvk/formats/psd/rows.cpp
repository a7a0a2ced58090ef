#include "libtvk/formats/psd/rows.h"

#include <algorithm>

// The next `size` bytes of the file, or fewer at its end.
ByteReader PsdRows::next(size_t size)
{
    const size_t leastPiece = 1 << 16;
    if (m_piece.size() - m_at < size && !m_ended) {
        m_piece.resize(std::max(size, leastPiece));
        m_at = 0;
        fseeko(m_stream->File, m_place, SEEK_SET);
        m_piece.resize(fread(m_piece.data(), 1, m_piece.size(), m_stream->File));
        m_ended = m_piece.empty();
    }
    return ByteReader(m_piece.data() + m_at, std::min(size, m_piece.size() - m_at));
}

void PsdRows::skip(int rows)
{
    if (m_sizes.empty())
        m_place += int64_t(rows) * int64_t(m_rowBytes);
    else
        for (; rows > 0; --rows)
            m_place += m_sizes[m_row++];
}

bool PsdRows::read(unsigned char* row)
{
    const bool packed = !m_sizes.empty();
    const size_t size = packed ? m_sizes[m_row++] : m_rowBytes;
    // PackBits at its worst takes twice the row; a damaged size may be anything.
    ByteReader in = next(std::min(size, 2 * m_rowBytes + 2));
    m_at = std::min(m_at + size, m_piece.size());
    m_place += int64_t(size);
    if (packed)
        return tvkUnpackBits(in, row, int(m_rowBytes)) == tvkOk;
    in.copy(row, m_rowBytes);
    return !in.cut();
}
