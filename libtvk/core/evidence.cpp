/*
 * Judges by the first bytes of a file whether a row of the format table may try it.
 * FileStart::suits checks the row's own signature and then, for weaker evidence, the well-known
 * ones; the first check that needs bytes reads them.
 */
#include "libtvk/core/evidence.h"

using namespace std::string_view_literals;

bool FileStart::has(std::string_view bytes, size_t offset)
{
    if (!m_isRead) {
        rewind(m_stream->File);
        m_size = fread(m_bytes, 1, sizeof m_bytes, m_stream->File);
        m_isRead = true;
    }
    // Only bytes really read count, so a file shorter than the signature's end does not match.
    return offset + bytes.size() <= m_size && !memcmp(m_bytes + offset, bytes.data(), bytes.size());
}

bool FileStart::isWellKnown()
{
    for (const std::string_view signature :
         {"\xFF\xD8\xFF"sv, "\x89PNG"sv, "GIF8"sv, "II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv, "RIFF"sv,
          "%PDF"sv, "PK\3\4"sv, "PK\5\6"sv, "PK\7\x08"sv})
        if (has(signature))
            return true;
    // "BM" alone is too weak a signature, so the size field of the second header is checked too.
    return has("BM") && has("\0\0\0"sv, 15) && uint8_t(m_bytes[14]) >= 12 && uint8_t(m_bytes[14]) <= 124;
}

bool FileStart::suits(const _tvk_format& format)
{
    if (!format.Signature.empty() && !has(format.Signature, format.SignatureOffset))
        return false;
    return format.KnownBy == Evidence::Signature || !isWellKnown();
}
