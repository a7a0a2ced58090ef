// Smaller copies of pictures, for mails and uploads.
#pragma once

#include <QSize>

#include "app/core/bridge/bitmap.h"
#include "app/core/settings/tvksettings.h"

// Upright and with its metadata. Null when the file is no picture.
Bitmap loadUpright(const QString& path, const TVKLoadSettings& settings);

// Fits the picture into the box, and never enlarges it. With turnsBox the box follows the picture's
// orientation.
bool reduceToBox(Bitmap& picture, const QSize& box, bool turnsBox);
