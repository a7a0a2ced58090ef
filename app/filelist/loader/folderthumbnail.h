// The picture of a folder: its cover, or its first pictures on the shape of a folder.
#pragma once

#include <QSize>
#include <atomic>

#include "app/core/settings/loadsettings.h"

// False when it was stopped or there is no memory. The bitmap is the caller's to release.
bool createThumbnailForFolder(const QString& folder, const QSize& size, const TVKLoadSettings& settings,
                              const std::atomic<bool>& stopRequested, TVK_BITMAP* bitmap);
