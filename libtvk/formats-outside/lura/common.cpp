/*
 * Lets the codecs work on stdio streams and the C heap, and moves rows between them and the host.
 * When loading, a codec's row callback hands rows to PageSink, whose result then weighs the host's
 * outcome against the codec's. When saving, luraStartWriting describes the rows before the first
 * WriteBlock call.
 */
#include "libtvk/formats-outside/lura/common.h"

#include <algorithm>
#include <cstdlib>

size_t luraRead(void* bytes, size_t offset, size_t length, void* file)
{
    FILE* const from = static_cast<FILE*>(file);
    // Offsets are absolute, so every call seeks first. A null file or a failed seek counts as 0
    // bytes transferred.
    return from && !fseeko(from, off_t(offset), SEEK_SET) ? fread(bytes, 1, length, from) : 0;
}

size_t luraWrite(const void* bytes, size_t offset, size_t length, void* file)
{
    FILE* const to = static_cast<FILE*>(file);
    return to && !fseeko(to, off_t(offset), SEEK_SET) ? fwrite(bytes, 1, length, to) : 0;
}

void* luraAllocate(size_t size)
{
    return malloc(size);
}

int luraFree(void* memory)
{
    free(memory);
    return 0;
}

void LuraGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypeGrey, tvkTypeBit});
}

short luraStartWriting(_sv_fileio* context, _sv_info* info, const char* description, int bits,
                       int rowsPerBlock)
{
    SaveInfoInit(info);
    tvkSetText(info->Description, description);
    info->BitsPerPlane = int16_t(bits);
    info->BytesPerPlane = tvkPaddedBytes(context->Width, bits, 1);
    info->RowsPerBlock = rowsPerBlock;
    return InitializeWriteBlock(context, info);
}

bool PageSink::take(const unsigned char* row, size_t length)
{
    // Surplus rows after a good finish are accepted and dropped, so the codec can run to its end.
    if (m_rows.done())
        return m_rows.result() == tvkOk;
    if (length > 0)  // an empty row may have no address
        m_rows.put(row, std::min(length, size_t(m_rows.room())));
    if (!m_rows.done())
        m_rows.endRow();
    return m_rows.result() != tvkStopped;
}

short PageSink::result(bool codecFailed) const
{
    // Stopping the rows can make the codec fail as well, so the rows' own result goes first.
    return m_rows.result() == tvkOk && codecFailed ? short(tvkReadError) : m_rows.result();
}
