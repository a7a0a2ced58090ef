// Thumbnails that other programs made, from the cache that all programs of the desktop share.
#pragma once

#include <QImage>

// Null unless there is a thumbnail for this modification time, in milliseconds since 1970. Thread-safe.
QImage sharedThumbnail(const QString& path, qint64 modified, const QSize& wanted);
