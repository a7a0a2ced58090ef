#include "app/meta/describedpicture.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstdlib>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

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
        : m_camera(words(exifText(list, 0x10F) + ' ' + exifText(list, 0x110)))
    {
    }

    bool hold(const QString& text) const
    {
        const QStringList generic = {"digital", "still", "camera", "dsc", "pictures"};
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
    const int caption = 0x10E, comment = 0x9286;
    const int windowsTitle = 0x9C9B, windowsComment = 0x9C9C, windowsKeywords = 0x9C9E,
              windowsSubject = 0x9C9F;
    const int tags[] = {caption, comment, windowsTitle, windowsComment, windowsKeywords, windowsSubject};
    const CameraTexts camera(list);
    return std::any_of(std::begin(tags), std::end(tags), [&](int tag) {
        const QString text = exifText(list, tag);
        return !text.isEmpty() && !camera.hold(text);
    });
}

void moveIptcToXmp(_tvk_metadatentry*& list)
{
    IptcRecord record;
    IptcHelper::get(list, &record, 1);
    const bool isAllXmp =
        !hasTexts(record, [](const IptcField& field, const QString&) { return !field.property; });
    XmpMeta::toIPTC(list, &record, true);  // what XMP has is kept
    if (XmpMeta::fromIPTC(list, record, true) && isAllXmp)
        tvkRemoveMetadata(&list, tvkMetaIptc);
}
