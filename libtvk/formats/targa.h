#pragma once

struct _ld_fileio;
struct _tvk_iostream_;

// A Targa file that begins at the stream's position. The description replaces the reader's own; it may be
// null.
short LoadTargaData(_tvk_iostream_* stream, _ld_fileio* context, const char* description);
