/*
 * Loads a picture at thumbnail size, either with a caller's load parameters or with a settings
 * object, and hands it out as a library bitmap or as a QImage. The loaders refuse movies, fill in
 * the parameters, call tvkLoad and then finish the bitmap. With settings, sidecar XMP, true colour
 * and square pixels come first, then checkers behind SVG drawings, gamma and sharpening. The
 * parameter path adds only the checkers, and its QImage form also turns the picture upright. After
 * success a bitmap belongs to the caller, while the QImage forms free theirs themselves.
 */
#include "app/core/bridge/loadthumbnail.h"

#include <QFile>
#include <QPainter>

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/qtimage.h"
#include "app/core/settings/fileformat.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"

namespace {

bool isKind(const QString& path, unsigned kinds)
{
    return MySingleton<FileFormat>::instance().isFormat(path, kinds);
}

// The parameters common to all thumbnail loads.
void setThumbnail(TVK_LOAD_PARAMS& params, int width, int height, const char* format)
{
    params.RowAlignment = 4;
    params.IcoIn32bits = 1;
    params.PngComposeWithTransparency = 1;
    params.Thumbnail = 1;
    params.WantedWidth = width;
    params.WantedHeight = height;
    params.Flags |= tvkLoadComments | tvkLoadMetadata;
    // A size of 0 asks for the full picture, so the flag for a reduced load is added only when
    // both sides are given.
    if (width > 0 && height > 0)
        params.Flags |= tvkLoadReduced;
    if (format)
        params.Format = int16_t(tvkFormatGetIndex(format));
}

// Thumbnails have their own options, separate from those of full pictures.
void setOptions(TVK_LOAD_PARAMS& params, const TVKLoadSettings& settings)
{
    if (!settings.useAlpha)
        params.Flags |= tvkLoadWithoutAlpha;
    if (settings.useOrgIfSmaller)
        params.Flags |= tvkLoadCoveringPreview;
    const uint8_t betterReduction = 2;
    if (settings.useHighQuality)
        params.ReduceQuality = betterReduction;
    params.UseEmbeddedThumbnail = settings.useEmbeddedThumb;
    params.EXRGamma = settings.EXRGamma;
    params.HDRGamma = settings.HDRGamma;
    params.DpxInRgb = settings.DPXInRGB;
    params.PsdFixAlpha = settings.PSDFixAlpha;
    params.Progress = settings.progress;
    params.ProgressData = settings.progressData;
    settings.setColourManagement(params);
}

// Fax pictures and the like have non-square pixels.
short makePixelsSquare(TVK_BITMAP* bitmap, int wantedHeight)
{
    const int x = bitmap->Xdpi, y = bitmap->Ydpi;
    // A missing resolution, or pixels that are square already, leave the bitmap alone and count as
    // success.
    if (x <= 0 || y <= 0 || x == y)
        return tvkOk;
    // The height changes if the result still fits, otherwise the width. At 204 x 98 dpi and a
    // wanted height of 200, 200 x 90 pixels become 200 x 187, as 90 * 204 / 98 is 187. But 200 x
    // 127 would need 264 rows, so it becomes 96 x 127. A large side times the resolution can
    // exceed an int, hence the 64 bits.
    const qint64 height = qint64(bitmap->Height) * x / y;
    if (height <= wantedHeight)
        return tvkResize(bitmap, nullptr, bitmap->Width, qMax(1, int(height)), tvkFilterAverage);
    // With a wanted height of 0 this is the branch taken. The bound keeps at least one column and
    // the result within an int.
    const qint64 width = qint64(bitmap->Width) * y / x;
    return tvkResize(bitmap, nullptr, int(qBound(qint64(1), width, qint64(INT_MAX))), bitmap->Height,
                     tvkFilterAverage);
}

// For drawings, most of which are transparent.
void putOnCheckers(TVK_BITMAP* bitmap)
{
    if (!(bitmap->Type & tvkAlphaTypes))
        return;
    const int side = 32;
    const QColor grey(240, 240, 240);
    QImage checkers(2 * side, 2 * side, QImage::Format_RGB32);
    checkers.fill(Qt::white);
    // Each painter is a temporary that ends with its statement, so the next one can start on the
    // same image. The squares form a tile of 64 x 64 that the brush repeats.
    QPainter(&checkers).fillRect(0, 0, side, side, grey);
    QPainter(&checkers).fillRect(side, side, side, side, grey);

    QImage image = TVK::toQImage(*bitmap, {});
    QPainter painter(&image);
    // Paints beneath what is there: opaque pixels stay, and the tile shows where the alpha is
    // below 255.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOver);
    painter.fillRect(image.rect(), QBrush(checkers));
    painter.end();
    TVK_BITMAP result;
    // The old bitmap has not been touched yet, so on failure the drawing simply keeps its
    // transparency.
    if (!TVK::fromQImage(image, result))
        return;
    // A QImage does not carry the metadata list, so the result takes it over. This must precede
    // tvkFree, which would otherwise release the list.
    std::swap(result.Metadata, bitmap->Metadata);
    tvkFree(bitmap);
    *bitmap = result;
}

}  // namespace

namespace TVK {

bool loadThumbnailForImage(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                           const TvkLoadParams& wanted, TVK_FILEINFO* info, const char* format)
{
    if (isKind(path, KindMovies))
        return false;
    TvkLoadParams params(wanted);
    setThumbnail(params, width, height, format);
    params.DpxInRgb = 1;
    // Comes after setThumbnail, so that the flag is cleared whether it was set there or by the
    // caller.
    if (path.endsWith(".pdf", Qt::CaseInsensitive))
        params.Flags &= ~tvkLoadReduced;
    return !tvkLoad(QFile::encodeName(path), bitmap, &params, info);
}

bool loadThumbnailForImage(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                           const TVKLoadSettings& settings, TVK_FILEINFO* info, const char* format,
                           const XmpSidecars& sidecars)
{
    if (isKind(path, KindMovies))
        return false;
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    setThumbnail(params, width, height, format);
    setOptions(params, settings);
    const short result = tvkLoad(QFile::encodeName(path), bitmap, &params, info);
    // Freed before the result is checked, so that a failed load releases them too.
    TVKLoadSettings::freeDefaultParams(params);
    if (result)
        return false;

    // Only now does the bitmap hold the list that the sidecar is added to.
    if (addXmpSidecar(path, sidecars, &bitmap->Metadata) && info)
        info->PictureFlags |= tvkPictureXmpSidecar;
    // Both calls return 0 for success. Palettes are converted first, because averaging palette
    // indexes would give wrong colours. On failure the bitmap is freed here, so the caller has no
    // picture to free.
    if ((bitmap->Type == tvkTypePalette && tvkMakeTrueColour(bitmap)) ||
        (settings.correctThumbnailAspect && makePixelsSquare(bitmap, height))) {
        tvkFree(bitmap);
        return false;
    }
    return true;
}

bool loadThumbnail(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                   const TVKLoadSettings& settings, TVK_FILEINFO* info, const char* format,
                   const XmpSidecars& sidecars)
{
    if (!loadThumbnailForImage(path, bitmap, width, height, settings, info, format, sidecars))
        return false;
    // Done before gamma and sharpening, which therefore change the checkers as well.
    if (isKind(path, KindSvg))
        putOnCheckers(bitmap);
    // The results of gamma and sharpening are not looked at: the thumbnail is delivered even if
    // one of them fails.
    if (settings.useGamma)
        tvkGamma(bitmap, nullptr, nullptr, settings.gamma);
    // Palettes are true colour by now, so this leaves out pictures with fewer than three
    // components, such as grey ones.
    if (settings.useSharpen && bitmap->ComponentsPerPixel >= 3)
        tvkSharpen(bitmap, nullptr, nullptr, settings.sharpen);
    return true;
}

bool loadThumbnail(const QString& path, TVK_BITMAP* bitmap, int width, int height,
                   const TvkLoadParams& params, TVK_FILEINFO* info, const char* format)
{
    if (!loadThumbnailForImage(path, bitmap, width, height, params, info, format))
        return false;
    if (isKind(path, KindSvg))
        putOnCheckers(bitmap);
    return true;
}

bool loadThumbnailForMovie(const QString&, TVK_BITMAP*, int, int, int, bool)
{
    return false;
}

QImage loadThumbnail(const QString& path, int width, int height, const TVKLoadSettings& settings,
                     TVK_FILEINFO* info)
{
    TVK_BITMAP bitmap;
    if (!loadThumbnail(path, &bitmap, width, height, settings, info))
        return {};
    // The image has its own copy of the pixels, so the bitmap can go.
    const QImage image = toQImage(bitmap, {});
    tvkFree(&bitmap);
    return image;
}

QImage loadThumbnail(const QString& path, int width, int height, const TvkLoadParams& params,
                     TVK_FILEINFO* info)
{
    TVK_BITMAP bitmap;
    // The turn needs the size and flags that the reader reports, even if the caller wants no
    // information. The caller's structure gets a copy at the end, with the size as it is after the
    // turn, and stays untouched if the load fails.
    TvkFileInfo loaded;
    if (!loadThumbnail(path, &bitmap, width, height, params, &loaded))
        return {};
    checkEXIFOrientation(&bitmap, &loaded, false, false);
    const QImage image = toQImage(bitmap, {});
    tvkFree(&bitmap);
    if (info)
        tvkFileInformationCopy(info, &loaded);
    return image;
}

}  // namespace TVK
