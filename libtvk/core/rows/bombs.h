// A header of a few bytes can ask for gigabytes, which would be cleared on every thread.
#pragma once

#include "libtvk/core/module.h"

// No coding of the specialist formats packs so well. Those of some common formats do, so the core does not
// ask this of every reader.
bool tvkIsBomb(const _ld_info& picture, int64_t fileSize);

// For a reader that hands its file to the reader of a common format: from now on InitializeReadBlock does not
// recognise bombs.
void tvkRefuseBombs(_ld_fileio* context);
bool tvkRefusesBombs(const _ld_fileio* context);
