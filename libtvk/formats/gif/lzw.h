// The compression of GIF files, which other formats use too.
#pragma once

#include "libtvk/core/module.h"

// Blocks of data, each led by its length. A length of 0 ends them; the blocks that nobody has read are
// skipped.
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

// Rows of one byte a pixel from the blocks at the stream's position, behind the byte with the code size.
void DecodeGifLzw(_tvk_iostream_* stream, int codeSize, RowFeeder& rows);

// The code size, the blocks and the byte that ends a GIF file, for rows of one byte a pixel.
short CodeGifLzw(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, int bits,
                 bool interlaced);

// The order in which interlaced pictures hold their rows: every eighth one first.
std::vector<int> tvkGifInterlace(int height);
