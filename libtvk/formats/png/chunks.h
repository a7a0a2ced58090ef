// The chunks that a PNG file is made of: length, type, data, checksum.
#pragma once

#include "libtvk/core/beside/filebytes.h"
#include "libtvk/core/module.h"

const int pngSignatureSize = 8;
extern const unsigned char pngSignature[pngSignatureSize];

typedef std::vector<unsigned char> PngBytes;

// Walks from chunk to chunk; position: where the first one begins.
class PngChunks {
public:
    PngChunks(_tvk_iostream_* stream, int64_t position) : m_stream(stream), m_file(stream), m_next(position)
    {
    }

    // False after the last chunk, and for one that extends past the end of the file.
    bool next();
    uint32_t type() const { return m_type; }
    uint32_t size() const { return m_size; }

    // The chunk's data; false when its checksum is wrong or it cannot be read.
    bool read(PngBytes* data);

private:
    _tvk_iostream_* m_stream;
    FileBytes m_file;
    int64_t m_at = 0, m_next;
    uint32_t m_type = 0, m_size = 0;
};

// These build a file in memory.
PngBytes pngNewFile();
void pngAddChunk(PngBytes* file, uint32_t type, const void* data, size_t size);
