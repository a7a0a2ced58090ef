// Picture operations as objects, which a view can apply to the picture it shows.
#pragma once

#include "app/core/bridge/bitmap.h"

// Makes a new picture.
class BitmapProcessBase {
public:
    virtual ~BitmapProcessBase() = default;
    virtual Bitmap apply(const Bitmap& source, const QRect& selection) const = 0;  // null when it fails

    Bitmap bitmap;  // the source, unless it is null
};

// Works in place.
class BitmapProcessBase2 {
public:
    virtual ~BitmapProcessBase2() = default;
    virtual void process(TVK_BITMAP* bitmap) const = 0;
};
