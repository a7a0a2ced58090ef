/*
 * Cuts bytes of arbitrary lengths into stored rows: put and fill top up the shared buffer, and
 * endRow passes it to ReadBlock whenever it is full, until no rows are left or the pipeline stops
 * the load.
 */
#include <algorithm>

#include "module.h"

RowFeeder::RowFeeder(_ld_fileio* context, _ld_info& info)
    : context_(context), buffer_(info.Buffer), rowBytes_(tvkStoredRowBytes(info)), rowsLeft_(info.Height)
{
}

void RowFeeder::put(const void* data, size_t size)
{
    const unsigned char* from = static_cast<const unsigned char*>(data);
    while (size > 0 && rowsLeft_ > 0) {
        const size_t part = std::min(size, size_t(room()));
        memcpy(buffer_ + used_, from, part);
        used_ += int(part);
        from += part;
        size -= part;
        if (room() == 0)
            endRow();
    }
}

void RowFeeder::fill(unsigned char value, size_t count)
{
    while (count > 0 && rowsLeft_ > 0) {
        const size_t part = std::min(count, size_t(room()));
        memset(buffer_ + used_, value, part);
        used_ += int(part);
        count -= part;
        if (room() == 0)
            endRow();
    }
}

void RowFeeder::endRow()
{
    if (rowsLeft_ == 0)
        return;
    memset(buffer_ + used_, 0, size_t(room()));
    used_ = 0;
    --rowsLeft_;
    stop_ = ReadBlock(context_, -1, -1, 1);
    // With no rows left, the loops of put and fill end and the remaining bytes are dropped.
    if (stop_)
        rowsLeft_ = 0;
}
