#include "app/meta/cleanmetadata.h"

#include <QRegularExpression>

#include "app/meta/iptc/imageresources.h"
#include "app/meta/xmp/xmpedit.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/previews.h"
#include "libtvk/edit/edit.h"

namespace {

// A regular expression for "prefix:name" of XMP properties. Drones, phones and photo galleries store location
// and serial numbers in their own namespaces.
const char copiesOfExif[] =
    R"(\b(exif|exifEX|aux|tiff):\w|:(?i:gps|latitude|longitude)|SerialNumber\b|xmp:Thumbnails)";

// Extended XMP holds what did not fit into a JPEG's main packet. It is searched as plain text, and may
// contain whole pictures in Base64.
bool extensionHoldsCopies(const _tvk_metadatentry* list, const QString& pattern)
{
    const int headSize = 75;  // namespace, digest, total length and this part's offset
    QString text;
    for (; (list = tvkMetadataGetConst(list, tvkMetaExtendedXmp)); list = list->Next)
        if (list->Size > headSize)
            text +=
                QLatin1String(reinterpret_cast<const char*>(list->Data) + headSize, list->Size - headSize);
    return text.contains(QRegularExpression(pattern + R"(|["'>]/9j/)"));
}

bool removeExifFromXmp(_tvk_metadatentry*& list)
{
    QString pattern = copiesOfExif;
    if (extensionHoldsCopies(list, pattern)) {
        tvkRemoveMetadata(&list, tvkMetaExtendedXmp);
        pattern += "|:HasExtendedXMP";
    }
    const QRegularExpression unwanted(pattern);
    // There may be several packets: a sidecar's comes before the file's own.
    for (_tvk_metadatentry* entry = list; (entry = tvkMetadataGet(&entry, tvkMetaXmp, false));
         entry = entry->Next) {
        XmpMeta xmp(entry);
        if (!xmp.isReadable() || (xmp.removeTags(unwanted) && !xmp.toData(entry)))
            return false;
    }
    return true;
}

}  // namespace

bool cleanMetadata(_tvk_metadatentry*& list, int kinds)
{
    static const struct {
        int kind;
        int exifPart;
        std::vector<int> resources;
    } copies[] = {{tvkRemoveExif, 0, {exifResource, secondExifResource}},
                  {tvkRemoveThumbnail, 0, {thumbnailResource, oldThumbnailResource}},
                  {tvkRemoveIcc, ExifPartColourSpace, {profileResource}},
                  {tvkRemoveXmp, ExifPartXmp, {xmpResource}},
                  {tvkRemoveIptc, ExifPartIptc, {}}};
    tvkRemoveMetadataEx(&list, kinds);
    bool isClean = true;
    for (const auto& copy : copies) {
        if (!(kinds & copy.kind))
            continue;
        if (copy.exifPart)
            EXIFRemove(list, copy.exifPart);
        isClean &= removeResources(list, copy.resources);
    }
    if (kinds & tvkRemoveThumbnail)
        tvkRemovePreviews(&list);
    if (kinds & tvkRemoveExif)
        tvkRemoveMetadata(&list, tvkMetaJpegApp6);  // some cameras store serial number and location there
    if (kinds & tvkRemoveExif && !removeExifFromXmp(list)) {
        tvkRemoveMetadataEx(&list, tvkRemoveXmp);
        return false;
    }
    return isClean;
}

void removeClaims(XmpEdit& xmp)
{
    static const QRegularExpression claims(
        R"(:(MotionPhoto|MicroVideo|OLivePhoto|VideoLength)|^G?Container:Directory$|^hdrgm:|^HDRGainMap:|)"
        R"(^Device:(Container|Profiles|Cameras)$)");
    if (xmp.mentions({"MotionPhoto", "MicroVideo", "OLivePhoto", "Container", "hdrgm", "HDRGainMap"}))
        xmp.packet().removeTags(claims);
}
