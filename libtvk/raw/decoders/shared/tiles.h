// The tiles of a DNG file.
#pragma once

#include "libtvk/raw/raw.h"

// Calls decodeTile(top, left) with the input at the data of each tile. Data that are not tiled are one tile.
void forEachDngTile(RAW& raw, const std::function<void(int top, int left)>& decodeTile);
