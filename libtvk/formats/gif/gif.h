#pragma once

struct _ld_fileio;
struct _tvk_iostream_;

// A GIF file that begins at the stream's position. The description replaces the reader's own; it may be null.
// The origin is that of the rows: 0, or OriginBottom.
short LoadGifData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int origin);
