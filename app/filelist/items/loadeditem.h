// What the loader learned of one file. It travels from the loader's thread to the interface as a value.
#pragma once

#include <QDateTime>
#include <QImage>
#include <memory>

#include "app/filelist/items/filefacts.h"
#include "app/filelist/items/picturefacts.h"

struct LoadedItem {
    enum MetadataFlag { HasExif = 1, HasIptc = 2, HasXmp = 4, HasIcc = 8, HasFaceTag = 16 };

    // Takes over all that the information tells. The sidecar's packet is the first of its metadata.
    void setInfo(const TVK_FILEINFO& info);
    void checkMetadata(const _tvk_metadatentry* list);  // which kinds there are
    void checkExtra(const _tvk_metadatentry* list);     // after that: dates, position, rating and faces

    FileFacts file;
    QString comment;                        // from the folder's comment file
    bool infoDone = false;                  // the file was asked what it holds
    std::unique_ptr<PictureFacts> picture;  // null when that is no picture
    bool thumbnailDone = false;             // the thumbnail replaces the old one, also when it is null
    QImage thumbnail;
    int metadataFlags = 0;
    int rating = 0, colorLabel = 0;
    bool hasGps = false, hasSidecar = false;
    bool rotated = false;  // the thumbnail was turned upright
    QDateTime exifDateTaken, exifDateModified;
};
