/*
 * Writes bitmaps to files after fitting a private copy to what the target format can hold. The
 * template write does this in a fixed order: colours, pixel type, metadata, and at last the
 * caller's function, which saves a file or adds a page. What is lost or had to be guessed on the
 * way is collected as bits in *lost. Output goes through a SafeWrite that is discarded on failure;
 * only the save functions that take a path also commit it. For a file of several pages the order
 * is create, add for each page, close.
 */
#include "app/core/bridge/savepicture.h"

#include <QFile>
#include <QSize>
#include <algorithm>
#include <vector>

#include "app/meta/cleanmetadata.h"
#include "app/meta/codepages.h"
#include "app/meta/colourspace.h"
#include "app/meta/describedpicture.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptc.h"
#include "app/meta/machinetexts.h"
#include "app/meta/options.h"
#include "app/meta/xmp/xmpedit.h"
#include "app/meta/xmp/xmpparts.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/metadata/extendedxmp.h"
#include "libtvk/edit/edit.h"
#include "libtvk/formats/jpeg/memory.h"

namespace {

// The picture to be written. It always has its own copy of the metadata; pixels are copied only when changed.
class Outgoing {
public:
    // Pixels and comment still belong to the source, which must therefore outlive this object. The
    // metadata is duplicated because it is edited in place.
    explicit Outgoing(const TVK_BITMAP& source) : m_bitmap(source)
    {
        m_bitmap.Metadata = tvkDuplicateMetadata(source.Metadata);
    }
    ~Outgoing() { release(); }
    Outgoing(const Outgoing&) = delete;
    Outgoing& operator=(const Outgoing&) = delete;

    TVK_BITMAP& bitmap() { return m_bitmap; }

    void setComment(const QByteArray& text)
    {
        // Must come before the assignment: removeComment recognises the old text by the buffer of
        // m_comment, which the assignment can replace. Afterwards the bitmap points into
        // m_comment, which lives as long as this object.
        removeComment();
        m_comment = text;
        m_bitmap.Comment = m_comment.data();
    }
    void removeComment()
    {
        // The text can belong to the source, to m_comment or to a result of change(). Only in the
        // last case is it the library's to free.
        if (m_ownsPixels && m_bitmap.Comment != m_comment.constData())
            tvkMemoryFree(m_bitmap.Comment);
        m_bitmap.Comment = nullptr;
    }

    // Applies an operation that takes a source and a destination. An empty result changes nothing.
    template <class Operation>
    short change(const Operation& operation)
    {
        TVK_BITMAP result = {};
        // On failure the picture stays as it was, since the operation writes to a separate result.
        if (const short failure = operation(&m_bitmap, &result))
            return failure;
        if (!result.Data)
            return tvkOk;
        // The old picture is released only when the new one is complete. The result must share no
        // memory with it, and from here on it is released as a whole.
        release();
        m_bitmap = result;
        m_ownsPixels = true;
        return tvkOk;
    }

private:
    void release()
    {
        // The comment goes first, or tvkFree would be given a text that lies in m_comment. While
        // the pixels are the source's, only the metadata copy is freed.
        removeComment();
        m_ownsPixels ? tvkFree(&m_bitmap) : tvkFreeMetadata(&m_bitmap.Metadata);
    }

    TVK_BITMAP m_bitmap;
    QByteArray m_comment;
    bool m_ownsPixels = false;
};

// Pixels written without their profile will be interpreted as sRGB.
short fitColours(Outgoing& picture, const TvkSaveParams& params)
{
    TVK_BITMAP& bitmap = picture.bitmap();
    // There are three outcomes. The profile stays if it is wanted and the format takes it.
    // Otherwise the colours are converted to sRGB. A picture that is sRGB already, or whose
    // numbers must be kept, just loses its profile.
    if (params.Flags & tvkSaveKeepIcc && TVK::holdsProfileOf(params.Format, bitmap))
        return tvkOk;
    if (!params.keepsNumbers && !tvkIsSrgb(&bitmap))
        return picture.change(tvkConvertToSrgb);
    tvkRemoveMetadata(&bitmap.Metadata, tvkMetaIcc);
    return tvkOk;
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
    // A picture of 3000 x 4000 with a thumbnail of 160 x 120 gives 120 x 160. For a square picture
    // the size stays as it is.
    return (isUpright && width > height) || (isLying && width < height) ? size.transposed() : size;
}

// Does nothing when out of memory, or if the thumbnail would not fit into the file.
void rebuildThumbnail(TVK_BITMAP& bitmap, const QSize& box)
{
    TVK_BITMAP small = {};
    if (tvkResizeEx(&bitmap, &small, box.width(), box.height(), tvkResizeKeepAspect, tvkFilterAverage))
        return;
    // Types other than grey and RGB are converted in place. If that fails, the loop ends at its
    // first test, so that small is still freed.
    const bool isReady = small.Type == tvkTypeGrey || small.Type == tvkTypeRgb ||
                         !tvkConvert(&small, nullptr, tvkToRgb, tvkDitherNone);
    // As large as the uncompressed pixels plus a reserve: 160 x 120 in RGB gives 120 * 480 + 4096
    // = 61696 bytes.
    std::vector<unsigned char> jpeg(size_t(small.Height) * size_t(small.BytesPerLine) + 4096);
    for (const int16_t quality : {80, 70}) {
        int size;
        if (!isReady ||
            CacheCompressJpeg(small.Data, small.Width, small.Height, small.BytesPerLine,
                              int16_t(small.ComponentsPerPixel), jpeg.data(), &size, quality) != 1)
            break;
        // A result of 65001 bytes or more at quality 80 leads to a second try at 70, which is
        // passed on whatever its size.
        if (size < 65001 || quality == 70) {
            EXIFRebuildThumbnail(&bitmap.Metadata, jpeg.data(), size);
            break;
        }
    }
    tvkFree(&small);
}

uint32_t lossOf(Decoding decoding)
{
    // Anything but a known decoding counts as a possible loss and gives a bit for *lost.
    if (decoding == Decoding::Known)
        return 0;
    return decoding == Decoding::Likely ? TVK::likelyLetters : TVK::guessedLetters;
}

// Corrects the numbers that are there.
void setSize(XmpEdit& xmp, int width, int height)
{
    if (!xmp.mentions({"PixelXDimension", "ImageWidth"}))
        return;
    for (const auto& [name, size] : {std::pair("exif.PixelXDimension", width),
                                     {"exif.PixelYDimension", height},
                                     {"tiff.ImageWidth", width},
                                     {"tiff.ImageLength", height}})
        if (xmp.packet().has(name))
            xmp.packet().setTag(name, std::to_string(size).c_str());
}

// A format takes as XMP what it has no other place for.
void fitWords(Outgoing& picture, const _tvk_format& format, const TvkSaveParams& params, XmpEdit* xmp,
              uint32_t* lost)
{
    _tvk_metadatentry*& list = picture.bitmap().Metadata;
    const char* const comment = picture.bitmap().Comment;
    // True if there is a packet to write to and the format has no place of its own for the part.
    const auto needsXmp = [&](uint32_t part) { return xmp && !(format.Metadata & part); };
    bool isIptcInXmp = false, isCommentInXmp = false;
    if (needsXmp(tvkPartIptc) && params.KeepIptc && IPTCExist(list)) {
        Decoding decoding;
        isIptcInXmp = copyIptcToXmp(list, xmp->packet(), &decoding);
        *lost |= lossOf(decoding);
    }
    std::vector<tvkNamedText> texts = tvkNamedTexts(list), homeless = texts;
    if (needsXmp(tvkPartTexts) && !texts.empty())
        homeless = copyTextsToXmp(texts, xmp->packet());
    const bool tellsLetters = format.Metadata & tvkPartTexts;  // other formats take comments as they are
    if (comment && (tellsLetters || needsXmp(tvkPartComment))) {
        // A text that the conversion to UTF-8 leaves unchanged is UTF-8 already, plain ASCII
        // included. Otherwise the code page from the options applies.
        const int page = tvkToUtf8(comment) == comment ? utf8CodePage : metaOptions.commentCodePage;
        const QString text = fromCodePage(comment, page);
        // A doubtful decoding is not reported for texts that MachineTexts holds.
        if (!MachineTexts(list).hold(text))
            *lost |= lossOf(decodingOf({comment}, page));
        // The old comment must not be used after this, as setComment may free it. The decoding
        // above has to come first.
        if (tellsLetters)
            picture.setComment(text.toUtf8());
        else if (!needsPlace(list, text))
            picture.removeComment();
        else
            isCommentInXmp = copyCommentToXmp(xmp->packet(), text);
    }
    // The originals are removed only after the packet has been written, so that a failure here
    // does not cost the words. Without a packet nothing counts as written.
    const bool isWritten = xmp && xmp->write();
    if (isWritten && isIptcInXmp)
        tvkRemoveMetadata(&list, tvkMetaIptc);
    if (isWritten && isCommentInXmp)
        picture.removeComment();
    if (!(format.Metadata & tvkPartTexts) && !texts.empty()) {
        // After a successful write only the texts that XMP did not take stay in the list,
        // otherwise all of them. Machine texts are taken out in both cases.
        texts = isWritten ? homeless : texts;
        removeMachineTexts(list, &texts);
        tvkSetNamedTexts(&list, texts);
    }
}

void fitMetadata(Outgoing& picture, const TvkSaveParams& params, bool hasBecomeSrgb, uint32_t* lost)
{
    TVK_BITMAP& bitmap = picture.bitmap();
    _tvk_metadatentry*& list = bitmap.Metadata;
    const _tvk_format& format = *tvkFormatAt(params.Format);
    // Measured before cleanMetadata can remove the old thumbnail, whose size is to be kept.
    const QSize box = thumbnailSize(bitmap);
    if (!params.isUnchanged || hasBecomeSrgb)
        cleanMetadata(list, tvkRemoveThumbnail);
    // Some cameras store their serial number in this block. It has no option of its own.
    if (!params.KeepExif)
        tvkRemoveMetadata(&list, tvkMetaJpegApp6);
    if (!(format.Metadata & tvkPartIptc) && !IPTCExist(list) && !hasClippingPath(list))
        tvkRemoveMetadata(&list, tvkMetaIptc);  // the block has only other resources
    // Without a block limit the format can take the packet in one piece. The join must precede the
    // XmpEdit made from the list below.
    if (format.Metadata & tvkPartXmp && !format.LargestBlock)
        tvkJoinExtendedXmp(&list);

    EXIFSetImageSize(list, bitmap.Width, bitmap.Height);
    XmpEdit xmp(list);
    if (hasBecomeSrgb)
        noteColourSpace(list, xmp, true);
    const bool mayHaveXmp = params.mayAddXmp || tvkMetadataGetConst(list, tvkMetaXmp);
    // A new packet is started only if the parameters allow it; otherwise there must be one
    // already.
    const bool takesXmp = format.Metadata & tvkPartXmp && params.KeepXmp && mayHaveXmp;
    if (takesXmp) {
        // These edits reach the list when fitWords writes the packet, so they have to be made
        // before it.
        setSize(xmp, bitmap.Width, bitmap.Height);
        removeClaims(xmp);
    }
    fitWords(picture, format, params, takesXmp ? &xmp : nullptr, lost);
    // Splits the packet in the list, so it has to follow the writing in fitWords.
    if (takesXmp && format.LargestBlock)
        splitXmp(list, format.LargestBlock);

    // The EXIF steps below are for JPEG only.
    if (!params.KeepExif || params.Format != tvkFormatGetIndex("jpeg"))
        return;
    _tvk_metadatentry* const exif = tvkMetadataGet(&list, tvkMetaExif, false);
    // A block that cannot be brought down to the format's limit is reported as lost.
    if (exif && !EXIFShorten(exif, format.LargestBlock))
        *lost |= tvkPartExif;
    if (params.rebuildThumbnail)
        rebuildThumbnail(bitmap, box);
}

// Converts the picture to a form that the format's writer accepts, and calls `write` with it. isPage: for a
// file of several pages.
template <class Write>
short write(const TVK_BITMAP& bitmap, const TvkSaveParams& params, bool isPage, uint32_t* lost,
            const Write& write)
{
    Outgoing picture(bitmap);
    if (const short failure = fitColours(picture, params))
        return failure;
    // Follows fitColours, which needs the pixels in the form that the profile describes.
    if (const short failure = picture.change([&](TVK_BITMAP* from, TVK_BITMAP* to) {
            return tvkFitToFormat(from, to, params.Format, isPage, lost);
        }))
        return failure;
    // Asks the source, because the picture itself may have been converted by now. With
    // keepsNumbers the colours were not converted, so the metadata must not call them sRGB.
    const bool hasLostProfile = !tvkHasIccProfile(picture.bitmap().Metadata) && !tvkIsSrgb(&bitmap);
    fitMetadata(picture, params, hasLostProfile && !params.keepsNumbers, lost);
    // This is the parameter, which hides the template of the same name.
    return write(picture);
}

}  // namespace

namespace TVK {

bool holdsMetadata(int format, tvkMetadataType type)
{
    const _tvk_format* const row = tvkFormatAt(format);
    // The type is the number of a bit, and >> binds tighter than &, so type 3 tests the value 8.
    // An unknown format holds nothing.
    return row && row->Metadata >> type & 1;
}

bool holdsProfileOf(int format, const TVK_BITMAP& bitmap)
{
    const _tvk_metadatentry* const profile = tvkHasIccProfile(bitmap.Metadata);
    if (!profile || !holdsMetadata(format, tvkMetaIcc))
        return false;
    // The row exists, since holdsMetadata has just found it. A format without a test of its own
    // takes any profile.
    const auto takes = tvkFormatAt(format)->TakesProfile;
    return !takes || takes(*profile);
}

short save(SafeWrite& output, const TVK_BITMAP& bitmap, const TvkSaveParams& params, uint32_t* lost)
{
    uint32_t unused = 0;
    lost = lost ? lost : &unused;
    const _tvk_format* const format = tvkFormatAt(params.Format);
    if (format && format->SideFile)  // an old one would apply to the new picture
        for (const QByteArray& extension :
             {QByteArray(format->SideFile), QByteArray(format->SideFile).toUpper()})
            output.claimSideFile(extension.toStdString());
    const short result = write(bitmap, params, false, lost, [&](Outgoing& picture) {
        return tvkSave(QFile::encodeName(output.path()), &picture.bitmap(), &params, lost);
    });
    // After success the output is left for the caller to commit.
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

short PageFile::add(const TVK_BITMAP& bitmap, const TvkSaveParams& params, uint32_t* lost)
{
    const bool areLayers = tvkFormatAt(params.Format)->Pages->AreLayers;
    const auto addPage = [&](Outgoing& picture) {
        // Layers share the profile of the first one.
        const bool sharesProfile = areLayers && params.Flags & tvkSaveKeepIcc;
        // This runs after the fitting, so the profile is remembered as the first layer is written
        // with it. Later layers are converted to that profile. The counter advances only for
        // layers that share one.
        if (sharesProfile && m_pages++ == 0)
            m_firstMetadata = tvkDuplicateMetadata(picture.bitmap().Metadata);
        else if (sharesProfile)
            if (const short failure = picture.change([&](TVK_BITMAP* from, TVK_BITMAP* to) {
                    return tvkConvertToProfile(from, to, tvkHasIccProfile(m_firstMetadata));
                }))
                return failure;
        return tvkFileAddPicture(m_file, &picture.bitmap(), &params, lost);
    };
    uint32_t unused = 0;
    const short result = write(bitmap, params, true, lost ? lost : &unused, addPage);
    // The first failure is kept for close(), even if later pages succeed.
    if (!m_result)
        m_result = result;
    return result;
}

short PageFile::close()
{
    tvkFreeMetadata(&m_firstMetadata);
    // The file is closed even after a failed page, and an earlier failure takes precedence over
    // one from closing. Success does not commit the output here.
    const short result = tvkFileClose(std::exchange(m_file, nullptr));
    if (!m_result)
        m_result = result;
    if (m_result)
        m_output.discard();
    return m_result;
}

std::unique_ptr<PageFile> create(SafeWrite& output, int pages, const TVK_SAVE_PARAMS& params, short* failure)
{
    tvkPageFile* file;
    const short result = tvkFileCreate(&file, QFile::encodeName(output.path()), pages, &params);
    if (failure)
        *failure = result;
    // No page file is made when the creation fails; the reason is in *failure if the caller asked
    // for it.
    return result ? nullptr : std::unique_ptr<PageFile>(new PageFile(output, file));
}

}  // namespace TVK
