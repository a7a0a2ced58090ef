/*
 * Finds the words that people have written in a picture's metadata and moves them into XMP. A
 * MachineTexts object, built from the same metadata list, tells such words from what devices and
 * programs write. The copying functions keep what XMP already has, add what fits, and compare
 * texts through sets of simplified strings, so that a shortened copy counts as the same text.
 * Their results tell the caller whether something is left that needs another place.
 */
#include "app/meta/describedpicture.h"

#include <QDateTime>
#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>

#include "app/meta/codepages.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptccoding.h"
#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/machinetexts.h"
#include "app/meta/options.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/api/save.h"
#include "libtvk/core/exif/walk.h"

namespace {

// The other fields note how programs and agencies have handled the picture.
bool isAboutPicture(const IptcField& field)
{
    // Datasets in this list are still copied to XMP, but losing one of them does not make the copy
    // incomplete.
    const int handling[] = {7, 10, 12, 22, 30, 55, 65, 70, 75};
    return std::find(std::begin(handling), std::end(handling), field.dataset) == std::end(handling);
}

template <class Wanted>
bool hasTexts(const IPTC_DATA& record, const Wanted& isWanted)
{
    return std::any_of(iptcFields().begin(), iptcFields().end(), [&](const IptcField& field) {
        const QStringList texts = IptcHelper::getValues(record, field.dataset);
        return isAboutPicture(field) && std::any_of(texts.begin(), texts.end(), [&](const QString& text) {
                   return isWanted(field, text);
               });
    });
}

QString exifText(const _tvk_metadatentry* list, int tag)
{
    // The string belongs to the caller and must be freed. Null needs no check: both fromUtf8() and
    // free() accept it, and the result is then empty.
    char* const text = EXIFSearch(list, tvkExifIfd0 | tvkExifPhoto, tag);
    const QString result = QString::fromUtf8(text).trimmed();
    free(text);
    return result;
}

typedef std::set<QString> SimpleTexts;  // without the line ends, which programs change

SimpleTexts simplified(const QStringList& texts)
{
    SimpleTexts simple;
    for (const QString& text : texts)
        simple.insert(text.simplified());
    return simple;
}

// IPTC limits the length of most texts.
bool holdsText(const SimpleTexts& texts, const QString& text)
{
    const int shortestLimit = 32;
    const QString simple = text.simplified();
    // If any text in the set begins with `simple`, the first one not less than it does too, so one
    // lookup is enough. A beginning counts as a shortened copy only from 32 UTF-8 bytes on: "Rome"
    // does not match "Rome at night", but a caption cut after 32 bytes matches the whole one.
    const auto next = texts.lower_bound(simple);  // the longer texts follow their beginnings
    return next != texts.end() &&
           (*next == simple || (next->startsWith(simple) && simple.toUtf8().size() >= shortestLimit));
}

bool isSameText(const QString& whole, const QString& text)
{
    // The order of the arguments matters: `text` may be a shortened form of `whole`, but not the
    // other way round.
    return holdsText({whole.simplified()}, text);
}

// Returns false if the property has another text, which is kept. It may be long: `present` holds it for the
// next texts with the same property.
bool carry(XmpMeta& xmp, const char* property, const QString& text, SimpleTexts* present)
{
    // A filled set means that an earlier text has already read or set this property, so the XMP
    // need not be read again.
    if (!present->empty())
        return holdsText(*present, text);
    if (xmp.getTag(property).empty())
        xmp.setTag(property, text.toUtf8());
    // Read back after setting, so that the result depends on what the XMP really holds now.
    const QString whole = QString::fromStdString(xmp.getTag(property));
    if (!whole.isEmpty())
        present->insert(whole.simplified());
    return isSameText(whole, text);
}

bool isNamed(const tvkNamedText& text, const char* key)
{
    // Ignores case, so "title" and "Title" are the same key.
    return !qstricmp(text.key.c_str(), key);
}

// The text as XMP has it.
QString valueOf(const tvkNamedText& named)
{
    const QString text = QString::fromStdString(named.text);
    if (!isNamed(named, "Creation Time"))
        return text;
    // Tries the EXIF style first, then the other two until one fits: "2021:05:04 10:20:30" becomes
    // "2021-05-04T10:20:30".
    QDateTime time = QDateTime::fromString(text, "yyyy:MM:dd HH:mm:ss");
    for (const Qt::DateFormat format : {Qt::ISODate, Qt::RFC2822Date})
        if (!time.isValid())
            time = QDateTime::fromString(text, format);
    return time.toString(Qt::ISODate);
}

}  // namespace

bool holdsWords(const TVK_BITMAP& picture, uint32_t parts)
{
    const _tvk_metadatentry* const list = picture.Metadata;
    const MachineTexts machine(list);
    const auto isWritten = [&](const QString& text) { return !machine.hold(text); };
    const auto hasWordsInIptc = [&] {
        IptcRecord iptc;
        IptcHelper::get(list, &iptc, 1);
        return hasTexts(iptc, [&](const IptcField&, const QString& text) { return isWritten(text); });
    };
    const auto hasWordsInXmp = [&] {
        // Properties are judged by name and value together, unlike the plain texts of the other
        // parts.
        const std::vector<XmpText> texts = XmpMeta(list).texts();
        return std::any_of(texts.begin(), texts.end(),
                           [&](const XmpText& text) { return !machine.holdProperty(text.name, text.value); });
    };
    const auto hasWordsInExif = [&] {
        // Cameras put the names of their owner and maker into "Artist" and "Copyright" of every picture.
        const int tags[] = {ExifCaption,        ExifUserComment,     ExifWindowsTitle,
                            ExifWindowsComment, ExifWindowsKeywords, ExifWindowsSubject};
        // The camera's make and model count as words only if they are longer than a camera name
        // can be, which means that somebody used the fields for a text.
        const auto isMoreThanName = [&](int tag) {
            const QString text = exifText(list, tag);
            return text.size() > longestCameraName && isWritten(text);
        };
        return isMoreThanName(ExifMake) || isMoreThanName(ExifModel) ||
               std::any_of(std::begin(tags), std::end(tags),
                           [&](int tag) { return isWritten(exifText(list, tag)); });
    };
    // Only the requested parts are looked at, and the first one with words ends the search. A
    // clipping path counts as part of IPTC.
    return (parts & tvkPartComment && picture.Comment &&
            isWritten(fromCodePage(picture.Comment, metaOptions.commentCodePage))) ||
           (parts & tvkPartIptc && (hasClippingPath(list) || hasWordsInIptc())) ||
           (parts & tvkPartXmp && hasWordsInXmp()) || (parts & tvkPartExif && hasWordsInExif());
}

bool copyIptcToXmp(const _tvk_metadatentry* list, XmpMeta& xmp, Decoding* decoding)
{
    IptcRecord record, present;
    *decoding = IptcHelper::get(list, xmp, &record);
    // `present` is the XMP expressed as IPTC fields, so that both sources can be compared dataset
    // by dataset.
    xmp.toIPTC(&present);
    // A text about the picture in a field without an XMP property cannot be carried over, so the
    // copy is incomplete from the start.
    bool isWhole = !hasTexts(record, [](const IptcField& field, const QString&) { return !field.property; });
    for (const IptcField& field : iptcFields()) {
        const QStringList old = IptcHelper::getValues(record, field.dataset);
        QStringList values = IptcHelper::getValues(present, field.dataset);
        // Without a value in XMP, the one from IPTC stays in `record` and reaches the XMP with
        // fromIPTC() below.
        if (!field.property || values.isEmpty())
            continue;
        // A time belongs to its date. If XMP has another date or a time of its own, its time
        // replaces the old one, even if it is empty. If the dates are equal and XMP has no time,
        // the IPTC time is kept.
        const QStringList time = IptcHelper::getValues(present, iptcTimeOf(field));
        if (field.form == XmpForm::Date && (values != old || !time.isEmpty()))
            IptcHelper::setValues(record, iptcTimeOf(field), time);
        // What XMP has is kept. Lists can take both, but a second caption has no place.
        SimpleTexts known = simplified(values + values.join(';').split(';'));
        // If XMP has "Rome" and IPTC has "Rome" and "Tiber", only "Tiber" is appended. `known`
        // also holds the pieces between semicolons, so "Rome" is found in an XMP value "Rome;Sea"
        // too.
        for (const QString& value : old) {
            if (holdsText(known, value))
                continue;
            // Keeps a value that IPTC repeats from being added twice.
            known.insert(value.simplified());
            if (IPTCGetList(&record, field.dataset))
                values += value;
            else
                isWhole &= !isAboutPicture(field);
        }
        IptcHelper::setValues(record, field.dataset, values);
    }
    xmp.fromIPTC(record, true);
    // The paths are not texts and are not copied here, so a picture with one still needs its image
    // resources.
    return isWhole && !hasClippingPath(list);
}

bool needsPlace(const _tvk_metadatentry* list, const QString& comment)
{
    // A comment that is a long enough beginning of the caption needs no place either. A caption
    // that is only the beginning of the comment does not replace it.
    return !comment.trimmed().isEmpty() && !isSameText(exifText(list, ExifCaption), comment);
}

bool copyCommentToXmp(XmpMeta& xmp, const QString& comment)
{
    SimpleTexts present;
    return carry(xmp, "exif.UserComment", comment, &present);
}

std::vector<tvkNamedText> copyTextsToXmp(const std::vector<tvkNamedText>& texts, XmpMeta& xmp)
{
    static const struct {
        const char *key, *property;
    } counterparts[] = {{"Title", "dc.title"},
                        {"Author", "dc.creator"},
                        {"Description", "dc.description"},
                        {"caption", "dc.description"},
                        {"Copyright", "dc.rights"},
                        {"Source", "dc.source"},
                        {"Disclaimer", "xmpRights.UsageTerms"},
                        {"Creation Time", "xmp.CreateDate"}};
    std::vector<tvkNamedText> left;
    // Shared by all texts of one property: "Description" and "caption" both go to dc.description,
    // so the second is compared with what the first has left there.
    std::map<std::string, SimpleTexts> present;
    std::copy_if(texts.begin(), texts.end(), std::back_inserter(left), [&](const tvkNamedText& named) {
        const auto found = std::find_if(std::begin(counterparts), std::end(counterparts),
                                        [&](const auto& row) { return isNamed(named, row.key); });
        // Keeps a text that has no counterpart, or whose property holds something else. The first
        // test must come first, because `found` then points past the table.
        return found == std::end(counterparts) ||
               !carry(xmp, found->property, valueOf(named), &present[found->property]);
    });
    return left;
}

void removeMachineTexts(const _tvk_metadatentry* list, std::vector<tvkNamedText>* texts)
{
    const MachineTexts machine(list);
    const auto isMachineText = [&](const tvkNamedText& named) {
        return machine.holdNamed(QString::fromStdString(named.key), QString::fromStdString(named.text));
    };
    texts->erase(std::remove_if(texts->begin(), texts->end(), isMachineText), texts->end());
}
