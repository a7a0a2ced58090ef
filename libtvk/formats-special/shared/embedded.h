// Pictures of a common format inside the file of another.
#pragma once

#include "libtvk/core/module.h"

enum class Codec { Jpeg, Png, Gif, Bmp, Tiff };

// Reads the picture that begins at the offset, from which its own offsets count too. The description is that
// of the file around it. A file of several pictures has set NumberOfImages and picked the wanted one: then
// the inner reader is asked for its first. The picture flags that are set stay.
short readEmbedded(_tvk_iostream_* stream, _ld_fileio* context, Codec codec, int64_t offset,
                   const char* description);
// The same for a picture that had to be put together in memory.
short readEmbedded(const void* data, size_t size, _ld_fileio* context, Codec codec, const char* description);

// The whole reader of a row whose signature is its only test:
// .signature("QDB\0").reads(embeddedAt(Codec::Jpeg, 8, "Buttonz & Tilez texture"))
tvkLoadFunction embeddedAt(Codec codec, int64_t offset, const char* description);
