#pragma once

#include "libtvk/ops/frame/frame.h"

// The pixels that lie over each other when one picture is pasted into another, in rows as they are seen.
struct Pasted {
    int fromX, fromY, toX, toY, width, height;
};

// Between palette pictures. The destination's palette takes in the colours that it lacks. An index of the
// source can be left out (-1 for none).
void tvkPasteIndexes(const TVK_BITMAP& from, TVK_BITMAP& to, const Pasted& place, int leftOut);
