#include <algorithm>

#include "libtvk/core/module.h"

RowFeeder::RowFeeder(_ld_fileio* context, const _ld_info& info)
    : context_(context),
      buffer_(info.Buffer),
      rowBytes_(tvkStoredRowBytes(info)),
      rows_(info.Height),
      rowsLeft_(info.Height)
{
}

RowFeeder::~RowFeeder()
{
    if (used_ > 0)
        endRow();
    ExitReadBlock(context_, paletteKind_, paletteBits_, palette_);
}

// A full row waits for what comes next, which may be its end mark. Nothing comes behind the last one.
void RowFeeder::putAcross(const unsigned char* data, size_t size)
{
    while (size > 0 && rowsLeft_ > 0) {
        if (room() == 0)
            endRow();
        const size_t part = std::min(size, size_t(room()));
        memcpy(buffer_ + used_, data, part);
        used_ += int(part);
        data += part;
        size -= part;
        if (room() == 0 && rowsLeft_ == 1)
            endRow();
    }
}

void RowFeeder::put(ByteReader& in, size_t size)
{
    const size_t there = std::min(size, in.left());
    if (there > 0)
        put(in.take(there), there);
    in.skip(size - there);
}

void RowFeeder::repeat(const void* pixel, size_t size, size_t count)
{
    unsigned char run[256];
    const size_t most = sizeof run / size;
    for (size_t i = 0; i < std::min(count, most); ++i)
        memcpy(run + i * size, pixel, size);
    while (count > 0 && rowsLeft_ > 0) {
        const size_t part = std::min(count, most);
        put(run, part * size);
        count -= part;
    }
}

void RowFeeder::endRow()
{
    if (rowsLeft_ == 0)
        return;
    memset(buffer_ + used_, 0, size_t(room()));
    used_ = 0;
    stop_ = ReadBlock(context_, -1, order_.empty() ? -1 : order_[size_t(rows_ - rowsLeft_)], 1);
    --rowsLeft_;
    if (stop_)
        rowsLeft_ = 0;
}

void RowFeeder::endPicture()
{
    if (used_ > 0)
        endRow();
    rowsLeft_ = 0;
}
