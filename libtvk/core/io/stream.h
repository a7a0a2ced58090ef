// Files as the format modules see them: numbers in both byte orders, text lines, temporary files.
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
// Closes itself when something goes wrong; else tvkStreamClose(stream.release()) says how the writing went.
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

    operator _tvk_iostream_*() const { return m_stream; }  // null without memory

private:
    _tvk_iostream_* m_stream;
};

// For a lone number; a header is read through a ByteReader. Missing bytes read as 0xFF.
uint16_t tvkStreamReadWordLsbf(_tvk_iostream_* stream);
uint16_t tvkStreamReadWordMsbf(_tvk_iostream_* stream);
uint32_t tvkStreamReadLongLsbf(_tvk_iostream_* stream);
uint32_t tvkStreamReadLongMsbf(_tvk_iostream_* stream);
// tvkOk, or tvkReadError with the value unchanged.
int tvkStreamReadFloatLsbf(_tvk_iostream_* stream, double* value);
int tvkStreamReadFloatMsbf(_tvk_iostream_* stream, double* value);
int tvkStreamReadDoubleLsbf(_tvk_iostream_* stream, double* value);
int tvkStreamReadDoubleMsbf(_tvk_iostream_* stream, double* value);

void tvkStreamWriteWordLsbf(uint16_t value, _tvk_iostream_* stream);
void tvkStreamWriteWordMsbf(uint16_t value, _tvk_iostream_* stream);
void tvkStreamWriteLongLsbf(uint32_t value, _tvk_iostream_* stream);
void tvkStreamWriteLongMsbf(uint32_t value, _tvk_iostream_* stream);
int tvkFileWriteFloatLsbf(FILE* file, double value);

int tvkStreamSeekFromCurrent(_tvk_iostream_* stream, int64_t offset);
size_t tvkFileStreamRead(void* buffer, size_t size, size_t count, _tvk_iostream_* stream);

// A text line: line feeds before it are skipped, the one that ends it is kept, a carriage return is not. Null
// at the end of the file or for fewer than two characters.
char* tvkStreamGetLine(char* text, int size, _tvk_iostream_* stream);
int tvkStreamScanString(_tvk_iostream_* stream, char* text, int size, char delimiter);
int tvkStreamScanInt(_tvk_iostream_* stream, int* value);
void tvkStreamWriteString(_tvk_iostream_* stream, const char* text);
void tvkStreamPrintFormat(_tvk_iostream_* stream, const char* format, ...)
    __attribute__((format(printf, 2, 3)));

// A new name in a folder of this process that nobody else can write to.
void tvkGetTemporaryFilenameA(char* name, int size);
void tvkFileDeleteA(const char* path);
int tvkFileRename(const char* from, const char* to);

// Convert between that byte order and the machine's.
uint16_t WordLsbf(uint16_t value);
uint16_t WordMsbf(uint16_t value);
uint32_t LongLsbf(uint32_t value);
uint32_t LongMsbf(uint32_t value);
