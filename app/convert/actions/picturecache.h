// Pictures that actions read from files: watermarks, masks, colour tables. Each is loaded once for all
// pictures and threads, and again when its file has changed. Nobody changes their pixels.
#pragma once

#include <functional>

#include "app/core/bridge/bitmap.h"

// Upright, with 8 bits a component and no CMYK. Null when the file cannot be read whole.
Bitmap cachedPicture(const QString& path);

// What `make` makes of that picture, a scaled copy for example; null when either fails. The name tells it
// from the other things made of the file, so it holds all values that `make` depends on.
Bitmap cachedPicture(const QString& path, const QString& name,
                     const std::function<Bitmap(const Bitmap&)>& make);
