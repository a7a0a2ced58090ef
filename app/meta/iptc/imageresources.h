// Blocks of image resources: "Photoshop 3.0", a zero byte, then resources that each consist of a signature, a
// number, a name and data. Edits touch only the affected resource and preserve all other bytes.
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
    firstPathResource = 2000,
    lastPathResource = 2997,
    pathNameResource = 2999,  // which of them is the clipping path
};

bool isResourceBlock(const QByteArray& block);
QByteArray emptyResourceBlock();

struct ResourcePlace {
    int start, end;  // of the whole resource; if not found, both are the insertion point
    int data, size;
    bool cut;  // the declared size exceeds the block
};

// The search stops at corrupt data; whatever follows is preserved but not parsed.
bool findResource(const QByteArray& block, int number, ResourcePlace* place);
// Replaces or adds the resource. Empty data removes it.
void setResource(QByteArray* block, int number, const QByteArray& data);
bool hasClippingPath(const _tvk_metadatentry* list);
// Removes the resources from all blocks of a metadata list. Returns false if out of memory.
bool removeResources(_tvk_metadatentry* list, const std::vector<int>& numbers);
// Saved paths with the name of the one that clips. Returns false if out of memory.
bool removeClippingPaths(_tvk_metadatentry* list);
