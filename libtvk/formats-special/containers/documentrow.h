#pragma once

#include "libtvk/core/module.h"

// The row of a format whose pictures are only a part of the file, which must never be given up for them.
inline _tvk_format documentRow(const char* name, const char* description, const char* extensions)
{
    return formatRow(name, description, extensions).marks(tvkPicturePreview);
}
