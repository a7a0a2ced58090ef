// The picture of a folder: its cover, or its first pictures on the shape of a folder.
#pragma once

#include <atomic>

#include "loadfile.h"

// False when it was stopped or there is no memory. The bitmap is the caller's to release.
bool createThumbnailForFolder(const QString& folder, const QSize& size, const LoadOptions& options,
                              std::atomic<bool>& isStopped, TVK_BITMAP* bitmap);
