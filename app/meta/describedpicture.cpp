#include "app/meta/describedpicture.h"

#include <QDateTime>
#include <QRegularExpression>
#include <algorithm>
#include <cstdlib>
#include <memory>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/walk.h"
#include "libtvk/core/metadata/namedtexts.h"

namespace {

// The other fields note how programs and agencies have handled the picture.
bool isAboutPicture(const IptcField& field)
{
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
    char* const text = EXIFSearch(list, tvkExifIfd0 | tvkExifPhoto, tag);
    const QString result = QString::fromUtf8(text).trimmed();
    free(text);
    return result;
}

QStringList words(const QString& text)
{
    static const QRegularExpression gap("[\\W_]+", QRegularExpression::UseUnicodePropertiesOption);
    return text.toLower().split(gap, Qt::SkipEmptyParts);
}

// Many cameras give each picture the same caption, such as "SONY DSC" or "OLYMPUS DIGITAL CAMERA", or the
// file's first path. Programs copy it into the other kinds of metadata.
class CameraTexts {
public:
    explicit CameraTexts(const _tvk_metadatentry* list)
        : m_camera(words(exifText(list, ExifMake) + ' ' + exifText(list, ExifModel) + " Exif"))
    {
    }

    bool hold(const QString& text) const
    {
        // Such as "oplus_32", "PIC00499.JPG", {"mirror":false} and "filter: 0; touch: (-1.0, -1.0);".
        static const QRegularExpression note(
            "^(oplus_\\d+|[A-Z]+\\d+\\.JPG|\\{\"\\w+\":.*\\}|filter: \\d+; .*)$");
        if (note.match(text).hasMatch())
            return true;
        const QStringList generic = {"digital", "still",    "camera", "dsc",
                                     "picture", "pictures", "image",  "jpeg"};
        bool namesCamera = false;
        for (const QString& word : words(text)) {
            const bool isName = m_camera.contains(word);
            if (!isName && !generic.contains(word))
                return text.contains("DCIM\\");
            namesCamera |= isName;
        }
        return namesCamera;
    }

private:
    QStringList m_camera;
};

// IPTC limits the length of most texts, and programs change their line ends.
bool isSameText(const QString& whole, const QString& text)
{
    const int shortestLimit = 32;
    const QString simple = text.simplified();
    return whole.simplified() == simple ||
           (simple.toUtf8().size() >= shortestLimit && whole.simplified().startsWith(simple));
}

bool holdsText(const QStringList& values, const QString& text)
{
    return std::any_of(values.begin(), values.end(),
                       [&](const QString& value) { return isSameText(value, text); });
}

// Returns false if the property has another text, which is kept.
bool carry(XmpMeta& xmp, const char* property, const QString& text)
{
    if (xmp.getTag(property).empty())
        xmp.setTag(property, text.toUtf8());
    return isSameText(QString::fromStdString(xmp.getTag(property)), text);
}

bool isNamed(const tvkNamedText& text, const char* key)
{
    return !qstricmp(text.key.c_str(), key);
}

// Texts that no person wrote.
bool isNoteOfProgram(const tvkNamedText& named)
{
    const char* const notes[] = {"Software", "Creation Time", "TimeStamp", "Signature", "Page"};
    const QString text = QString::fromStdString(named.text);
    return named.key.find(':') != std::string::npos ||  // "date:create"
           std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); }) ||
           std::any_of(std::begin(notes), std::end(notes),
                       [&](const char* key) { return isNamed(named, key); });
}

// The text as XMP has it.
QString valueOf(const tvkNamedText& named)
{
    const QString text = QString::fromStdString(named.text);
    if (!isNamed(named, "Creation Time"))
        return text;
    QDateTime time = QDateTime::fromString(text, "yyyy:MM:dd HH:mm:ss");
    for (const Qt::DateFormat format : {Qt::ISODate, Qt::RFC2822Date})
        if (!time.isValid())
            time = QDateTime::fromString(text, format);
    return time.toString(Qt::ISODate);
}

}  // namespace

bool describesPicture(const _tvk_metadatentry* list)
{
    IptcRecord iptc, xmp;
    IptcHelper::get(list, &iptc, 1);
    XmpMeta::toIPTC(list, &xmp, false);
    const CameraTexts camera(list);
    const auto isWritten = [&](const IptcField&, const QString& text) { return !camera.hold(text); };
    return hasTexts(iptc, isWritten) || hasTexts(xmp, isWritten);
}

bool describesPictureInExif(const _tvk_metadatentry* list)
{
    const int comment = 0x9286;
    const int windowsTitle = 0x9C9B, windowsComment = 0x9C9C, windowsKeywords = 0x9C9E,
              windowsSubject = 0x9C9F;
    const int tags[] = {ExifCaption, comment, windowsTitle, windowsComment, windowsKeywords, windowsSubject};
    const CameraTexts camera(list);
    return std::any_of(std::begin(tags), std::end(tags), [&](int tag) {
        const QString text = exifText(list, tag);
        return !text.isEmpty() && !camera.hold(text);
    });
}

void moveIptcToXmp(_tvk_metadatentry*& list)
{
    IptcRecord record, xmp;
    IptcHelper::get(list, &record, 1);
    XmpMeta::toIPTC(list, &xmp, false);
    bool isAllXmp = !hasTexts(record, [](const IptcField& field, const QString&) { return !field.property; });
    for (const IptcField& field : iptcFields()) {
        const QStringList old = IptcHelper::getValues(record, field.dataset);
        QStringList values = IptcHelper::getValues(xmp, field.dataset);
        if (!field.property || values.isEmpty())
            continue;
        // What XMP has is kept. Lists can take both, but a second caption has no place.
        const QStringList creators = values.join(';').split(';');
        for (const QString& value : old) {
            if (holdsText(values + creators, value))
                continue;
            if (IPTCGetList(&record, field.dataset))
                values += value;
            else
                isAllXmp &= !isAboutPicture(field);
        }
        IptcHelper::setValues(record, field.dataset, values);
    }
    if (XmpMeta::fromIPTC(list, record, true) && isAllXmp)
        tvkRemoveMetadata(&list, tvkMetaIptc);
}

void moveTextsToXmp(_tvk_metadatentry*& list, bool takesXmp)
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
    std::vector<tvkNamedText> texts = tvkNamedTexts(list);
    if (texts.empty())
        return;
    std::unique_ptr<XmpMeta> xmp;
    const auto isMoved = [&](const tvkNamedText& named) {
        const auto found = std::find_if(std::begin(counterparts), std::end(counterparts),
                                        [&](const auto& row) { return isNamed(named, row.key); });
        if (!takesXmp || found == std::end(counterparts))
            return false;
        if (!xmp)
            xmp = std::make_unique<XmpMeta>(list);
        return carry(*xmp, found->property, valueOf(named));
    };
    std::vector<tvkNamedText> left;
    std::remove_copy_if(texts.begin(), texts.end(), std::back_inserter(left), isMoved);
    if (xmp && !xmp->toData(list))
        left = texts;
    left.erase(std::remove_if(left.begin(), left.end(), isNoteOfProgram), left.end());
    tvkSetNamedTexts(&list, left);
}

void copyCommentToXmp(_tvk_metadatentry*& list, const QString& comment)
{
    if (comment.trimmed().isEmpty() || isSameText(exifText(list, ExifCaption), comment))
        return;
    XmpMeta xmp(list);
    if (carry(xmp, "exif.UserComment", comment))
        xmp.toData(list);
}
