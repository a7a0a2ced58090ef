// Writes DXT5 textures. Graphics cards want sides that are powers of two, so the picture is placed in the
// upper left corner and the rest is transparent.
#include <algorithm>

#include <squish.h>

#include "libtvk/api/library.h"
#include "libtvk/core/threads.h"
#include "libtvk/formats/dds/dds.h"

namespace {

const size_t blockBytes = 16;

int powerOfTwo(int side)
{
    int power = 1;
    while (power < side)
        power *= 2;
    return power;
}

void writeHeader(_tvk_iostream_* stream, int width, int height)
{
    const int sizesAndFormat = 0x1007, named = 4, texture = 0x1000;
    ByteWriter out;
    out.put("DDS ", 4);
    out.le32(124);
    out.le32(sizesAndFormat);
    out.le32(uint32_t(height));
    out.le32(uint32_t(width));
    out.le32(uint32_t(width) * uint32_t(height) / 2 & ~7u);
    out.le32(0);  // depth
    out.le32(1);  // levels
    out.fill(0, 11 * 4);
    out.le32(32);  // size of the next fields
    out.le32(named);
    out.put("DXT5", 4);
    out.fill(0, 5 * 4);
    out.le32(texture);
    out.fill(0, 4 * 4);
    out.writeTo(stream);
}

// Compresses rows of the picture into blocks.
class Coder {
public:
    Coder(const _sv_fileio& context, const _sv_info& info, int canvasWidth)
        : m_info(info), m_width(context.Width), m_across((size_t(canvasWidth) + 3) / 4)
    {
        const uint8_t nothing[64] = {};
        SquishCompress(nothing, m_empty, 0);
    }

    size_t bandBytes() const { return m_across * blockBytes; }

    // Codes a band of four pixel rows, starting at `row` of the buffer. Only `rows` rows are left there; the
    // rest is transparent.
    void code(int row, int rows, uint8_t* blocks) const
    {
        for (int x = 0; x < int(m_across) * 4; x += 4, blocks += blockBytes) {
            uint8_t pixels[64] = {};
            const size_t columns = size_t(std::clamp(m_width - x, 0, 4));
            for (int y = 0; y < std::min(rows, 4); ++y)
                memcpy(pixels + 16 * y, m_info.Buffer + size_t(row + y) * m_info.BytesPerPlane + 4 * x,
                       4 * columns);
            if (columns > 0 && rows > 0)
                SquishCompress(pixels, blocks, 0);
            else
                memcpy(blocks, m_empty, blockBytes);
        }
    }

private:
    const _sv_info& m_info;
    int m_width;
    size_t m_across;
    uint8_t m_empty[blockBytes];
};

// Coding a block takes some microseconds, so several threads share the work on a group of rows.
short writeDds(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int width = powerOfTwo(context->Width), height = powerOfTwo(context->Height);
    const int rowsAtOnce = 256, blocksPerThread = 256;
    _sv_info info;
    SaveInfoInit(&info);
    info.BitsPerPlane = 32;
    info.RowsPerBlock = rowsAtOnce;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    writeHeader(stream, width, height);

    const Coder coder(*context, info, width);
    std::vector<uint8_t> blocks;
    for (int top = 0; top < height; top += rowsAtOnce) {
        const int rows = std::clamp(context->Height - top, 0, rowsAtOnce);
        if (rows > 0)
            if (const short stop = WriteBlock(context, -1, rows))
                return stop;
        const int bands = (std::min(height - top, rowsAtOnce) + 3) / 4;
        blocks.resize(size_t(bands) * coder.bandBytes());
        const int threads =
            std::clamp(int(blocks.size() / blockBytes / blocksPerThread), 1, tvkGetOmpMaxThread());
        tvkInParallel(threads, [&](int thread) {
            for (int band = thread; band < bands; band += threads)
                coder.code(4 * band, rows - 4 * band, &blocks[size_t(band) * coder.bandBytes()]);
        });
        if (fwrite(blocks.data(), 1, blocks.size(), stream->File) != blocks.size())
            return tvkWriteError;
    }
    return tvkOk;
}

}  // namespace

void SquishCompress(const uint8_t pixels[64], uint8_t block[16], int)
{
    squish::Compress(pixels, block, squish::kDxt5 | squish::kColourClusterFit | squish::kWeightColourByAlpha);
}

short SaveDds(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeDds);
}

void DdsGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkFourByteTypes});
}
