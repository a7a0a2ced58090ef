// Keeps readers that test little away from foreign files. What such a reader takes is converted to noise, and
// the source may be deleted afterwards.
#pragma once

#include "libtvk/core/module.h"

// The first bytes of a file, read once for all rows, and only when one of them asks.
class FileStart {
public:
    explicit FileStart(_tvk_iostream_* stream) : m_stream(stream) {}

    // The row's signature is there, and a row without good evidence is not offered a well-known kind of
    // file. May move the stream.
    bool suits(const _tvk_format& format);

private:
    bool has(std::string_view bytes, size_t offset = 0);
    bool isWellKnown();

    _tvk_iostream_* m_stream;
    bool m_isRead = false;
    size_t m_size = 0;
    char m_bytes[1024];
};

// After a weak row's reader, which leaves the stream behind the last byte that it used: more is left than
// padding explains.
bool tvkHasUnusedTail(_tvk_iostream_* stream);
