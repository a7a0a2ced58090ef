// Still pictures of videos, through the program "ffmpeg/ffmpeg" among the add-ons.
#pragma once

#include <QString>

#include "libtvk/api/bitmap.h"

class FFmpegHelper {
public:
    static QString getFilename();
    static bool check();  // whether the program was there at the first call

    // The frame one second in, the caller's to release. Waits for up to 30 seconds.
    static bool load(const QString& video, TVK_BITMAP& bitmap);
    static bool load(const QString& video, TVK_BITMAP& bitmap, const QString& program);
};
