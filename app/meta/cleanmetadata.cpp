#include "app/meta/cleanmetadata.h"

#include <QRegularExpression>
#include <algorithm>

#include "app/meta/iptc/imageresources.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/edit/edit.h"

namespace {

// A regular expression for "prefix:name" of XMP properties. Drones, phones and photo galleries store location
// and serial numbers in their own namespaces.
QString copiesPattern(int kinds)
{
    const QString thumbnail = "xmp:Thumbnails";
    const QString exif = R"(\b(exif|exifEX|aux|tiff):\w|:(?i:gps|latitude|longitude)|SerialNumber\b)";
    return kinds & tvkRemoveExif ? exif + '|' + thumbnail : thumbnail;
}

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

bool removeCopiesFromXmp(_tvk_metadatentry*& list, int kinds)
{
    QString pattern = copiesPattern(kinds);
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

// The end of a JPEG picture whose segments begin at `at`, or null when they are something else.
unsigned char* endOfJpeg(unsigned char* at, unsigned char* end)
{
    const unsigned char mark = 0xFF, baselineFrame = 0xC0, progressiveFrame = 0xC2, startOfScan = 0xDA;
    const unsigned char endOfImage[] = {mark, 0xD9};
    bool hasFrame = false;  // a row of small negative numbers can look like two markers
    while (end - at >= 4 && at[0] == mark && at[1] >= baselineFrame) {
        if (at[1] == startOfScan && hasFrame)  // the data may be cut off at the end of the block
            return std::search(at, end, std::begin(endOfImage), std::end(endOfImage));
        hasFrame |= at[1] <= progressiveFrame;
        at += std::min<ptrdiff_t>(2 + (at[2] << 8 | at[3]), end - at);
    }
    return nullptr;
}

// Many cameras keep a second, larger thumbnail in their maker note. The offsets to it are proprietary, so it
// is zeroed in place. Some cameras corrupt its first byte on purpose.
void blankPreviews(_tvk_metadatentry* list)
{
    const unsigned char startOfImage = 0xD8;
    for (; (list = tvkMetadataGet(&list, tvkMetaExif, false)); list = list->Next) {
        unsigned char* const end = list->Data + list->Size;
        for (unsigned char* at = list->Data; (at = std::find(at, end, startOfImage)) != end; ++at)
            if (unsigned char* const last = endOfJpeg(at + 1, end))
                std::fill(at, last, 0);
    }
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
    if (kinds & tvkRemoveThumbnail)
        blankPreviews(list);
    if (kinds & tvkRemoveExif)
        tvkRemoveMetadata(&list, tvkMetaJpegApp6);  // some cameras store serial number and location there
    if (kinds & (tvkRemoveExif | tvkRemoveThumbnail) && !removeCopiesFromXmp(list, kinds)) {
        tvkRemoveMetadataEx(&list, tvkRemoveXmp);
        return false;
    }
    return isClean;
}
