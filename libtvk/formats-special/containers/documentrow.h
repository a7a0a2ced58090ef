#pragma once

#include "libtvk/core/module.h"

// A format table row for files whose pictures are only part of their content. They are marked as previews, so
// that the converted picture is never taken as a substitute for the file.
inline _tvk_format documentRow(const char* name, const char* description, const char* extensions)
{
    return formatRow(name, description, extensions).marks(tvkPicturePreview);
}
