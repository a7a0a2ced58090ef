// Thumbnails for lists and previews. Width and height are the wanted size, 0 for the full size. The functions
// of the first group return whether a picture was loaded. The caller must free the picture and the
// information; the information pointer may be null.
#pragma once

#include <QImage>

#include "app/core/bridge/loadpicture.h"

namespace TVK {

// With a format's short name only that reader is tried.
bool loadThumbnail(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                   const TVKLoadSettings& settings, TVK_FILEINFO* info, const char* format = nullptr,
                   const XmpSidecars& sidecars = wantedSidecars);
bool loadThumbnail(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                   const TvkLoadParams& params, TVK_FILEINFO* info, const char* format = nullptr);
bool loadThumbnailForImage(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                           const TVKLoadSettings& settings, TVK_FILEINFO* info, const char* format = nullptr,
                           const XmpSidecars& sidecars = wantedSidecars);
bool loadThumbnailForImage(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                           const TvkLoadParams& params, TVK_FILEINFO* info, const char* format = nullptr);
// Movies have no thumbnails.
bool loadThumbnailForMovie(const QString& path, TVK_BITMAP* bitmap, int width, int height, int frame,
                           bool useFour = false);

QImage loadThumbnail(const QString& path, int width, int height, const TVKLoadSettings& settings,
                     TVK_FILEINFO* info);
QImage loadThumbnail(const QString& path, int width, int height, const TvkLoadParams& params,
                     TVK_FILEINFO* info);  // turned upright

}  // namespace TVK
