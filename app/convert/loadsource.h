// A source picture as the actions get it, in a run and in the preview alike.
#pragma once

#include <atomic>

#include "app/core/bridge/bitmap.h"
#include "app/core/bridge/fileinfo.h"

struct SourcePicture {
    Bitmap bitmap;  // upright; null after a failure
    TvkFileInfo info;
};

TvkLoadParams sourceLoadParams(const QString& path, const TVKLoadSettings& settings,
                               const std::atomic<bool>& stop);
// The first page.
SourcePicture loadSource(const QString& path, const TVKLoadSettings& settings, const std::atomic<bool>& stop);
