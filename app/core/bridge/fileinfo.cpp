/*
 * Manages the ownership of file information and fills it without decoding a picture for the
 * caller. FileSize doubles as the ownership mark: a positive value means that there are contents
 * to free, and reset() sets it to -1. The loading functions turn the library's result codes, where
 * zero is success, into plain answers.
 */
#include "app/core/bridge/fileinfo.h"

#include <QFile>

#include "app/core/files/rawfiles.h"
#include "app/core/settings/fileformat.h"
#include "libtvk/api/formats.h"

// The default constructor runs first, because the assignment calls clear(), which must find a
// valid empty object and not random pointers.
TvkFileInfo::TvkFileInfo(const TvkFileInfo& other) : TvkFileInfo()
{
    *this = other;
}

TvkFileInfo& TvkFileInfo::operator=(const TvkFileInfo& other)
{
    // Without this test, clear() would free the very contents that are to be copied.
    if (this == &other)
        return *this;
    clear();
    if (other.isFilled())
        tvkFileInformationCopy(this, &other);
    return *this;
}

void TvkFileInfo::clear()
{
    if (isFilled())
        tvkFileInformationFree(this);
    // Resetting after the free makes a second clear(), such as the destructor's, harmless.
    reset();
}

void TvkFileInfo::describe(const TVK_BITMAP& picture)
{
    Width = picture.Width;
    Height = picture.Height;
    // The fields have 16 bits, so a resolution of 40000 is stored as 32767 and does not wrap to a
    // negative number.
    Xdpi = int16_t(std::min(picture.Xdpi, INT16_MAX));
    Ydpi = int16_t(std::min(picture.Ydpi, INT16_MAX));
    BitsPerComponent = int16_t(picture.BitsPerComponent);
    ComponentsPerPixel = int16_t(picture.ComponentsPerPixel);
}

void TvkFileInfo::reset()
{
    static_cast<TVK_FILEINFO&>(*this) = {};
    FileSize = -1;
    Format = -1;
}

namespace TVK {

bool loadInfo(const QString& path, TVK_FILEINFO* info, bool withMetadata, int page,
              const TVKLoadSettings& settings, const XmpSidecars& sidecars)
{
    if (MySingleton<FileFormat>::instance().isFormat(path, KindMovies))
        return false;

    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.ImageWanted = page;
    params.Progress = settings.progress;  // some drawings must be drawn before their size is known
    params.ProgressData = settings.progressData;
    params.Flags = tvkLoadMainPicture;
    if (settings.RAWFlag == 0 && isRawFile(path))
        params.Flags |= tvkLoadRawPreviewFacts;
    if (settings.RAWUseLibRaw)
        params.Flags |= tvkLoadRawOtherDecoder;
    if (withMetadata)
        params.Flags |= tvkLoadComments | tvkLoadMetadata;
    // The null bitmap pointer means that only the information is wanted.
    if (tvkLoad(QFile::encodeName(path), nullptr, &params, info))
        return false;
    // A sidecar's packet is added to the caller's metadata list, so it is freed along with the
    // information.
    if (withMetadata && addXmpSidecar(path, sidecars, &info->Metadata))
        info->PictureFlags |= tvkPictureXmpSidecar;
    return true;
}

bool loadInfoByExt(const QString& path, TVK_FILEINFO* info, bool withMetadata)
{
    const unsigned flags = tvkLoadByExtension | (withMetadata ? tvkLoadComments | tvkLoadMetadata : 0);
    return !tvkFileInformation(QFile::encodeName(path), -1, flags, info);
}

int getBestIcon(const QString& path)
{
    TvkFileInfo info;
    return tvkFileInformation(QFile::encodeName(path), -1, tvkLoadBestIcon, &info) ? -1 : info.BestIcon;
}

bool isPDFSupported()
{
    return GSCheck();
}

bool checkPDF(const QString& path)
{
    // Only PostScript-type documents depend on the renderer; other formats pass without asking for
    // it.
    return MySingleton<FileFormat>::instance().format(path) != KindPostScript || isPDFSupported();
}

}  // namespace TVK
