#pragma once

#include "libtvk/ops/frame/frame.h"

// The overlap of source and destination in a paste, in display coordinates.
struct Pasted {
    int fromX, fromY, toX, toY, width, height;
};

// Pastes between palette pictures, adding missing colours to the destination's palette. Source pixels with
// the index `leftOut` are skipped (-1 for none).
void tvkPasteIndexes(const TVK_BITMAP& from, TVK_BITMAP& to, const Pasted& place, int leftOut);
