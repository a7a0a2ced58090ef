#include "libtvk/formats/png/chunks.h"

#include <libdeflate.h>

#include "libtvk/core/bitmap/memory.h"

const unsigned char pngSignature[pngSignatureSize] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

namespace {

uint32_t checksum(uint32_t type, const void* data, size_t size)
{
    const uint32_t stored = LongMsbf(type);
    return libdeflate_crc32(libdeflate_crc32(0, &stored, sizeof stored), data, size);
}

void addNumber(PngBytes* file, uint32_t number)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        file->push_back((unsigned char)(number >> shift));
}

}  // namespace

bool PngChunks::next()
{
    if (type_ == pngType("IEND") || fseeko(stream_->File, next_, SEEK_SET))
        return false;
    size_ = tvkStreamReadLongMsbf(stream_);
    type_ = tvkStreamReadLongMsbf(stream_);
    if (int64_t(size_) > stream_->Size - next_ - 12)
        return false;
    next_ += int64_t(size_) + 12;
    return true;
}

bool PngChunks::read(PngBytes* data)
{
    if (int64_t(size_) > tvkMemoryLimit)
        return false;
    data->resize(size_);
    if (fread(data->data(), 1, size_, stream_->File) != size_)
        return false;
    return tvkStreamReadLongMsbf(stream_) == checksum(type_, data->data(), size_);
}

PngBytes pngNewFile()
{
    return PngBytes(pngSignature, pngSignature + pngSignatureSize);
}

void pngAddChunk(PngBytes* file, uint32_t type, const void* data, size_t size)
{
    addNumber(file, uint32_t(size));
    addNumber(file, type);
    const unsigned char* const bytes = static_cast<const unsigned char*>(data);
    file->insert(file->end(), bytes, bytes + size);
    addNumber(file, checksum(type, data, size));
}
