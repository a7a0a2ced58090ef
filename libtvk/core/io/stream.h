// File access for format modules: opening and closing, single numbers, text, temporary names.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>

enum tvkStreamMode { tvkStreamRead = 17, tvkStreamWrite = 18, tvkStreamReadText = 33 };

// What tvkStreamOpen opens: a path, or a file that the caller has open and keeps.
struct tvkStreamName {
    const char* Path;
    FILE* File;
};

struct _tvk_iostream_ {
    FILE* File;    // may be read and moved directly
    char* Path;    // empty when there is none
    int64_t Size;  // of a file opened for reading
    bool Owned;
};

void tvkStreamNameSet(tvkStreamName* name, const char* path, FILE* file = nullptr);
_tvk_iostream_* tvkStreamOpen(const tvkStreamName* name, int mode);
// Returns tvkWriteError when anything written, now or earlier, did not reach the file.
short tvkStreamClose(_tvk_iostream_* stream);

struct StreamCloser {
    void operator()(_tvk_iostream_* stream) const { tvkStreamClose(stream); }
};
// Closes the stream on error paths. On success call tvkStreamClose(stream.release()) to get write errors.
typedef std::unique_ptr<_tvk_iostream_, StreamCloser> OwnedStream;
// Null when the file cannot be created.
OwnedStream tvkCreateFile(const char* path);

// Bytes in memory that are read like a file. They must outlive it.
class MemoryStream {
public:
    MemoryStream(const void* data, size_t size);
    ~MemoryStream();
    MemoryStream(const MemoryStream&) = delete;
    MemoryStream& operator=(const MemoryStream&) = delete;

    operator _tvk_iostream_*() const { return m_stream; }  // null when out of memory

private:
    _tvk_iostream_* m_stream;
};

// Short for a ByteReader over one number: 0 when it is not all there.
uint16_t tvkStreamReadWordLsbf(_tvk_iostream_* stream);
uint32_t tvkStreamReadLongLsbf(_tvk_iostream_* stream);
uint32_t tvkStreamReadLongMsbf(_tvk_iostream_* stream);

void tvkStreamWriteWordMsbf(uint16_t value, _tvk_iostream_* stream);
void tvkStreamWriteLongLsbf(uint32_t value, _tvk_iostream_* stream);
void tvkStreamWriteLongMsbf(uint32_t value, _tvk_iostream_* stream);

int tvkStreamSeekFromCurrent(_tvk_iostream_* stream, int64_t offset);

void tvkStreamWriteString(_tvk_iostream_* stream, const char* text);
void tvkStreamPrintFormat(_tvk_iostream_* stream, const char* format, ...)
    __attribute__((format(printf, 2, 3)));

// A new name in a folder of this process that nobody else can write to.
void tvkGetTemporaryFilenameA(char* name, int size);
