/*
 * Manages the memory of IPTC records, whose strings and lists are all allocated with malloc() and
 * owned by the record. IPTCGetList() decides whether a dataset is a list or a single text, and
 * copying and freeing rely on it for each of the 256 numbers. Running out of memory is not
 * reported; the text concerned is then missing.
 */
#include "app/meta/iptc/iptc.h"

#include <cstdlib>
#include <cstring>

IPTC_LIST* IPTCGetList(IPTC_DATA* record, int dataset)
{
    switch (dataset) {
        case iptcSupCategories:
            return &record->SupCategories;
        case iptcKeywords:
            return &record->Keywords;
        case iptcLocations:
            return &record->Locations;
        case iptcContacts:
            return &record->Contacts;
    }
    return nullptr;
}

const IPTC_LIST* IPTCGetList(const IPTC_DATA* record, int dataset)
{
    return IPTCGetList(const_cast<IPTC_DATA*>(record), dataset);
}

void IPTCSetText(IPTC_DATA* record, int dataset, const char* text)
{
    // The old text is freed first, so `text` must not point into it.
    free(record->Texts[dataset]);
    record->Texts[dataset] = text && *text ? strdup(text) : nullptr;
}

void IPTCCopy(IPTC_DATA* to, const IPTC_DATA* from)
{
    to->Utf8 = from->Utf8;
    for (int dataset = 0; dataset < 256; ++dataset) {
        IPTCSetText(to, dataset, from->Texts[dataset]);
        // Lists are appended to, not replaced, which is why the target has to be empty.
        if (const IPTC_LIST* list = IPTCGetList(from, dataset))
            for (int i = 0; i < list->Count; ++i)
                IPTCAddList(&IPTCGetList(to, dataset)->Texts, &IPTCGetList(to, dataset)->Count,
                            list->Texts[i]);
    }
}

void IPTCFree(IPTC_DATA* record)
{
    for (int dataset = 0; dataset < 256; ++dataset) {
        free(record->Texts[dataset]);
        if (IPTC_LIST* list = IPTCGetList(record, dataset))
            IPTCFreeList(&list->Texts, &list->Count);
    }
    *record = {};
}

void IPTCFreeList(char*** list, int* count)
{
    for (int i = 0; i < *count; ++i)
        free((*list)[i]);
    free(*list);
    *list = nullptr;
    *count = 0;
}

void IPTCAddList(char*** list, int* count, const char* text)
{
    // If realloc() fails, the old list stays valid. The count grows only once the copy exists, so
    // it never includes an unset pointer.
    char** const longer = static_cast<char**>(realloc(*list, size_t(*count + 1) * sizeof **list));
    if (!longer)
        return;
    *list = longer;
    if (char* const copy = strdup(text))
        longer[(*count)++] = copy;
}
