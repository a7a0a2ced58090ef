// Application-level access to IPTC records: texts as QString, and synchronisation with XMP.
#pragma once

#include <QRegExp>
#include <QStringList>

#include "app/meta/iptc/iptc.h"
#include "app/meta/iptc/iptccoding.h"

// An empty record in UTF-8 that frees its texts.
struct IptcRecord : IPTC_DATA {
    IptcRecord() : IPTC_DATA() { Utf8 = true; }
    ~IptcRecord() { IPTCFree(this); }
    IptcRecord(const IptcRecord&) = delete;
    IptcRecord& operator=(const IptcRecord&) = delete;
};

namespace IptcHelper {

// Clears the record and fills it from the list. convert: 1 recodes the texts to UTF-8, -1 leaves them as
// stored.
void get(const _tvk_metadatentry* list, IPTC_DATA* record, int convert);
// The texts in UTF-8, when the list's XMP is already parsed.
Decoding get(const _tvk_metadatentry* list, const XmpMeta& xmp, IPTC_DATA* record);
// toUtf8: 1 recodes the texts to UTF-8; 0 recodes them to the IPTC code page, unless one needs UTF-8.
void convert(IPTC_DATA& record, int toUtf8);
// True if the IPTC code page cannot represent the text, or is itself UTF-8 and the text is not ASCII. The
// file must then declare UTF-8.
bool needsUtf8(const QString& text);
bool hasString(const _tvk_metadatentry* list, QRegExp& expression);
int getCodec();

QStringList getValues(const IPTC_DATA& record, int dataset);
// For a single-text dataset the values are joined with ";".
void setValues(IPTC_DATA& record, int dataset, const QStringList& values);

// Lists are joined, and split, at ";".
QString getValue(const IPTC_DATA& record, int dataset);
// A list's old entries are replaced, unless keep is set or the text has no entries.
void setValue(IPTC_DATA& record, int dataset, const QString& text, bool keep);

enum Mode {
    IptcOnly = 0,  // also updates the keywords of existing XMP
    IptcAndXmp = 1,
    XmpOnly = 2,
    XmpAndIptc = 3,
};

// Writes back an edited record that was read from IPTC (the first two modes) or from XMP. The other format
// receives the record's values and removals, but keeps the fields that only it had. List entries that only it
// had are kept too, unless replaceLists is set and entries were removed from that list. With replaceAll it
// keeps nothing of its own. Returns false if a format named by the mode could not be written.
bool update(_tvk_metadatentry** list, const IPTC_DATA& record, int mode, bool replaceLists,
            bool replaceAll = false);

}  // namespace IptcHelper
