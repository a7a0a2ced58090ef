// Pictures too large for the memory, row by row.
#pragma once

#include "libtvk/core/module.h"

struct KroLoadHandle {
    _tvk_iostream_* Stream;
    _ld_fileio* Context;
    size_t RowBytes;
};
// Takes any number of samples in a pixel.
short LoadKroBegin(_tvk_iostream_* stream, _ld_fileio* context, KroLoadHandle** handle);
// The next row as it lies in the file.
short LoadKroRead(KroLoadHandle* handle, unsigned char* row);
short LoadKroEnd(KroLoadHandle* handle);  // releases the handle

struct KroSaveHandle {
    _tvk_iostream_* Stream;
    _sv_fileio* Context;
    _sv_info Info;  // WriteBlock puts a row into its Buffer, for SaveKroWrite
};
// There is a handle to end also when the rows cannot be delivered.
short SaveKroBegin(const char* path, _sv_fileio* context, KroSaveHandle** handle);
short SaveKroWrite(KroSaveHandle* handle, const unsigned char* row);
short SaveKroEnd(KroSaveHandle* handle);  // closes the file and releases the handle
