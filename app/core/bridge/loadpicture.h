// Reading pictures with the user's options.
#pragma once

#include <QString>

#include "app/core/files/xmpsidecar.h"
#include "app/core/settings/tvksettings.h"

// A TVK_LOAD_PARAMS that frees its strings.
struct TvkLoadParams : TVK_LOAD_PARAMS {
    explicit TvkLoadParams(bool forDisplay = false);
    TvkLoadParams(const QString& path, int format);  // for display; format -1 for any
    TvkLoadParams(const QString& path, const TVKLoadSettings& settings, bool forDisplay);
    ~TvkLoadParams() { TVKLoadSettings::freeDefaultParams(*this); }
    TvkLoadParams(const TvkLoadParams& other);
    TvkLoadParams& operator=(const TvkLoadParams& other);

    bool resetOrientation = false;  // reset the orientation tag after rotating the picture
    bool readSidecar = true;
    XmpSidecars sidecars = wantedSidecars;
};

namespace TVK {

// The caller must free the bitmap and the information. The information pointer may be null.
short load(const QString& path, TVK_BITMAP& bitmap, const TvkLoadParams& params, TVK_FILEINFO* info);
short load(const QString& path, TVK_BITMAP& bitmap, TVK_FILEINFO* info);
short load(const QString& path, TVK_BITMAP& bitmap, const TVKLoadSettings& settings, TVK_FILEINFO* info);

// Applies the file's orientation to a loaded picture, and takes the resolution from EXIF. Returns true if the
// pixels changed. If the metadata are detached, the bitmap no longer owns them.
bool checkEXIFOrientation(TVK_BITMAP* bitmap, TVK_FILEINFO* info, bool resetOrientation, bool detachMetadata,
                          unsigned* turnCode = nullptr, tvkProgress progress = nullptr, void* data = nullptr,
                          const TVKLoadSettings& settings = MySingleton<TVKSettings>::instance().load);

struct AppliedTurn {
    bool isTurned = false;  // the pixels changed
    unsigned code = 0;
};
// Loads a picture and applies the file's orientation to it.
short loadUpright(const QString& path, TVK_BITMAP& bitmap, const TvkLoadParams& params,
                  const TVKLoadSettings& settings, TVK_FILEINFO* info, AppliedTurn* turn = nullptr);

// checkEXIFOrientation for the size and the resolution of a picture that has not been loaded.
void turnInfoUpright(TVK_FILEINFO* info, const TVKLoadSettings& settings);

// Applies the EXIF orientation regardless of the options, and resets the tag. False when out of memory.
bool applyEXIFOrientation(TVK_BITMAP* bitmap);

}  // namespace TVK
