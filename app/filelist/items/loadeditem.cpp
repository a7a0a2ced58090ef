/*
 * Turns a loaded file's info into the flags, dates, rating and label that the list shows.
 * setInfo() drives it: checkMetadata() rebuilds metadataFlags from the metadata list, then
 * checkExtra() uses those bits to decide which blocks to parse. That order matters, because the
 * first step resets flags that the second one tests and adds to.
 */
#include "app/filelist/items/loadeditem.h"

#include "app/meta/iptc/imageresources.h"
#include "app/meta/options.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

namespace {

int flagOf(const _tvk_metadatentry& entry)
{
    switch (entry.Type) {
        case tvkMetaExif:
            return LoadedItem::HasExif;
        case tvkMetaIptc: {
            // fromRawData() wraps the entry's bytes without copying them. The block counts as IPTC
            // only if it has the image resource format.
            const auto* const data = reinterpret_cast<const char*>(entry.Data);
            return isResourceBlock(QByteArray::fromRawData(data, entry.Size)) ? LoadedItem::HasIptc : 0;
        }
        case tvkMetaXmp:
            return LoadedItem::HasXmp;
        case tvkMetaIcc:
            return LoadedItem::HasIcc;
        default:
            return 0;
    }
}

QDateTime dateOf(const tm& date)
{
    // tm counts years from 1900 and months from 0, so tm_year 124 with tm_mon 0 gives January
    // 2024.
    return QDateTime(QDate(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday),
                     QTime(date.tm_hour, date.tm_min, date.tm_sec));
}

void setExif(LoadedItem& item, const _tvk_metadatentry* list)
{
    tm dates[3] = {};
    const int found = EXIFGetDate(list, &dates[0], &dates[1], &dates[2]);
    if (found & ExifHasDateTaken)
        item.exifDateTaken = dateOf(dates[0]);
    if (found & ExifHasDateModified)
        item.exifDateModified = dateOf(dates[2]);
    // Only the success of the GPS lookup is kept; the coordinates are discarded.
    double latitude, longitude;
    item.hasGps = EXIFGetGPS(list, &latitude, &longitude);
}

void getRatingFromMetadata(LoadedItem& item, const XmpMeta& xmp)
{
    // Ratings above 5 are capped, but lower values pass unchanged.
    item.rating = qMin(xmp.getRating(), 5);
    if (metaOptions.colourLabel)
        item.colorLabel = metaOptions.colourLabel(QString::fromStdString(xmp.getTag("xmp.Label")));
}

void setXmp(LoadedItem& item, const _tvk_metadatentry* list)
{
    const XmpMeta xmp(list);
    getRatingFromMetadata(item, xmp);
    if (!xmp.getTag("MP.RegionInfo/MPRI:Regions[1]/MPReg:PersonDisplayName").empty())
        item.metadataFlags |= LoadedItem::HasFaceTag;
}

}  // namespace

void LoadedItem::checkMetadata(const _tvk_metadatentry* list)
{
    metadataFlags = 0;
    for (; list; list = list->Next)
        metadataFlags |= flagOf(*list);
}

void LoadedItem::checkExtra(const _tvk_metadatentry* list)
{
    if (metadataFlags & HasExif)
        setExif(*this, list);
    if (metadataFlags & HasXmp)
        setXmp(*this, list);
}

void LoadedItem::setInfo(const TVK_FILEINFO& info)
{
    // Must precede checkExtra(), which would otherwise test the flags of an earlier call.
    checkMetadata(info.Metadata);
    checkExtra(info.Metadata);
    hasSidecar = info.PictureFlags & tvkPictureXmpSidecar;
    picture = std::make_unique<PictureFacts>(info);
}
