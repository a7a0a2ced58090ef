// Reads and writes KRO files row by row, for pictures too large for memory.
#pragma once

#include "libtvk/core/module.h"

struct KroLoadHandle {
    _tvk_iostream_* Stream;
    _ld_fileio* Context;
    size_t RowBytes;
};
// Accepts one to four samples per pixel.
short LoadKroBegin(_tvk_iostream_* stream, _ld_fileio* context, KroLoadHandle** handle);
// Reads the next row as it is stored in the file.
short LoadKroRead(KroLoadHandle* handle, unsigned char* row);
short LoadKroEnd(KroLoadHandle* handle);  // releases the handle

struct KroSaveHandle {
    _tvk_iostream_* Stream;
    _sv_fileio* Context;
    _sv_info Info;  // WriteBlock puts a row into its Buffer, for SaveKroWrite
};
// Once the file is created, *handle is set and must be passed to SaveKroEnd, even if the result is an error.
short SaveKroBegin(const char* path, _sv_fileio* context, KroSaveHandle** handle);
short SaveKroWrite(KroSaveHandle* handle, const unsigned char* row);
short SaveKroEnd(KroSaveHandle* handle);  // closes the file and releases the handle
