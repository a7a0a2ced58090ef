// Smaller copies of pictures, for mails and uploads.
#pragma once

#include <QSize>

#include "app/core/bridge/bitmap.h"
#include "app/core/settings/tvksettings.h"

// Loads with metadata and applies the EXIF orientation. Null if the file cannot be loaded.
Bitmap loadUpright(const QString& path, const TVKLoadSettings& settings);

// Shrinks the picture to fit the box; never enlarges it. With turnsBox the box is rotated to match the
// picture's orientation.
bool reduceToBox(Bitmap& picture, const QSize& box, bool turnsBox);
