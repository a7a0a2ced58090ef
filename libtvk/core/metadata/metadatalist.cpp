// The list of metadata blocks attached to a picture.
#include <cstdlib>
#include <cstring>

#include "libtvk/core/exif/exif.h"

namespace {

void freeEntry(_tvk_metadatentry* entry)
{
    // The data of this type is a structure with memory of its own, which a plain free would leak.
    if (entry->Type == tvkMetaExifTable)
        EXIFFree(reinterpret_cast<_tvk_exiftable*>(entry->Data));
    else
        free(entry->Data);
    free(entry);
}

}  // namespace

const _tvk_metadatentry* tvkMetadataGetConst(const _tvk_metadatentry* list, int type)
{
    while (list && list->Type != type)
        list = list->Next;
    return list;
}

_tvk_metadatentry* tvkMetadataGet(_tvk_metadatentry** list, int type, bool create)
{
    // Walks along the links rather than the entries, so that list ends at the null link where a
    // new entry can be attached.
    while (*list && (*list)->Type != type)
        list = &(*list)->Next;
    // The new entry has no data and size 0 until the caller fills it; null is returned if memory
    // runs out.
    if (!*list && create) {
        *list = static_cast<_tvk_metadatentry*>(calloc(1, sizeof **list));
        if (*list)
            (*list)->Type = type;
    }
    return *list;
}

const _tvk_metadatentry* tvkHasIccProfile(const _tvk_metadatentry* list)
{
    return tvkMetadataGetConst(list, tvkMetaIcc);
}

bool tvkMetadataSet(_tvk_metadatentry* entry, const void* data, int size)
{
    // The extra byte holds a closing zero that Size does not count, so the data can be read as
    // text. Copying before the old data is freed lets data point into the same entry, and keeps
    // the entry intact on failure.
    unsigned char* const copy = static_cast<unsigned char*>(malloc(size_t(size) + 1));
    if (!copy)
        return false;
    if (size)
        memcpy(copy, data, size);
    copy[size] = 0;
    free(entry->Data);
    entry->Data = copy;
    entry->Size = size;
    return true;
}

_tvk_metadatentry* tvkDuplicateMetadata(const _tvk_metadatentry* list)
{
    _tvk_metadatentry* copies = nullptr;
    // Points at the link to fill next, which keeps the order. A block that cannot be copied is
    // left out, and the others still follow.
    _tvk_metadatentry** end = &copies;
    for (; list; list = list->Next) {
        if (list->Type == tvkMetaExifTable)  // belongs to the load that fills it
            continue;
        _tvk_metadatentry* const copy = static_cast<_tvk_metadatentry*>(calloc(1, sizeof *copy));
        if (!copy)
            continue;
        copy->Type = list->Type;
        if (!tvkMetadataSet(copy, list->Data, list->Size)) {
            free(copy);
            continue;
        }
        *end = copy;
        end = &copy->Next;
    }
    return copies;
}

void tvkFreeMetadata(_tvk_metadatentry** list)
{
    while (*list) {
        _tvk_metadatentry* const next = (*list)->Next;
        freeEntry(*list);
        *list = next;
    }
}

void tvkRemoveMetadata(_tvk_metadatentry** list, int type)
{
    while (*list) {
        if ((*list)->Type != type) {
            list = &(*list)->Next;
            continue;
        }
        _tvk_metadatentry* const next = (*list)->Next;
        // The link then takes the next entry without moving on, so neighbours of the same type are
        // removed as well.
        freeEntry(*list);
        *list = next;
    }
}
