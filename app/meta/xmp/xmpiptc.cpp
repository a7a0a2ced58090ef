// IPTC fields and their counterparts in XMP.
#include <QRegularExpression>
#include <QSet>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/xmp/xmpmeta.h"

namespace {

// Date conversion: XMP has "2024-01-31T10:00", IPTC "20240131". Unknown parts are 0 in IPTC, omitted in XMP.
QString iptcDate(const QString& xmpDate)
{
    // "2024-01-31T10:00" gives "20240131", and "2024-01" gives "20240100".
    const QString digits = xmpDate.left(10).remove('-');
    return digits.isEmpty() ? digits : digits.leftJustified(8, '0');
}

// The same for the time: XMP has "T10:00+01:00" behind the date, IPTC "100000+0100".
QString iptcTime(const QString& xmpDate)
{
    // Bound to the end only, since the date stands before the "T".
    static const QRegularExpression time(
        R"(T(\d\d):(\d\d)(?::(\d\d))?(?:\.\d+)?(?:([+-]\d\d):(\d\d))?(Z?)$)");
    const QRegularExpressionMatch found = time.match(xmpDate);
    if (!found.hasMatch())
        return {};
    // Missing seconds become "00" and "Z" becomes "+0000". A time without a zone stays without
    // one.
    return found.captured(1) + found.captured(2) + found.captured(3).leftJustified(2, '0') +
           (found.captured(6).isEmpty() ? found.captured(4) + found.captured(5) : QString("+0000"));
}

QString xmpTime(const QString& iptcTime)
{
    // Accepts colons, which IPTC does not have but some texts do. Seconds are required; with other
    // forms the result is empty, and xmpDate() gives the date alone.
    static const QRegularExpression time(R"(^(\d\d):?(\d\d):?(\d\d)(?:([+-]\d\d):?(\d\d))?$)");
    const QRegularExpressionMatch found = time.match(iptcTime);
    if (!found.hasMatch())
        return {};
    const QString zone =
        found.captured(4).isEmpty() ? QString() : found.captured(4) + ':' + found.captured(5);
    return 'T' + found.captured(1) + ':' + found.captured(2) + ':' + found.captured(3) + zone;
}

QString xmpDate(QString iptcDate, const QString& iptcTime)
{
    iptcDate.remove(QRegularExpression("[-:./]"));  // some programs write them
    QString date = iptcDate.left(4);
    // Stops at the first unknown part, as a day means nothing without its month: "20240100"
    // becomes "2024-01", and "20240031" only "2024".
    for (const QString& part : {iptcDate.mid(4, 2), iptcDate.mid(6, 2)}) {
        if (part.isEmpty() || part == "00")
            break;
        date += '-' + part;
    }
    const int wholeDate = 10;
    // XMP allows a time only behind a whole date, which has 10 characters.
    return date.size() == wholeDate ? date + xmpTime(iptcTime) : date;
}

// What a dataset holds, as values of its XMP property.
QStringList xmpValues(const IPTC_DATA& record, const IptcField& field)
{
    const QStringList values = IptcHelper::getValues(record, field.dataset);
    if (values.isEmpty() || IPTCGetList(&record, field.dataset))
        return values;
    if (field.form == XmpForm::Date)
        return {xmpDate(values.first(), IptcHelper::getValue(record, iptcTimeOf(field)))};
    const bool isList = field.form == XmpForm::Ordered || field.form == XmpForm::Unordered;
    // One dataset may hold a whole XMP list as a single text: "a;b" becomes "a" and "b". Datasets
    // with a list of their own have returned above, so a ";" in their values stays.
    return isList ? values.first().split(';') : values;
}

// Removing the keyword "b" also removes the hierarchical keyword "a|b".
QStringList withoutRemoved(const QStringList& hierarchical, const QStringList& before,
                           const QStringList& after)
{
    // Only the last level of a path counts: without "b", the path "a|b" goes, but "b|c" stays.
    const QSet<QString> removed =
        QSet<QString>(before.begin(), before.end()) - QSet<QString>(after.begin(), after.end());
    QStringList kept;
    for (const QString& path : hierarchical)
        if (!removed.contains(path) && !removed.contains(path.section('|', -1)))
            kept.append(path);
    return kept;
}

}  // namespace

bool XmpMeta::isSupported(int dataset)
{
    const IptcField* const field = iptcField(dataset);
    // A field may be known and yet have no counterpart in XMP.
    return field && field->property;
}

void XmpMeta::toIPTC(IPTC_DATA* record) const
{
    IptcHelper::convert(*record, 1);
    for (const IptcField& field : iptcFields()) {
        if (!field.property)
            continue;
        QStringList values = this->values(field.property);
        if (field.form == XmpForm::Date && !values.isEmpty()) {
            // The time must be taken first, because the next line replaces the XMP date in
            // `values` by the IPTC one.
            IptcHelper::setValues(*record, iptcTimeOf(field), {iptcTime(values.first())});
            values = QStringList(iptcDate(values.first()));
        }
        // A property that is missing in XMP leaves the dataset as it was, which matters if the
        // caller kept the old record.
        if (!values.isEmpty())
            IptcHelper::setValues(*record, field.dataset, values);
    }
}

void XmpMeta::fromIPTC(const IPTC_DATA& record, bool replaceLists)
{
    // Compares with what the packet itself gives as IPTC, not with its XMP values, since the way
    // through IPTC changes their form. "2024-01-31T10:00" would come back with seconds; as both
    // sides do so alike, an unchanged date keeps its text. A dataset that is now empty removes its
    // property.
    IptcRecord before;
    toIPTC(&before);
    for (const IptcField& field : iptcFields()) {
        QStringList values = xmpValues(record, field);
        if (!field.property || values == xmpValues(before, field))
            continue;
        // Read before setValues(), because withoutRemoved() needs the keywords from before the
        // change.
        const QStringList old = this->values(field.property);
        if (IPTCGetList(&record, field.dataset) && !replaceLists) {
            // Merging keeps the old values in front and only adds to them, so no hierarchical
            // keyword is lost then.
            values = old + values;
            values.removeDuplicates();
        }
        setValues(field.property, values);
        if (field.dataset == iptcKeywords)
            setValues("lr.hierarchicalSubject",
                      withoutRemoved(this->values("lr.hierarchicalSubject"), old, values));
    }
}

bool XmpMeta::toIPTC(const _tvk_metadatentry* list, IPTC_DATA* record, bool keep)
{
    // Happens before the packet is read, so the old fields are gone even if the result is false.
    if (!keep)
        IPTCFree(record);
    IptcHelper::convert(*record, 1);
    const XmpMeta xmp(list);
    if (!xmp.isReadable() || !tvkMetadataGetConst(list, tvkMetaXmp))
        return false;
    xmp.toIPTC(record);
    return true;
}

bool XmpMeta::fromIPTC(_tvk_metadatentry*& list, const IPTC_DATA& record, bool replaceLists)
{
    XmpMeta xmp(list);
    xmp.fromIPTC(record, replaceLists);
    // Without a change nothing is written, and the result tells whether the stored packet could be
    // read.
    return xmp.isChanged() ? xmp.toData(list) : xmp.isReadable();
}
