// Reads pictures of common formats that are embedded in files of other formats.
#pragma once

#include "libtvk/core/module.h"

enum class Codec { Jpeg, Png, Gif, Bmp, Tiff };

// Reads the picture that starts at `offset`; offsets inside the picture are relative to that position.
// `description` names the container format. If the container holds several pictures, the caller has already
// set NumberOfImages and picked the wanted one, so the inner reader is asked for its first. Picture flags
// that are already set are kept.
short readEmbedded(_tvk_iostream_* stream, _ld_fileio* context, Codec codec, int64_t offset,
                   const char* description);
// The same for a picture that was assembled in memory.
short readEmbedded(const void* data, size_t size, _ld_fileio* context, Codec codec, const char* description);

// A complete load function for a format that is recognised by its signature alone:
//     .signature("QDB\0").reads(embeddedAt(Codec::Jpeg, 8, "Buttonz & Tilez texture"))
tvkLoadFunction embeddedAt(Codec codec, int64_t offset, const char* description);
