/*
 * Reads one list entry from disk and returns what it learned as a LoadedItem. Facts and comment
 * are read for every request; a deeper request then branches on whether the path turned out to be
 * a file, a folder or something else. For a file, the thumbnail pass can deliver the info as well,
 * so the separate info read runs only when that pass failed or was not asked for. One stop flag
 * serves both the library, through its progress callback, and the check between the two reads.
 */
#include "app/filelist/loader/loadfile.h"

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadthumbnail.h"
#include "app/core/bridge/qtimage.h"
#include "app/filelist/loader/folderthumbnail.h"
#include "app/meta/description.h"
#include "app/platform/sharedthumbnail.h"

namespace {

// The cast is valid only because loadFile() stores the address of a std::atomic<bool> in
// progressData.
int loadProgress(int, int, void* stopRequested)
{
    return *static_cast<std::atomic<bool>*>(stopRequested);
}

// Only ever shrinks: for a size of 100x100, a 400x200 image becomes 100x50, while an 80x60 one
// stays as it is.
QImage fitted(const QImage& image, const QSize& size)
{
    const bool isLarger = image.width() > size.width() || image.height() > size.height();
    return isLarger ? image.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation) : image;
}

// Consumes the bitmap: it is freed after the conversion, so callers must not use it again.
QImage takeImage(TVK_BITMAP& bitmap, const QSize& size)
{
    const QImage image = TVK::toQImage(bitmap, {});
    tvkFree(&bitmap);
    return fitted(image, size);
}

void loadInfo(const LoadRequest& request, const LoadOptions& options, LoadedItem* result)
{
    TvkFileInfo info;
    if (!TVK::loadInfo(request.file.path(), &info, true, 0, options.pictures, options.sidecars))
        return;
    TVK::turnInfoUpright(&info, options.pictures);
    result->setInfo(info);
}

// Moves the bitmap's metadata, which may start with a sidecar's packet, into info.
void takeMetadata(TVK_BITMAP& bitmap, TVK_FILEINFO& info)
{
    tvkFreeMetadata(&info.Metadata);
    std::swap(info.Metadata, bitmap.Metadata);
}

bool loadThumbnail(const LoadRequest& request, const LoadOptions& options, LoadedItem* result)
{
    const QSize size = request.size;
    TVK_BITMAP bitmap;
    TvkFileInfo info;
    if (!TVK::loadThumbnail(request.file.path(), &bitmap, size.width(), size.height(), options.pictures,
                            &info, nullptr, options.sidecars))
        return false;
    // Must come before turnThumbnail(), which looks for the orientation in info's metadata.
    takeMetadata(bitmap, info);
    const unsigned halfTurn = 17;
    unsigned turn = 0;
    // A half turn does not count as rotated, as it leaves width and height unswapped.
    result->rotated = turnThumbnail(&bitmap, &info, options.pictures, &turn) && turn != halfTurn;
    result->thumbnail = takeImage(bitmap, size);
    if (info.Width > 0)
        result->setInfo(info);
    return true;
}

// Fallback for files that the library cannot read: the desktop's shared thumbnail cache.
QImage ShellThumbnail(const FileFacts& file, const QSize& size)
{
    const QString path = file.isLink ? file.target : file.path();
    return fitted(sharedThumbnail(path, file.modified, size), size);
}

void loadContent(const LoadRequest& request, const LoadOptions& options,
                 const std::atomic<bool>& stopRequested, LoadedItem* result)
{
    const bool wantsThumbnail = request.depth == LoadDepth::Thumbnail;
    // At depth Info the && skips the thumbnail pass, so both flags stay false and loadInfo() below
    // does the work.
    result->thumbnailDone = wantsThumbnail && loadThumbnail(request, options, result);
    result->infoDone = result->thumbnailDone;
    if (result->infoDone || stopRequested)
        return;
    loadInfo(request, options, result);
    if (wantsThumbnail)
        result->thumbnail = ShellThumbnail(result->file, request.size);
    // Set even if the info or the fallback thumbnail could not be had: done means tried, not
    // found.
    result->infoDone = true;
    result->thumbnailDone = wantsThumbnail;
}

void loadFolder(const LoadRequest& request, const LoadOptions& options, std::atomic<bool>& stopRequested,
                LoadedItem* result)
{
    // The flags do not depend on success; without a thumbnail the image just stays null.
    result->infoDone = true;
    result->thumbnailDone = request.depth == LoadDepth::Thumbnail;
    TVK_BITMAP bitmap;
    if (result->thumbnailDone &&
        createThumbnailForFolder(request.file.path(), request.size, options.pictures, stopRequested, &bitmap))
        result->thumbnail = takeImage(bitmap, request.size);
}

}  // namespace

bool turnThumbnail(TVK_BITMAP* bitmap, TVK_FILEINFO* info, const TVKLoadSettings& settings,
                   unsigned* turnCode)
{
    // Lends info's metadata to the bitmap for the call, then puts the bitmap's own pointer back,
    // so that the two structs do not end up sharing one list.
    _tvk_metadatentry* const own = std::exchange(bitmap->Metadata, info->Metadata);
    const bool detachesMetadata = true;
    const bool isTurned = TVK::checkEXIFOrientation(bitmap, info, false, detachesMetadata, turnCode, nullptr,
                                                    nullptr, settings);
    bitmap->Metadata = own;
    return isTurned;
}

LoadedItem loadFile(const LoadRequest& request, const LoadOptions& options, std::atomic<bool>& stopRequested)
{
    LoadedItem result;
    result.file = request.file;
    readFacts(result.file);
    result.comment = Description::commentOf(result.file.path());
    if (request.depth == LoadDepth::Facts)
        return result;

    // The copy is needed because the options are const and shared between jobs, while progressData
    // must point to this job's own flag.
    LoadOptions stoppable = options;
    stoppable.pictures.progress = loadProgress;
    stoppable.pictures.progressData = &stopRequested;
    if (result.file.isFile)
        loadContent(request, stoppable, stopRequested, &result);
    else if (result.file.isFolder)
        loadFolder(request, stoppable, stopRequested, &result);
    else  // reading from a pipe or a device may never end
        result.infoDone = result.thumbnailDone = true;
    return result;
}
