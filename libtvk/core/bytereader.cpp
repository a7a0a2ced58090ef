#include "bytereader.h"

#include <algorithm>
#include <cstdlib>

#include "memory.h"
#include "stream.h"

ByteReader::ByteReader(_tvk_iostream_* stream) : ByteReader(stream, size_t(tvkMemoryLimit)) {}

// The buffer grows as data arrives, never by a size that the file claims.
ByteReader::ByteReader(_tvk_iostream_* stream, size_t size)
{
    size = std::min(size, size_t(tvkMemoryLimit));
    size_t room = 0, used = 0;
    while (used < size) {
        if (used == room) {
            room = std::min(size, std::max<size_t>(room * 2, 1 << 16));
            void* const more = realloc(owned_, room);
            if (!more)
                break;
            owned_ = static_cast<uint8_t*>(more);
        }
        const size_t read = fread(owned_ + used, 1, room - used, stream->File);
        if (read == 0)
            break;
        used += read;
    }
    begin_ = at_ = owned_;
    end_ = begin_ + used;
}

ByteReader::~ByteReader()
{
    free(owned_);
}
