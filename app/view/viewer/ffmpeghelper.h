// Extracts still frames from videos with the add-on program "ffmpeg/ffmpeg".
#pragma once

#include <QString>

#include "libtvk/api/bitmap.h"

class FFmpegHelper {
public:
    static QString getFilename();
    static bool check();  // whether the program exists; cached after the first call

    // Loads the frame at one second. Blocks for up to 30 seconds. The caller frees the bitmap.
    static bool load(const QString& video, TVK_BITMAP& bitmap);
    static bool load(const QString& video, TVK_BITMAP& bitmap, const QString& program);
};
