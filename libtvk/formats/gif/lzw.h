// The compression of GIF files, which other formats use too.
#pragma once

#include "libtvk/core/module.h"

// Blocks of data, each led by its length. A length of 0 ends them; the blocks that nobody has read are
// skipped.
class GifBlocks {
public:
    explicit GifBlocks(_tvk_iostream_* stream) : file_(stream->File) {}
    ~GifBlocks()
    {
        while (next()) {
        }
    }
    GifBlocks(const GifBlocks&) = delete;
    GifBlocks& operator=(const GifBlocks&) = delete;

    bool next();  // false at the end of the blocks or of the file
    int size() const { return size_; }
    const unsigned char* data() const { return data_; }

private:
    FILE* file_;
    int size_ = -1;
    unsigned char data_[255];
};

// Rows of one byte a pixel from the blocks at the stream's position, behind the byte with the code size.
void DecodeGifLzw(_tvk_iostream_* stream, int codeSize, RowFeeder& rows);

// The code size, the blocks and the byte that ends a GIF file, for rows of one byte a pixel.
short CodeGifLzw(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, int bits,
                 bool interlaced);

// The order in which interlaced pictures hold their rows: every eighth one first.
std::vector<int> tvkGifInterlace(int height);
