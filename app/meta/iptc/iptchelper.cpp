/*
 * Converts IPTC records between stored bytes and QString, and carries edits over between IPTC and
 * XMP. The Utf8 flag of a record governs every access: decoded() and encoded() use it to choose
 * between UTF-8 and the code page from the options, so the flag and the bytes must change
 * together. get() reads a record and can recode it to UTF-8, getValues() and setValues() work on
 * one dataset, and update() compares the edited record with what the list held before and writes
 * the result to one or both formats.
 */
#include "app/meta/iptc/iptchelper.h"

#include <QTextCodec>
#include <algorithm>

#include "app/meta/codepages.h"
#include "app/meta/options.h"
#include "app/meta/xmp/xmpmeta.h"

namespace {

// The number of UTF-8 in the IANA registry of character sets.
const int utf8Mib = 106;

// Compares the codec, not the page number, so any setting that leads to the UTF-8 codec counts.
bool isUtf8Page()
{
    return codecForPage(metaOptions.iptcCodePage)->mibEnum() == utf8Mib;
}

template <typename Function>
void eachText(IPTC_DATA& record, Function change)
{
    for (int dataset = 0; dataset < 256; ++dataset) {
        if (record.Texts[dataset])
            IPTCSetText(&record, dataset, change(QByteArray(record.Texts[dataset])));
        IPTC_LIST* const list = IPTCGetList(&record, dataset);
        if (!list)
            continue;
        // The new list is built in full before the old one is freed, because its texts are made
        // from the old ones. The record then owns the new list.
        IPTC_LIST changed = {};
        for (int i = 0; i < list->Count; ++i)
            IPTCAddList(&changed.Texts, &changed.Count, change(QByteArray(list->Texts[i])));
        IPTCFreeList(&list->Texts, &list->Count);
        *list = changed;
    }
}

void decode(IPTC_DATA* record, int page)
{
    eachText(*record, [&](const QByteArray& text) { return fromCodePage(text, page).toUtf8(); });
    // From here on decoded() reads the texts as UTF-8. Without the flag they would be decoded a
    // second time.
    record->Utf8 = true;
}

QString decoded(const IPTC_DATA& record, const char* text)
{
    return fromCodePage(text, record.Utf8 ? utf8CodePage : metaOptions.iptcCodePage);
}

QByteArray encoded(const IPTC_DATA& record, const QString& text)
{
    return toCodePage(text, record.Utf8 ? utf8CodePage : metaOptions.iptcCodePage);
}

// Applies the change from before to after to a third record, which may hold additional values.
void applyChange(IPTC_DATA* target, const IPTC_DATA& before, const IPTC_DATA& after, int dataset,
                 bool replaceLists)
{
    const QStringList old = IptcHelper::getValues(before, dataset);
    const QStringList now = IptcHelper::getValues(after, dataset);
    // A single text is left alone only if it was empty before and after, so a caption that only
    // the target has survives. If the edit emptied it, the target's text is emptied too.
    if (!IPTCGetList(target, dataset)) {
        if (now != old || !now.isEmpty())
            IptcHelper::setValues(*target, dataset, now);
        return;
    }
    const bool lostSome =
        std::any_of(old.begin(), old.end(), [&](const QString& text) { return !now.contains(text); });
    // With before {a, b}, after {a, b, d} and target {a, c}, nothing was lost and the target
    // becomes {a, c, b, d}. With before {a, b}, after {a} and replaceLists, the target becomes
    // just {a}, whatever else it had.
    QStringList values = now;
    if (!replaceLists || !lostSome)
        values = IptcHelper::getValues(*target, dataset) + now;
    values.removeDuplicates();
    IptcHelper::setValues(*target, dataset, values);
}

// Takes out the texts that the file holds in an unknown code page.
void removeGuesses(IPTC_DATA* record, const IPTC_DATA& stored)
{
    for (int dataset = 0; dataset < 256; ++dataset) {
        // The values are copies, so both parameters may be the same record, as in update().
        // Entries in plain ASCII stay: of "Rom" and "Köln" only the second is taken out.
        QStringList values = IptcHelper::getValues(*record, dataset);
        for (const QString& text : IptcHelper::getValues(stored, dataset))
            if (!isAscii(text.toUtf8()))
                values.removeAll(text);
        IptcHelper::setValues(*record, dataset, values);
    }
}

}  // namespace

void IptcHelper::get(const _tvk_metadatentry* list, IPTC_DATA* record, int toUtf8)
{
    // Frees what the record holds, so it must be initialised, if only with zeros.
    IPTCFree(record);
    IPTCRead(list, record);
    if (toUtf8 != 1)
        return;
    decode(record, iptcCoding(list, *record).page);
}

Decoding IptcHelper::get(const _tvk_metadatentry* list, const XmpMeta& xmp, IPTC_DATA* record)
{
    get(list, record, -1);
    // The code page has to be found before decode() replaces the stored bytes.
    const IptcCoding coding = iptcCoding(xmp, *record);
    decode(record, coding.page);
    return coding.decoding;
}

void IptcHelper::convert(IPTC_DATA& record, int toUtf8)
{
    if (record.Utf8 == bool(toUtf8))
        return;
    // If the code page is itself UTF-8, keep the flag, so that the file declares it.
    if (!toUtf8 && isUtf8Page())
        return;
    // One text that the code page cannot represent keeps the whole record in UTF-8, because the
    // flag applies to all its texts.
    for (int dataset = 0; dataset < 256 && !toUtf8; ++dataset)
        if (needsUtf8(getValue(record, dataset)))
            return;
    // Carries only the flag of the new encoding. The record's own flag must describe the old bytes
    // until the last text is recoded.
    IPTC_DATA coding = {};
    coding.Utf8 = bool(toUtf8);
    eachText(record, [&](const QByteArray& text) { return encoded(coding, decoded(record, text)); });
    record.Utf8 = bool(toUtf8);
}

bool IptcHelper::needsUtf8(const QString& text)
{
    // In UTF-8 only ASCII has as many bytes as UTF-16 units: "é" is one unit but two bytes. In
    // other code pages a text that does not survive the way there and back cannot be represented.
    const QByteArray stored = toCodePage(text, metaOptions.iptcCodePage);
    return isUtf8Page() ? stored.size() != text.size()
                        : fromCodePage(stored, metaOptions.iptcCodePage) != text;
}

bool IptcHelper::hasString(const _tvk_metadatentry* list, QRegExp& expression)
{
    IPTC_DATA record = {};
    get(list, &record, 1);
    bool found = false;
    for (int dataset = 0; dataset < 256 && !found; ++dataset)
        for (const QString& text : getValues(record, dataset))
            found |= expression.indexIn(text) >= 0;
    IPTCFree(&record);
    return found;
}

int IptcHelper::getCodec()
{
    return metaOptions.iptcCodePage;
}

QStringList IptcHelper::getValues(const IPTC_DATA& record, int dataset)
{
    QStringList values;
    if (const IPTC_LIST* list = IPTCGetList(&record, dataset))
        for (int i = 0; i < list->Count; ++i)
            values.append(decoded(record, list->Texts[i]));
    else if (record.Texts[dataset])
        values.append(decoded(record, record.Texts[dataset]));
    return values;
}

void IptcHelper::setValues(IPTC_DATA& record, int dataset, const QStringList& values)
{
    IPTC_LIST* const list = IPTCGetList(&record, dataset);
    if (!list) {
        IPTCSetText(&record, dataset, encoded(record, values.join(';')));
        return;
    }
    // The values are QStrings of their own, so they may stem from the very list that is freed
    // here.
    IPTCFreeList(&list->Texts, &list->Count);
    for (const QString& value : values)
        IPTCAddList(&list->Texts, &list->Count, encoded(record, value));
}

QString IptcHelper::getValue(const IPTC_DATA& record, int dataset)
{
    return getValues(record, dataset).join(';');
}

void IptcHelper::setValue(IPTC_DATA& record, int dataset, const QString& text, bool keep)
{
    if (!IPTCGetList(&record, dataset)) {
        setValues(record, dataset, {text});
        return;
    }
    QStringList parts;
    for (const QString& part : text.split(';'))
        if (!part.trimmed().isEmpty())
            parts.append(part.trimmed());
    // An entry "a; b;;a" gives {a, b}. With keep and the old entries {b, c} the list becomes {b,
    // c, a}, since the first of equal entries stays.
    if (keep || parts.isEmpty())
        parts = getValues(record, dataset) + parts;
    parts.removeDuplicates();
    setValues(record, dataset, parts);
}

bool IptcHelper::update(_tvk_metadatentry** list, const IPTC_DATA& record, int mode, bool replaceLists,
                        bool replaceAll)
{
    IPTC_DATA iptc = {}, xmp = {};
    get(*list, &iptc, 1);
    const bool hasXmp = XmpMeta::toIPTC(*list, &xmp, false);
    const bool fromXmp = mode == XmpOnly || mode == XmpAndIptc;
    const bool onlyKeywords = mode == IptcOnly;

    // Must be asked before IPTCCreate() rewrites the texts in the list.
    const bool isGuessed = !fromXmp && iptcDecoding(*list) == Decoding::Guessed;
    IptcRecord known;  // what may go into the other format
    IPTCCopy(&known, &record);
    if (isGuessed) {
        // The order counts: known is compared with the stored texts while iptc still has them.
        // They then leave iptc too, or applyChange() would take their absence from known for a
        // removal and pass it on to the XMP.
        removeGuesses(&known, iptc);
        removeGuesses(&iptc, iptc);
    }

    IPTC_DATA* const other = fromXmp ? &iptc : &xmp;
    for (int dataset = 0; dataset < 256; ++dataset) {
        if (onlyKeywords && dataset != iptcKeywords)
            continue;
        if (replaceAll)
            setValues(*other, dataset, getValues(known, dataset));
        else
            applyChange(other, fromXmp ? xmp : iptc, known, dataset, replaceLists);
    }

    const bool isIptcDone = mode == XmpOnly || !IPTCCreate(list, fromXmp ? &iptc : &record);
    // In the mode IptcOnly existing XMP is updated, but none is created.
    const bool isWritten = (mode != IptcOnly || hasXmp) &&
                           XmpMeta::fromIPTC(*list, fromXmp ? record : xmp, fromXmp ? replaceLists : true);
    // Looks at the list after writing. The formats agree if both were written, or if there is no
    // XMP to differ. With guessed texts left out of the XMP they do not, so the mark is not set.
    const bool isInStep =
        (isWritten && (mode == IptcAndXmp || mode == XmpAndIptc)) || !tvkMetadataGetConst(*list, tvkMetaXmp);
    if (isInStep && !isGuessed)
        IPTCMarkSynchronized(*list);
    IPTCFree(&iptc);
    IPTCFree(&xmp);
    return isIptcDone && (isWritten || mode == IptcOnly);
}
