// What other modules use of the portable bitmaps.
#pragma once

#include "libtvk/core/module.h"

// Loads a picture of type P1 to P7 from the stream's position. `description`, unless null, replaces the
// reader's own; `dpi` is used if it is above 0.
short LoadPpmData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int dpi);

// Sets tvkPictureHoldsMore if another picture follows the binary rows at the stream's position. Only the
// first picture is ever read.
void tvkNoteFurtherPnm(_tvk_iostream_* stream, _ld_fileio* context, const _ld_info& info, int highest);
// Records the file's own depth in `info` when its samples have more than 8 bits.
void tvkSetFileDepth(int components, int highest, _ld_info* info);
// Delivers rows of binary samples from 0 to `highest`, scaled to the 8 bits that `info` describes. If
// `highest` is above 255, the file's samples are big-endian 16-bit numbers.
short tvkReadSamples(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, int highest);
