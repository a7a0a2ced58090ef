#include "libtvk/core/io/bytewriter.h"

#include <algorithm>

#include "libtvk/core/io/stream.h"

void ByteWriter::grow(size_t size)
{
    bytes_.resize(std::max<size_t>({256, bytes_.size() * 2, used_ + size}));
}

void ByteWriter::writeTo(_tvk_iostream_* stream)
{
    if (used_ > 0)
        fwrite(bytes_.data(), 1, used_, stream->File);
    used_ = 0;
}
