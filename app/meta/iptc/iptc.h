// IPTC records: the texts about a picture that news agencies and archives exchange.
#pragma once

#include "libtvk/api/metadata.h"

struct IPTC_LIST {
    char** Texts;
    int Count;
};

// One text for each dataset of record 2, null when there is none. Four datasets are lists instead. A zeroed
// record is empty.
struct IPTC_DATA {
    char* Texts[256];
    IPTC_LIST SupCategories, Keywords, Locations, Contacts;  // datasets 20, 25, 27 and 118
    bool Utf8;                                               // otherwise the texts are in the IPTC code page
};

enum {
    iptcSupCategories = 20,
    iptcKeywords = 25,
    iptcLocations = 27,
    iptcContacts = 118,
};

// The list of a dataset, null for those of one text.
IPTC_LIST* IPTCGetList(IPTC_DATA* record, int dataset);
const IPTC_LIST* IPTCGetList(const IPTC_DATA* record, int dataset);

void IPTCCopy(IPTC_DATA* to, const IPTC_DATA* from);  // into an empty record
void IPTCFree(IPTC_DATA* record);                     // leaves it empty
void IPTCFreeList(char*** list, int* count);
void IPTCAddList(char*** list, int* count, const char* text);
void IPTCSetText(IPTC_DATA* record, int dataset, const char* text);  // null or an empty text removes it

bool IPTCExist(const _tvk_metadatentry* list);
// Fills an empty record with the texts as they are stored.
void IPTCRead(const _tvk_metadatentry* list, IPTC_DATA* record);
// Writes the record into the list, where fields that did not change, other records and other image resources
// stay as they are. An empty record removes the texts. 0, or 1 when out of memory.
short IPTCCreate(_tvk_metadatentry** list, const IPTC_DATA* record);
// Declares that IPTC and XMP say the same: readers that find the IPTC changed since then distrust the XMP.
void IPTCMarkSynchronized(_tvk_metadatentry* list);
bool IPTCIsSynchronized(const _tvk_metadatentry* list);
