// A cache of the pictures that actions read from files: watermarks, masks, colour tables. Each is loaded once
// for all pictures and threads, and reloaded when its file changes. Their pixels must not be modified.
#pragma once

#include <atomic>
#include <functional>

#include "app/core/bridge/bitmap.h"

// The picture upright, with 8 bits per component and not CMYK. Null if the file cannot be read completely, or
// when `stop` became true meanwhile.
Bitmap cachedPicture(const QString& path, const std::atomic<bool>* stop = nullptr);

// Caches what `make` derives from that picture, such as a scaled copy; null if either step fails. `name` is
// part of the cache key, so it must contain all values that `make` depends on.
Bitmap cachedPicture(const QString& path, const QString& name,
                     const std::function<Bitmap(const Bitmap&)>& make);
