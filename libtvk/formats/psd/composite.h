// Makes the merged picture of a document that was saved without one.
#pragma once

#include "libtvk/formats/psd/pages.h"

// tvkDeclined: the layers need more than to be laid over each other, or can't be read.
short tvkMergePsdLayers(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                        const PsdPage& merged);
