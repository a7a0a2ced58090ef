// Blocks of image resources: "Photoshop 3.0", a zero byte, then resources of a signature, a number, a name
// and data. A block is only ever cut open where a resource changes; all else in it stays as it is.
#pragma once

#include <QByteArray>
#include <vector>

#include "libtvk/api/metadata.h"

enum {
    iptcResource = 0x0404,
    oldThumbnailResource = 0x0409,
    thumbnailResource = 0x040C,
    profileResource = 0x040F,
    exifResource = 0x0422,
    secondExifResource = 0x0423,
    xmpResource = 0x0424,
    iptcDigestResource = 0x0425,
};

bool isResourceBlock(const QByteArray& block);
QByteArray emptyResourceBlock();

struct ResourcePlace {
    int start, end;  // of the whole resource; both where a new one belongs when there is none
    int data, size;
    bool cut;  // claims more data than there are
};

// Damage ends the search: what stands behind it is kept, but not understood.
bool findResource(const QByteArray& block, int number, ResourcePlace* place);
// Gives the resource new data, or removes it when they are empty.
void setResource(QByteArray* block, int number, const QByteArray& data);
// From all blocks of a metadata list. False without memory.
bool removeResources(_tvk_metadatentry* list, const std::vector<int>& numbers);
