// Keeps readers with weak format checks away from files of other formats. Such a reader would convert the
// file to noise, and the source might be deleted afterwards.
#pragma once

#include "libtvk/core/module.h"

// The first bytes of a file, read lazily and shared by all rows of the format table.
class FileStart {
public:
    explicit FileStart(_tvk_iostream_* stream) : m_stream(stream) {}

    // Whether the row's signature matches. Rows with weak evidence are also denied files of well-known types.
    // May change the stream position.
    bool suits(const _tvk_format& format);

private:
    bool has(std::string_view bytes, size_t offset = 0);
    bool isWellKnown();

    _tvk_iostream_* m_stream;
    bool m_isRead = false;
    size_t m_size = 0;
    char m_bytes[1024];
};
