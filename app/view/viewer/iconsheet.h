#pragma once

#include "app/core/bridge/bitmap.h"

// All pictures of an icon file side by side, each with its size and depth. Null when none can be loaded.
Bitmap makeIconSheet(const QString& path, int format);
