// What other modules use of the portable bitmaps.
#pragma once

#include "libtvk/core/module.h"

// Any of the seven kinds at the stream's position. The description replaces that of the kind unless it is
// null, the resolution counts when it is above 0.
short LoadPpmData(_tvk_iostream_* stream, _ld_fileio* context, const char* description, int dpi);

// Binary files may hold further pictures behind the rows, which begin at the stream's position. Only the
// first is read.
void tvkNoteFurtherPnm(_tvk_iostream_* stream, _ld_fileio* context, const _ld_info& info, int highest);
// Notes the depth of such a file when its samples have more than 8 bits.
void tvkSetFileDepth(int components, int highest, _ld_info* info);
// Delivers stored rows of samples from 0 to highest, which the info describes with 8 bits each. Above 255 the
// file has two bytes for each, the high byte first.
short tvkReadSamples(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, int highest);
