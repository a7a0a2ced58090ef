#include "libtvk/core/io/bytereader.h"

#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/io/stream.h"

ByteReader::ByteReader(_tvk_iostream_* stream) : ByteReader(stream, size_t(tvkMemoryLimit)) {}

// The memory is that of the bytes that are there, never of a size that the file claims.
ByteReader::ByteReader(_tvk_iostream_* stream, size_t size)
{
    const int64_t there = std::clamp<int64_t>(stream->Size - ftello(stream->File), 0, tvkMemoryLimit);
    size = std::min(size, size_t(there));
    owned_ = tvkPixelsAllock(int64_t(size));
    begin_ = at_ = owned_;
    end_ = begin_ + (owned_ ? fread(owned_, 1, size, stream->File) : 0);
}

ByteReader::~ByteReader()
{
    tvkPixelsFree(owned_);
}
