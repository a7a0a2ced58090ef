/*
 * Wraps a FILE with its path, size and owner for reading and writing numbers and text.
 * tvkStreamOpen takes the caller's FILE or opens a path: directly for writing, but for reading
 * only if it is a regular file, and by way of a HeldPath where LinkGuard knows the place. Write
 * functions return no errors; these stay in the FILE until tvkStreamClose reports them, so its
 * result decides whether an output is good.
 */
#include "libtvk/core/io/stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "libtvk/core/io/heldpath.h"
#include "libtvk/core/io/linkguard.h"
#include "libtvk/core/module.h"

namespace {

// Shifts make the result independent of the processor's byte order: the 16-bit value 0x0102 is
// written as 01 02 if bigEndian, otherwise as 02 01.
template <class Number>
void writeNumber(Number value, _tvk_iostream_* stream, bool bigEndian)
{
    unsigned char bytes[sizeof(Number)];
    for (size_t i = 0; i < sizeof bytes; ++i)
        bytes[i] = (unsigned char)(value >> 8 * (bigEndian ? sizeof bytes - 1 - i : i));
    fwrite(bytes, sizeof bytes, 1, stream->File);
}

int64_t sizeOf(FILE* file)
{
    // A caller's file may be somewhere in its middle, so its position is restored. The size is
    // that of the whole file, or 0 if it cannot seek.
    const off_t at = ftello(file);
    if (at < 0 || fseeko(file, 0, SEEK_END))
        return 0;
    const off_t size = ftello(file);
    fseeko(file, at, SEEK_SET);
    return size;
}

// Reading a device or a pipe may block or never end.
bool isRegularFile(FILE* file)
{
    struct stat facts;
    return !fstat(fileno(file), &facts) && S_ISREG(facts.st_mode);
}

FILE* openToRead(const char* path)
{
    struct stat facts;
    // Checked before opening, since fopen would wait on a pipe without a writer, and once more on
    // the open file, since the path may lead elsewhere by then.
    if (stat(path, &facts) || !S_ISREG(facts.st_mode))
        return nullptr;
    FILE* const file = fopen(path, "rbe");
    if (file && !isRegularFile(file)) {
        fclose(file);
        return nullptr;
    }
    return file;
}

// Between two looks at its path, others could swap the file for a link or a pipe.
FILE* openGuarded(const std::string& place)
{
    const HeldPath held(place, HeldPath::FollowFromFile);
    // O_PATH pins the file without opening it for reading. The path under /proc then leads to this
    // very file in both stat and fopen, whatever happens to its name.
    const int found = open(held.path().c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    FILE* const file = found < 0 ? nullptr : openToRead(("/proc/self/fd/" + std::to_string(found)).c_str());
    close(found);
    return file;
}

FILE* openPath(const char* path, int mode)
{
    // All other modes read, tvkStreamReadText included.
    if (mode == tvkStreamWrite)
        return fopen(path, "wbe");
    const std::string place = LinkGuard::placeOf(path);
    return place.empty() ? openToRead(path) : openGuarded(place);
}

}  // namespace

void tvkStreamNameSet(tvkStreamName* name, const char* path, FILE* file)
{
    name->Path = path;
    name->File = file;
}

_tvk_iostream_* tvkStreamOpen(const tvkStreamName* name, int mode)
{
    FILE* const file = name->File ? name->File : name->Path ? openPath(name->Path, mode) : nullptr;
    if (!file)
        return nullptr;
    // With the default buffer of 4 KB, the system calls take longer than encoding a simple format.
    const size_t bufferSize = mode == tvkStreamWrite && !name->File ? 1 << 16 : 0;
    char* const path = MyStrdup(name->Path ? name->Path : "");
    // The write buffer lies right behind the struct in the same block, so the block must not be
    // freed before the file is closed.
    _tvk_iostream_* const stream = static_cast<_tvk_iostream_*>(malloc(sizeof *stream + bufferSize));
    // A file that the caller passed in stays open on failure too.
    if (!path || !stream) {
        free(stream);
        free(path);
        if (!name->File)
            fclose(file);
        return nullptr;
    }
    // setvbuf must come before any other operation on the file. A caller's file may have been used
    // already and keeps its own buffer.
    if (bufferSize > 0)
        setvbuf(file, reinterpret_cast<char*>(stream + 1), _IOFBF, bufferSize);
    stream->File = file;
    stream->Path = path;
    stream->Size = mode == tvkStreamWrite ? 0 : sizeOf(file);
    stream->Owned = !name->File;
    return stream;
}

short tvkStreamClose(_tvk_iostream_* stream)
{
    if (!stream)
        return tvkOk;
    // ferror remembers earlier failed writes, while fclose or fflush reports those of the data
    // still in the buffer. It must be asked before fclose ends the FILE.
    bool failed = ferror(stream->File) != 0;
    failed |= (stream->Owned ? fclose(stream->File) : fflush(stream->File)) != 0;
    free(stream->Path);
    free(stream);
    return failed ? tvkWriteError : tvkOk;
}

OwnedStream tvkCreateFile(const char* path)
{
    tvkStreamName name;
    tvkStreamNameSet(&name, path);
    return OwnedStream(tvkStreamOpen(&name, tvkStreamWrite));
}

MemoryStream::MemoryStream(const void* data, size_t size) : m_stream(nullptr)
{
    tvkStreamName name;
    // The cast is sound because mode "rb" never writes to the data. If fmemopen fails, both parts
    // of the name are null and so is the stream.
    tvkStreamNameSet(&name, nullptr, fmemopen(const_cast<void*>(data), size, "rb"));
    m_stream = tvkStreamOpen(&name, tvkStreamRead);
    // tvkStreamOpen takes a passed FILE for the caller's. This one belongs to the stream, and
    // would stay open without the change.
    if (m_stream)
        m_stream->Owned = true;
}

MemoryStream::~MemoryStream()
{
    tvkStreamClose(m_stream);
}

uint16_t tvkStreamReadWordLsbf(_tvk_iostream_* stream)
{
    return ByteReader(stream, 2).le16();
}

uint32_t tvkStreamReadLongLsbf(_tvk_iostream_* stream)
{
    return ByteReader(stream, 4).le32();
}

uint32_t tvkStreamReadLongMsbf(_tvk_iostream_* stream)
{
    return ByteReader(stream, 4).be32();
}

void tvkStreamWriteWordMsbf(uint16_t value, _tvk_iostream_* stream)
{
    writeNumber(value, stream, true);
}

void tvkStreamWriteLongLsbf(uint32_t value, _tvk_iostream_* stream)
{
    writeNumber(value, stream, false);
}

void tvkStreamWriteLongMsbf(uint32_t value, _tvk_iostream_* stream)
{
    writeNumber(value, stream, true);
}

int tvkStreamSeekFromCurrent(_tvk_iostream_* stream, int64_t offset)
{
    // Without an offset no call is made, which leaves the end-of-file flag as it is.
    return offset ? fseeko(stream->File, offset, SEEK_CUR) : 0;
}

void tvkStreamWriteString(_tvk_iostream_* stream, const char* text)
{
    fputs(text, stream->File);
}

void tvkStreamPrintFormat(_tvk_iostream_* stream, const char* format, ...)
{
    va_list values;
    va_start(values, format);
    vfprintf(stream->File, format, values);
    va_end(values);
}

#if __BYTE_ORDER__ != __ORDER_LITTLE_ENDIAN__
#    error "The pixel loops are written for little-endian processors."
#endif
