// Reads one file for a list. All that it needs comes with the call: it runs on the loader's thread.
#pragma once

#include <QSize>
#include <atomic>

#include "app/core/files/xmpsidecar.h"
#include "app/core/settings/loadsettings.h"
#include "app/filelist/items/loadeditem.h"

// The user's options, as they were when the work began.
struct LoadOptions {
    TVKLoadSettings pictures;
    XmpSidecars sidecars;
};

enum class LoadDepth { Facts, Info, Thumbnail };  // each with those before it

struct LoadRequest {
    FileFacts file;
    LoadDepth depth;
    QSize size;  // of the thumbnail, in pixels of the screen
};

// Turns the picture upright, by the metadata of the information. False when it stays as it is.
bool turnThumbnail(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const TVKLoadSettings& settings,
                   unsigned* turnCode);

// The result is of no use when the flag stopped it.
LoadedItem loadFile(const LoadRequest& request, const LoadOptions& options, std::atomic<bool>& stopRequested);
