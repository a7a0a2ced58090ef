// Builds a folder's thumbnail: its cover (folder.jpg) or its first pictures, drawn on a folder shape.
#pragma once

#include <QSize>
#include <atomic>

#include "app/core/settings/loadsettings.h"

// Returns false if stopped or out of memory. The caller frees the bitmap.
bool createThumbnailForFolder(const QString& folder, const QSize& size, const TVKLoadSettings& settings,
                              const std::atomic<bool>& stopRequested, TVK_BITMAP* bitmap);
