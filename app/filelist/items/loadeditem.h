// The loader's result for one file, passed by value from a loader thread to the GUI thread.
#pragma once

#include <QDateTime>
#include <QImage>
#include <memory>

#include "app/filelist/items/filefacts.h"
#include "app/filelist/items/picturefacts.h"

struct LoadedItem {
    enum MetadataFlag { HasExif = 1, HasIptc = 2, HasXmp = 4, HasIcc = 8, HasFaceTag = 16 };

    // Fills in everything that info provides. A sidecar's packet must be first in its metadata list.
    void setInfo(const TVK_FILEINFO& info);
    void checkMetadata(const _tvk_metadatentry* list);  // sets metadataFlags
    void checkExtra(const _tvk_metadatentry* list);     // after checkMetadata: dates, GPS, rating, faces

    FileFacts file;
    QString comment;                        // from the folder's comment file
    bool infoDone = false;                  // reading the file's info was attempted
    std::unique_ptr<PictureFacts> picture;  // null if the file is not a picture
    bool thumbnailDone = false;             // if set, thumbnail replaces the old one, even if null
    QImage thumbnail;
    int metadataFlags = 0;
    int rating = 0, colorLabel = 0;
    bool hasGps = false, hasSidecar = false;
    bool rotated = false;  // the thumbnail was turned upright
    QDateTime exifDateTaken, exifDateModified;
};
