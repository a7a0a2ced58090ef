#pragma once

struct _ld_fileio;
struct _tvk_iostream_;

// Loads a GIF file from the stream's position. `description`, unless null, replaces the reader's own.
// `origin` gives the row order: 0 or OriginBottom.
short LoadGifData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int origin);
