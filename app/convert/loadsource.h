// Loads a source picture in the form that the actions expect; used by both runs and the preview.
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
// Loads the first page.
SourcePicture loadSource(const QString& path, const TVKLoadSettings& settings, const std::atomic<bool>& stop);
