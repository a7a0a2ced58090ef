#pragma once

struct _ld_fileio;
struct _tvk_iostream_;

// Loads a Targa file from the stream's position. `description`, unless null, replaces the reader's own.
short LoadTargaData(_tvk_iostream_* stream, _ld_fileio* context, const char* description);
