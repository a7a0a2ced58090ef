#include "bytewriter.h"

#include "stream.h"

void ByteWriter::writeTo(_tvk_iostream_* stream)
{
    fwrite(bytes_.data(), 1, bytes_.size(), stream->File);
    bytes_.clear();
}
