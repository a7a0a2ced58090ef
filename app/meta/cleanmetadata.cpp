#include "app/meta/cleanmetadata.h"

#include <QRegularExpression>

#include "app/meta/iptc/imageresources.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/edit/edit.h"

namespace {

// For names of XMP properties with their prefixes. Drones and telephones note the place in namespaces of
// their own.
QString copiesPattern(int kinds)
{
    const QString thumbnail = "xmp:Thumbnails";
    return kinds & tvkRemoveExif ? R"(\b(exif|exifEX|aux|tiff):\w|:(?i:gps)|)" + thumbnail : thumbnail;
}

// What a JPEG file had no room for in its packet. It is not parsed, and may hold whole pictures in Base64.
bool extensionHoldsCopies(const _tvk_metadatentry* list, const QString& pattern)
{
    const int headSize = 75;  // the namespace, a digest, the whole length and the part's place
    QString text;
    for (; (list = tvkMetadataGetConst(list, tvkMetaExtendedXmp)); list = list->Next)
        if (list->Size > headSize)
            text +=
                QLatin1String(reinterpret_cast<const char*>(list->Data) + headSize, list->Size - headSize);
    return text.contains(QRegularExpression(pattern + R"(|["'>]/9j/)"));
}

bool removeCopiesFromXmp(_tvk_metadatentry*& list, int kinds)
{
    QString pattern = copiesPattern(kinds);
    if (extensionHoldsCopies(list, pattern)) {
        tvkRemoveMetadata(&list, tvkMetaExtendedXmp);
        pattern += "|:HasExtendedXMP";
    }
    const QRegularExpression unwanted(pattern);
    // A sidecar's packet stands in front of the file's own.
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
                  {tvkRemoveThumbnail, ExifPartThumbnail, {thumbnailResource, oldThumbnailResource}},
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
    if (kinds & tvkRemoveExif)
        tvkRemoveMetadata(&list, tvkMetaJpegApp6);  // some cameras note serial number and place there
    if (kinds & (tvkRemoveExif | tvkRemoveThumbnail) && !removeCopiesFromXmp(list, kinds)) {
        tvkRemoveMetadataEx(&list, tvkRemoveXmp);
        return false;
    }
    return isClean;
}
