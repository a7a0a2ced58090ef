// The visible area of a picture whose pixels have all their colours.
#pragma once

#include "libtvk/raw/raw.h"

// Keeps only this part of RAW::image, in the same memory.
void trimImage(RAW& raw, int top, int left, RAW::Size size);
