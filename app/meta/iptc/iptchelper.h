// IPTC records in the terms of the application: texts as QString, and kept in step with XMP.
#pragma once

#include <QRegExp>
#include <QStringList>

#include "app/meta/iptc/iptc.h"

namespace IptcHelper {

// Empties the record and fills it. With 1 its texts become UTF-8, with -1 they stay as stored.
void get(const _tvk_metadatentry* list, IPTC_DATA* record, int convert);
// 0 turns UTF-8 texts into the IPTC code page, unless one of them needs UTF-8; 1 turns them back.
void convert(IPTC_DATA& record, int toUtf8);
// The code page lacks some of its characters, or is UTF-8 itself, which a file has to say beyond ASCII.
bool needsUtf8(const QString& text);
bool hasString(const _tvk_metadatentry* list, QRegExp& expression);
int getCodec();

QStringList getValues(const IPTC_DATA& record, int dataset);
// A dataset of one text takes the joined values.
void setValues(IPTC_DATA& record, int dataset, const QStringList& values);

// Lists are joined, and split, at ";".
QString getValue(const IPTC_DATA& record, int dataset);
// Lists lose their old entries unless keep is set or the text holds no new one.
void setValue(IPTC_DATA& record, int dataset, const QString& text, bool keep);

enum Mode {
    IptcOnly = 0,  // and the keywords of XMP that is there
    IptcAndXmp = 1,
    XmpOnly = 2,
    XmpAndIptc = 3,
};

// Writes a record that was read from IPTC (the first two modes) or from XMP, and then changed. The other of
// the two takes over what the record holds and loses what was removed, but keeps what only it had. Of its
// lists it keeps that only where nothing was removed from the record's, or without replaceLists.
// False when a form that the mode names could not be written.
bool update(_tvk_metadatentry** list, const IPTC_DATA& record, int mode, bool replaceLists);

}  // namespace IptcHelper
