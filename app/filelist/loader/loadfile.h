// Loads one file's data for a list. Runs on a loader thread, so its inputs are passed as arguments.
#pragma once

#include <QSize>
#include <atomic>

#include "app/core/files/xmpsidecar.h"
#include "app/core/settings/loadsettings.h"
#include "app/filelist/items/loadeditem.h"

// A snapshot of the user's options, taken when loading starts.
struct LoadOptions {
    TVKLoadSettings pictures;
    XmpSidecars sidecars;
};

enum class LoadDepth { Facts, Info, Thumbnail };  // each level includes the previous ones

struct LoadRequest {
    FileFacts file;
    LoadDepth depth;
    QSize size;  // of the thumbnail, in device pixels
};

// Applies the EXIF orientation from info's metadata. Returns false if the bitmap is unchanged.
bool turnThumbnail(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const TVKLoadSettings& settings,
                   unsigned* turnCode);

// The result must be discarded if stopRequested was set.
LoadedItem loadFile(const LoadRequest& request, const LoadOptions& options, std::atomic<bool>& stopRequested);
