// The compression of GIF files, which other formats use too.
#pragma once

#include "libtvk/core/module.h"

// Reads data sub-blocks, each preceded by its length; a length of 0 ends them. The destructor skips the
// unread ones.
class GifBlocks {
public:
    explicit GifBlocks(_tvk_iostream_* stream) : m_file(stream->File) {}
    ~GifBlocks()
    {
        while (next()) {
        }
    }
    GifBlocks(const GifBlocks&) = delete;
    GifBlocks& operator=(const GifBlocks&) = delete;

    bool next();  // false at the end of the blocks or of the file
    int size() const { return m_size; }
    const unsigned char* data() const { return m_data; }

private:
    FILE* m_file;
    int m_size = -1;
    unsigned char m_data[255];
};

// Decodes rows of one byte per pixel. The stream must be at the first sub-block, after the code size byte.
void DecodeGifLzw(_tvk_iostream_* stream, int codeSize, RowFeeder& rows);

// Encodes rows of one byte per pixel: writes the code size, the sub-blocks and the GIF trailer byte.
short CodeGifLzw(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, int bits,
                 bool interlaced);

// The order in which interlaced pictures hold their rows: every eighth one first.
std::vector<int> tvkGifInterlace(int height);
