// SVG documents, rendered by Qt.
#pragma once

#include <QString>

#include "libtvk/api/bitmap.h"
#include "libtvk/api/fileinfo.h"

namespace TVK {

// Renders at the document's own size, transparent or on a checkerboard. The information may be null.
bool loadSvg(const QString& path, TVK_BITMAP& bitmap, TVK_FILEINFO* info, int checkerboard);
bool loadSvgInfo(const QString& path, TVK_FILEINFO* info);

}  // namespace TVK
