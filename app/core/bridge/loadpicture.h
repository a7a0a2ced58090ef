// Reading pictures with the user's options.
#pragma once

#include <QString>

#include "app/core/bridge/svg.h"
#include "app/core/files/xmpsidecar.h"
#include "app/core/settings/tvksettings.h"

// Owns the texts of the library's record.
struct TvkLoadParams : TVK_LOAD_PARAMS {
    explicit TvkLoadParams(bool forDisplay = false);
    TvkLoadParams(const QString& path, int format);  // for display; format -1 for any
    TvkLoadParams(const QString& path, const TVKLoadSettings& settings, bool forDisplay);
    ~TvkLoadParams() { TVKLoadSettings::freeDefaultParams(*this); }
    TvkLoadParams(const TvkLoadParams& other);
    TvkLoadParams& operator=(const TvkLoadParams& other);

    bool resetOrientation = false;  // after turning the picture upright its metadata say so
    bool readSidecar = true;
    XmpSidecars sidecars = wantedSidecars;
};

namespace TVK {

// The bitmap is the caller's to release, and so is the information, which may be null.
short load(const QString& path, TVK_BITMAP& bitmap, const TvkLoadParams& params, TVK_FILEINFO* info);
short load(const QString& path, TVK_BITMAP& bitmap, TVK_FILEINFO* info);
short load(const QString& path, TVK_BITMAP& bitmap, const TVKLoadSettings& settings, TVK_FILEINFO* info);

// Turns a loaded picture as its file asks, and takes over the resolution that EXIF tells. True when pixels
// moved. The bitmap is left without metadata when they are detached; the list then lives on elsewhere.
bool checkEXIFOrientation(TVK_BITMAP* bitmap, TVK_FILEINFO* info, bool resetOrientation, bool detachMetadata,
                          unsigned* turnCode = nullptr, tvkProgress progress = nullptr, void* data = nullptr,
                          const TVKLoadSettings& settings = MySingleton<TVKSettings>::instance().load);

// The same for the size and the resolution of a picture that has not been loaded.
void turnInfoUpright(TVK_FILEINFO* info, const TVKLoadSettings& settings);

// Turns a picture as its EXIF data ask, whatever the options are, and marks it upright. False without memory.
bool applyEXIFOrientation(TVK_BITMAP* bitmap);

}  // namespace TVK
