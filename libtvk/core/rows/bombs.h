// Sizes that no picture has. Among them are decompression bombs: a header of a few bytes can claim gigabytes,
// which every thread would allocate and clear.
#pragma once

#include "libtvk/core/module.h"

// Refuses a picture without pixels, an impossible one, and a bomb if the reader refuses them.
// InitializeReadBlock does so itself; readers that look at samples earlier ask first.
short tvkCheckRows(_ld_fileio* context, const _ld_info& info);

// Whether the picture is too large for its file to be plausible with RLE, LZW, deflate or Huffman coding.
// Newer codecs and vector drawings can compress better, so the core does not apply this to every reader.
bool tvkIsBomb(const _ld_info& picture, int64_t fileSize);
// Returns tvkNotRecognised, and sets the error text, for a bomb; otherwise tvkOk.
short tvkCheckForBomb(_ld_fileio* context, const _ld_info& picture, int64_t fileSize);

// For a reader that passes its file on to the reader of a common format: from now on InitializeReadBlock
// rejects bombs.
void tvkRefuseBombs(_ld_fileio* context);
bool tvkRefusesBombs(const _ld_fileio* context);
// Wraps a reader in the same check, for a row of the format table.
tvkLoadFunction refusingBombs(short (*load)(_tvk_iostream_*, _ld_fileio*));
