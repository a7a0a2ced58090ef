#pragma once

#include "app/view/image/bitmaplevels.h"

// The picture in the screen's colours, ready for any zoom. This takes a while: for other threads.
BitmapLevels forScreen(const Bitmap& picture);
