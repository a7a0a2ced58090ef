// IPTC records: the texts about a picture that news agencies and archives exchange.
#pragma once

#include "libtvk/api/metadata.h"

struct IPTC_LIST {
    char** Texts;
    int Count;
};

// One text per dataset of IPTC record 2, or null. Four datasets are lists instead. A zero-initialised
// IPTC_DATA is empty.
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

// The list for a dataset, or null if the dataset holds a single text.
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
// Writes the record into the list, preserving unchanged fields, other IPTC records and other image resources.
// An empty record removes the texts. Returns 0, or 1 if out of memory.
short IPTCCreate(_tvk_metadatentry** list, const IPTC_DATA* record);
// Updates the IPTC digest, if there is one, to mark IPTC and XMP as in sync. Readers distrust the XMP when
// the digest does not match.
void IPTCMarkSynchronized(_tvk_metadatentry* list);
bool IPTCIsSynchronized(const _tvk_metadatentry* list);
