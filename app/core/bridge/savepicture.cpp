#include "app/core/bridge/savepicture.h"

#include <QFile>
#include <QSize>
#include <algorithm>
#include <vector>

#include "app/meta/colourspace.h"
#include "app/meta/iptc/imageresources.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/formattable.h"
#include "libtvk/formats/jpeg/memory.h"
#include "libtvk/formats/jpeg/metadatalimit.h"
#include "libtvk/formats/png/data.h"
#include "libtvk/ops/frame/rows.h"

namespace {

const unsigned char white[4] = {255, 255, 255, 255};
const int largestExif = 65533;  // the most that fits into a JPEG marker

// The pixel types that a writer accepts.
struct Accepted {
    bool bits = false, grey = false, palette = false, rgb = false, alpha = false;
    bool transparentPalette = true;
    int mostColours = 0;  // or grey levels; true colour counts as 256; 0 if the size is not accepted
};

Accepted acceptedBy(int format, const TVK_BITMAP& bitmap)
{
    const _tvk_format* const row = tvkFormatAt(format);
    if (!row)
        return {};
    std::vector<_tvk_savetype> types = tvkAcceptedTypes(*row);
    if (types.empty())
        types.push_back({tvkTypeBit | tvkTypeGrey | tvkTypePalette | tvkThreeByteTypes, 0, 0, nullptr});
    Accepted accepted;
    for (const _tvk_savetype& entry : types) {
        if ((entry.Width && entry.Width != bitmap.Width) || (entry.Height && entry.Height != bitmap.Height))
            continue;
        const int type = tvkPixelTypesOf(entry), limit = type == tvkTypeBit ? 2 : tvkMaxColoursOf(entry);
        accepted.bits |= type & tvkTypeBit;
        accepted.grey |= type & tvkTypeGrey;
        accepted.palette |= type & tvkTypePalette;
        accepted.rgb |= type & tvkThreeByteTypes;
        accepted.alpha |= type & tvkAlphaTypes;
        accepted.mostColours = std::max(accepted.mostColours, limit ? limit : 256);
    }
    for (const char* const opaque : {"tiff", "psd", "arcib", "degas", "pabx", "hru"})
        accepted.transparentPalette &= format != tvkFormatGetIndex(opaque);
    return accepted;
}

// All layers of a Photoshop document must have the same pixel type.
Accepted acceptedAsPage(int format, const TVK_BITMAP& bitmap)
{
    Accepted accepted = acceptedBy(format, bitmap);
    if (format == tvkFormatGetIndex("psd"))
        accepted.bits = accepted.grey = accepted.palette = accepted.rgb = false;
    return accepted;
}

bool takesAsItIs(const Accepted& accepted, const TVK_BITMAP& bitmap)
{
    if (bitmap.Type == tvkTypeBit)
        return accepted.bits;
    if (bitmap.Type & tvkTrueColourTypes)
        return accepted.rgb;
    return (bitmap.Type == tvkTypeGrey ? accepted.grey : accepted.palette) &&
           bitmap.ColorUsed <= accepted.mostColours;
}

bool hasFewColours(const Accepted& accepted)
{
    return accepted.mostColours > 0 && accepted.mostColours < 256;
}

// Checks the pixels, not the type: scans and screenshots are often grey in a colour type.
bool showsColours(const TVK_BITMAP& bitmap)
{
    if (!(bitmap.Type & (tvkTypePalette | tvkRgbTypes)) || bitmap.BitsPerComponent > 8)
        return bitmap.Type & tvkTrueColourTypes;
    const auto isColoured = [](const Colour& c) { return c.alpha && (c.red != c.green || c.red != c.blue); };
    ColourRows rows(bitmap);
    for (int y = 0; y < bitmap.Height; ++y) {
        const Colour* const row = rows.row(y);
        if (std::any_of(row, row + bitmap.Width, isColoured))
            return true;
    }
    return false;
}

// The picture to be written. It always has its own copy of the metadata; pixels are copied only when changed.
class Outgoing {
public:
    explicit Outgoing(const TVK_BITMAP& source) : m_bitmap(source)
    {
        m_bitmap.Metadata = tvkDuplicateMetadata(source.Metadata);
    }
    ~Outgoing() { release(); }
    Outgoing(const Outgoing&) = delete;
    Outgoing& operator=(const Outgoing&) = delete;

    TVK_BITMAP& bitmap() { return m_bitmap; }

    // Applies an operation that takes a source and a destination.
    template <class Operation>
    short change(const Operation& operation)
    {
        TVK_BITMAP result = {};
        if (const short failure = operation(&m_bitmap, &result))
            return failure;
        release();
        m_bitmap = result;
        m_ownsPixels = true;
        return tvkOk;
    }

private:
    void release() { m_ownsPixels ? tvkFree(&m_bitmap) : tvkFreeMetadata(&m_bitmap.Metadata); }

    TVK_BITMAP m_bitmap;
    bool m_ownsPixels = false;
};

const int indexedTypes = tvkTypeGrey | tvkTypePalette;

bool isTransparent(const TVK_BITMAP& bitmap)
{
    if (bitmap.Type & indexedTypes)
        return bitmap.TransparentIndex >= 0 || (bitmap.ColorMap && bitmap.ColorMap[tvkColorMapHasAlpha]);
    return bitmap.Type & tvkAlphaTypes;
}

short toPalette(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // tvkConvert would leave a grey picture as it is, because it has no more than 256 levels.
    return from->Type == tvkTypeGrey ? tvkToColorsAdaptive(from, to, 256, true)
                                     : tvkConvert(from, to, tvkToPalette, tvkDitherDiffusion);
}

short convert(Outgoing& picture, short code)
{
    return picture.change(
        [=](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkConvert(from, to, code, tvkDitherNone); });
}

// Two colours need no dithering, which would speckle a logo's background. The lighter one becomes white.
short twoColoursToBits(const TVK_BITMAP& from, TVK_BITMAP* to)
{
    const auto lightness = [map = from.ColorMap](int i) {
        return 3 * map[i] + 6 * map[256 + i] + map[512 + i];
    };
    const int lighter = lightness(1) > lightness(0) ? 1 : 0;
    unsigned char blackAndWhite[tvkColorMapSize] = {};
    for (int channel = 0; channel < 3; ++channel)
        blackAndWhite[256 * channel + lighter] = 255;
    TVK_BITMAP recoloured = from;
    recoloured.ColorMap = blackAndWhite;
    return tvkConvert(&recoloured, to, tvkToBits, tvkDitherNone);
}

short reduceColours(Outgoing& picture, const Accepted& accepted)
{
    if (accepted.palette && picture.bitmap().Type == tvkTypeBit)
        if (const short failure = convert(picture, tvkToRgb))
            return failure;
    const short most = short(accepted.mostColours);
    return picture.change([&](TVK_BITMAP* from, TVK_BITMAP* to) {
        if (accepted.palette)
            return tvkToColorsAdaptive(from, to, most, true);
        if (!accepted.grey && from->Type == tvkTypePalette && from->ColorUsed == 2)
            return twoColoursToBits(*from, to);
        if (!accepted.grey)
            return tvkConvert(from, to, tvkToBits, tvkDitherDiffusion);
        short code = tvkToGrey4;  // each following code has twice as many levels
        for (int levels = 8; levels <= most; levels *= 2)
            ++code;
        return tvkConvert(from, to, code, tvkDitherNone);
    });
}

// Converts to a type that the writer accepts. If there is none, the writer itself rejects the picture.
short fitPixels(Outgoing& picture, const Accepted& accepted)
{
    const int type = picture.bitmap().Type;
    const bool isPalette = type == tvkTypePalette, isColour = type & tvkTrueColourTypes;
    if (takesAsItIs(accepted, picture.bitmap()))
        return tvkOk;
    if (hasFewColours(accepted))
        return reduceColours(picture, accepted);
    if (type == tvkTypeBit && accepted.grey)
        return convert(picture, tvkToGrey);
    if (!isPalette && accepted.palette && !(isColour && accepted.alpha))
        return picture.change(toPalette);
    if (accepted.rgb || accepted.alpha)
        return convert(picture, accepted.rgb ? tvkToRgb : tvkToRgba);
    return isPalette || isColour ? convert(picture, tvkToGrey) : short(tvkOk);
}

short composeOverWhite(Outgoing& picture)
{
    const bool isGrey = picture.bitmap().Type == tvkTypeGrey;
    if (!(picture.bitmap().Type & tvkAlphaTypes))
        if (const short failure = convert(picture, tvkToRgba))
            return failure;
    const short result =
        picture.change([](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkMergeWithAlpha(from, to, white); });
    return result || !isGrey ? result : convert(picture, tvkToGrey);
}

short fit(Outgoing& picture, const Accepted& accepted)
{
    const bool isIndexed = picture.bitmap().Type & indexedTypes;
    if (!isTransparent(picture.bitmap()) || (isIndexed && accepted.palette && accepted.transparentPalette))
        return fitPixels(picture, accepted);
    if (accepted.alpha)
        return isIndexed ? convert(picture, tvkToRgba) : short(tvkOk);
    const short failure = composeOverWhite(picture);
    return failure ? failure : fitPixels(picture, accepted);
}

// Pixels written without their profile will be interpreted as sRGB.
short fitColours(Outgoing& picture, const TvkSaveParams& params)
{
    TVK_BITMAP& bitmap = picture.bitmap();
    if (params.Flags & tvkSaveKeepIcc && TVK::holdsProfileOf(params.Format, bitmap))
        return tvkOk;
    if (params.keepsNumbers)
        tvkRemoveMetadata(&bitmap.Metadata, tvkMetaIcc);
    return tvkIsSrgb(&bitmap) ? short(tvkOk) : picture.change(tvkConvertToSrgb);
}

// The size of the existing thumbnail, in the same orientation as the picture.
QSize thumbnailSize(const TVK_BITMAP& bitmap)
{
    const int largest = 640;  // a larger one would not fit into the file
    int width, height;
    if (!EXIFGetThumbSize(bitmap.Metadata, &width, &height) || std::min(width, height) < 1 ||
        std::max(width, height) > largest) {
        width = 160;
        height = 120;
    }
    const bool isUpright = bitmap.Width<bitmap.Height, isLying = bitmap.Width> bitmap.Height;
    const QSize size(width, height);
    return (isUpright && width > height) || (isLying && width < height) ? size.transposed() : size;
}

// Does nothing when out of memory, or if the thumbnail would not fit into the file.
void rebuildThumbnail(TVK_BITMAP& bitmap, const QSize& box)
{
    TVK_BITMAP small = {};
    if (tvkResizeEx(&bitmap, &small, box.width(), box.height(), tvkResizeKeepAspect, tvkFilterAverage))
        return;
    const bool isReady = small.Type == tvkTypeGrey || small.Type == tvkTypeRgb ||
                         !tvkConvert(&small, nullptr, tvkToRgb, tvkDitherNone);
    std::vector<unsigned char> jpeg(size_t(small.Height) * size_t(small.BytesPerLine) + 4096);
    for (const int16_t quality : {80, 70}) {
        int size;
        if (!isReady ||
            CacheCompressJpeg(small.Data, small.Width, small.Height, small.BytesPerLine,
                              int16_t(small.ComponentsPerPixel), jpeg.data(), &size, quality) != 1)
            break;
        if (size < 65001 || quality == 70) {
            EXIFRebuildThumbnail(&bitmap.Metadata, jpeg.data(), size);
            break;
        }
    }
    tvkFree(&small);
}

// Both the EXIF block and the image resources can hold a thumbnail.
void removeThumbnails(_tvk_metadatentry* list)
{
    EXIFRemove(list, ExifPartThumbnail);
    removeResources(list, {thumbnailResource, oldThumbnailResource});
}

void fitMetadata(TVK_BITMAP& bitmap, const TvkSaveParams& params, bool hasBecomeSrgb)
{
    if (hasBecomeSrgb)
        noteColourSpace(bitmap.Metadata, true);
    EXIFSetImageSize(bitmap.Metadata, bitmap.Width, bitmap.Height);
    const QSize box = thumbnailSize(bitmap);
    if (!params.isUnchanged || hasBecomeSrgb)
        removeThumbnails(bitmap.Metadata);
    // Some cameras store their serial number in this block. It has no option of its own.
    if (!params.KeepExif)
        tvkRemoveMetadata(&bitmap.Metadata, tvkMetaJpegApp6);
    if (!params.KeepExif || params.Format != tvkFormatGetIndex("jpeg"))
        return;
    if (params.rebuildThumbnail)
        rebuildThumbnail(bitmap, box);
    _tvk_metadatentry* const exif = tvkMetadataGet(&bitmap.Metadata, tvkMetaExif, false);
    if (exif && exif->Size > largestExif)
        EXIFRemoveThumbnail(exif, 0);
}

// Converts the picture to a form that the format's writer accepts, and calls `write` with it.
template <class Write>
short write(const TVK_BITMAP& bitmap, const TvkSaveParams& params, const Accepted& accepted,
            const Write& write)
{
    Outgoing picture(bitmap);
    if (const short failure = fitColours(picture, params))
        return failure;
    if (const short failure = fit(picture, accepted))
        return failure;
    const bool hasLostProfile = !tvkHasIccProfile(picture.bitmap().Metadata) && !tvkIsSrgb(&bitmap);
    fitMetadata(picture.bitmap(), params, hasLostProfile && !params.keepsNumbers);
    return write(picture);
}

}  // namespace

namespace TVK {

bool holdsMetadata(int format, tvkMetadataType type)
{
    const bool isIptc = type == tvkMetaIptc;
    const auto isOneOf = [&](std::initializer_list<const char*> names) {
        return std::any_of(names.begin(), names.end(), [&](const char* name) {
            return format >= 0 && format == tvkFormatGetIndex(name);
        });
    };
    return isOneOf({"jpeg", "tiff", "psd"}) ||
           (!isIptc && isOneOf({"png", "webp", "heic", "avif", "jpegxl"}));
}

bool holdsProfileOf(int format, const TVK_BITMAP& bitmap)
{
    const _tvk_metadatentry* const profile = tvkHasIccProfile(bitmap.Metadata);
    return profile && holdsMetadata(format, tvkMetaIcc) &&
           (format != tvkFormatGetIndex("png") || pngTakesProfile(*profile));
}

bool hasTooManyColours(const TVK_BITMAP& bitmap, int format)
{
    const Accepted accepted = acceptedBy(format, bitmap);
    if (hasFewColours(accepted))
        return bitmap.Type != tvkTypeBit && !takesAsItIs(accepted, bitmap);
    const bool isGreyOnly = accepted.grey && !accepted.palette && !accepted.rgb && !accepted.alpha;
    return isGreyOnly && showsColours(bitmap);
}

bool hasTooMuchMetadata(const TVK_BITMAP& bitmap, const TvkSaveParams& params)
{
    if (params.Format != tvkFormatGetIndex("jpeg") || !JpegDropsMetadata(bitmap.Metadata, params))
        return false;
    Outgoing picture(bitmap);  // without its thumbnails it may fit
    fitMetadata(picture.bitmap(), params, false);
    return JpegDropsMetadata(picture.bitmap().Metadata, params);
}

short save(SafeWrite& output, const TVK_BITMAP& bitmap, const TvkSaveParams& params)
{
    if (params.Format == tvkFormatGetIndex("arcib"))  // an old colour file would apply to the new grid
        for (const char* const extension : {"clr", "CLR"})
            output.claimSideFile(extension);
    const short result = write(bitmap, params, acceptedBy(params.Format, bitmap), [&](Outgoing& picture) {
        return tvkSave(QFile::encodeName(output.path()), &picture.bitmap(), &params);
    });
    if (result)
        output.discard();
    return result;
}

short save(const QString& path, const TVK_BITMAP& bitmap, const TvkSaveParams& params)
{
    SafeWrite output;
    output.begin(path);
    const short result = save(output, bitmap, params);
    return result ? result : output.commit();
}

short save(const QString& path, const TVK_BITMAP& bitmap, int format, const TVKSaveSettings& settings)
{
    TvkSaveParams params;
    settings.setDefaultParams(params, format, bitmap.Type, 0);
    return save(path, bitmap, params);
}

short PageFile::add(const TVK_BITMAP& bitmap, const TvkSaveParams& params)
{
    const short result = write(bitmap, params, acceptedAsPage(params.Format, bitmap), [&](Outgoing& picture) {
        // The layers of a Photoshop document share the profile of the first one.
        const bool sharesProfile = params.Format == tvkFormatGetIndex("psd") && params.Flags & tvkSaveKeepIcc;
        if (sharesProfile && m_pages++ == 0)
            m_firstMetadata = tvkDuplicateMetadata(picture.bitmap().Metadata);
        else if (sharesProfile)
            if (const short failure = picture.change([&](TVK_BITMAP* from, TVK_BITMAP* to) {
                    return tvkConvertToProfile(from, to, tvkHasIccProfile(m_firstMetadata));
                }))
                return failure;
        return tvkFileAddPicture(m_file, &picture.bitmap(), &params);
    });
    if (!m_result)
        m_result = result;
    return result;
}

short PageFile::close()
{
    tvkFreeMetadata(&m_firstMetadata);
    const short result = tvkFileClose(std::exchange(m_file, nullptr));
    if (!m_result)
        m_result = result;
    if (m_result)
        m_output.discard();
    return m_result;
}

std::unique_ptr<PageFile> create(SafeWrite& output, int pages, const TVK_SAVE_PARAMS& params)
{
    tvkPageFile* file;
    if (tvkFileCreate(&file, QFile::encodeName(output.path()), pages, &params))
        return nullptr;
    return std::unique_ptr<PageFile>(new PageFile(output, file));
}

}  // namespace TVK
