// A header of a few bytes can ask for gigabytes, which would be cleared on every thread.
#pragma once

#include "libtvk/core/module.h"

// Runs, LZW, deflate and Huffman codes do not pack so well. Newer codings and drawings do, so the core does
// not ask this of every reader.
bool tvkIsBomb(const _ld_info& picture, int64_t fileSize);
// tvkNotRecognised and the reason for a bomb, else tvkOk.
short tvkCheckForBomb(_ld_fileio* context, const _ld_info& picture, int64_t fileSize);

// For a reader that hands its file to the reader of a common format: from now on InitializeReadBlock does not
// recognise bombs.
void tvkRefuseBombs(_ld_fileio* context);
bool tvkRefusesBombs(const _ld_fileio* context);
// The same for a whole row of the format table.
tvkLoadFunction refusingBombs(short (*load)(_tvk_iostream_*, _ld_fileio*));
