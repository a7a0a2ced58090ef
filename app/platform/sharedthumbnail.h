// Thumbnails that other programs made, from the cache that all programs of the desktop share.
#pragma once

#include <QImage>

// Null unless there is one of the file as it was at the time, in milliseconds since 1970. Any thread may ask.
QImage sharedThumbnail(const QString& path, qint64 modified, const QSize& wanted);
