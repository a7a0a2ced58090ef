// Reading a file's information without its pixels.
#pragma once

#include <QString>

#include "app/core/files/xmpsidecar.h"
#include "app/core/settings/tvksettings.h"

struct TVK_BITMAP;

// A TVK_FILEINFO that frees its contents. FileSize is -1 while it is empty.
struct TvkFileInfo : TVK_FILEINFO {
    TvkFileInfo() { reset(); }
    ~TvkFileInfo() { clear(); }
    TvkFileInfo(const TvkFileInfo& other);
    TvkFileInfo& operator=(const TvkFileInfo& other);

    bool isFilled() const { return FileSize > 0; }
    void clear();
    void describe(const TVK_BITMAP& picture);  // takes its size, resolution and depth

private:
    void reset();
};

namespace TVK {

// Returns false if the file is not a picture or is a movie. `info` is overwritten without being freed.
bool loadInfo(const QString& path, TVK_FILEINFO* info, bool withMetadata, int page = 0,
              const TVKLoadSettings& settings = MySingleton<TVKSettings>::instance().load,
              const XmpSidecars& sidecars = wantedSidecars);
bool loadInfoByExt(const QString& path, TVK_FILEINFO* info, bool withMetadata);  // does not look for content
int getBestIcon(const QString& path);  // page of an icon file, -1 when it cannot be read

bool isPDFSupported();
bool checkPDF(const QString& path);  // false for documents that cannot be rendered

}  // namespace TVK
