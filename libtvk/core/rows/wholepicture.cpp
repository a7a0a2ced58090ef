/*
 * Gives a codec one block for the whole picture, then passes its rows in order to ReadBlock.
 */
#include "libtvk/core/rows/wholepicture.h"

WholePicture::WholePicture(_ld_fileio* context, const _ld_info& info)
    : m_context(context), m_info(info), m_rowBytes(size_t(tvkStoredRowBytes(info)))
{
    m_rows = tvkRowPlace(context, &m_step);
    // Getting the row buffer back means that the rows need conversion, so the picture is decoded
    // into a block of its own.
    if (m_rows != info.Buffer)
        return;
    m_step = m_rowBytes;
    m_own.reset(tvkPixelsAllock(int64_t(m_rowBytes) * info.Height));
    m_rows = m_own.get();
}

short WholePicture::deliver(int count)
{
    for (int y = 0; y < count; ++y) {
        size_t step;
        if (m_own)
            memcpy(m_info.Buffer, m_rows + y * m_step, m_rowBytes);
        else
            tvkRowPlace(m_context, &step);
        if (const short stop = ReadBlock(m_context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}
