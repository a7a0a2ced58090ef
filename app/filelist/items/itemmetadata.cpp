// ItemData: reading the picture's metadata.
#include <cstdlib>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/order/textpattern.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/template/template.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

namespace {

// Tag numbers from the Exif standard in decimal, passed to EXIFSearch as they are.
enum ExifTag {
    TagModel = 272,
    TagExposureTime = 33434,
    TagShutterSpeed = 37377,
    TagAperture = 37378,
    TagFocalLength = 37386,
};

// Presents a picture's EXIF bytes as a single metadata block, the form in which the EXIF functions
// take their input. It is built on the stack for each query.
class ExifEntry : public _tvk_metadatentry {
public:
    explicit ExifEntry(const PictureFacts* picture) : _tvk_metadatentry()
    {
        // The base is value-initialised, so an entry without a usable picture yields a block with
        // no data instead of an error.
        if (!picture || picture->width <= 0)
            return;
        m_data = picture->exif;
        Type = tvkMetaExif;
        Size = m_data.size();
        // Data points into m_data, so the block is valid only as long as this object. The cast
        // just satisfies the C struct; the bytes are shared and must not be written through it.
        Data = reinterpret_cast<unsigned char*>(const_cast<char*>(m_data.constData()));
    }

private:
    QByteArray m_data;
};

QStringList iptcTexts(const ItemData& item, int dataset)
{
    QStringList texts;
    if (item.isPicture())
        item.picture()->anyIptcText([&](int found, QStringView text) {
            // A dataset such as keywords can occur many times, so the callback returns false after
            // a match too, to go on to the next text.
            if (found == dataset)
                texts += text.toString();
            return false;
        });
    return texts;
}

TemplateFile factsOf(const ItemInfo& file)
{
    // The order has to match TemplateFile. Three of the four values are dates, so the compiler
    // would not notice a swap.
    return {file.size(), file.lastRead(), file.birthTime(), file.lastModified()};
}

// The template data common to an entry's labels and tooltip.
struct EntryTemplate : TemplateData {
    explicit EntryTemplate(const ItemData& item) : m_file(factsOf(item.file()))
    {
        // Points into this very object, so a copy would still refer to the original's member.
        file = &m_file;
        flags = templateHasAnnotation | templateEscapeTags;
        if (item.isFolder())
            flags |= templateIsFolder;
        // The annotation comes from the entry itself, while the comment set below is the one
        // embedded in the picture.
        annotation = item.comment;
        catalogueId = item.dbId;
        path = item.fullFilename();
        if (!item.isPicture())
            return;
        // Kept as a member because source and metadata refer to it while the templates are
        // expanded.
        m_record = std::make_unique<PictureRecord>(*item.picture());
        source = &m_record->info();
        metadata = m_record->metadata();
        comment = item.embeddedComment();
    }

private:
    TemplateFile m_file;
    std::unique_ptr<PictureRecord> m_record;
};

}  // namespace

QString ItemData::exifText(int tag) const
{
    const ExifEntry exif(m_picture.get());
    // Both directories are searched because the model is stored in IFD0 and the exposure values in
    // the Exif one. The text belongs to the caller; if it is null, the result is a null string and
    // free does nothing.
    char* const text = EXIFSearch(&exif, tvkExifIfd0 | tvkExifPhoto, tag);
    const QString result = QString::fromUtf8(text);
    free(text);
    return result;
}

int ItemData::exifISO() const
{
    const ExifEntry exif(m_picture.get());
    // Stays 0 if no value is found, so 0 means that the ISO is unknown.
    unsigned value = 0;
    EXIFGetISO(&exif, &value);
    return int(value);
}

QString ItemData::exifMaker() const
{
    const ExifEntry exif(m_picture.get());
    char* text = nullptr;
    EXIFGetMaker(&exif, &text);
    const QString maker = QString::fromLatin1(text);
    free(text);
    return maker;
}

QString ItemData::exifModel() const
{
    return exifText(TagModel);
}

QString ItemData::exifShutterSpeed() const
{
    return exifText(TagShutterSpeed);
}

QString ItemData::exifExposureTime() const
{
    return exifText(TagExposureTime);
}

QString ItemData::exifFocalLength() const
{
    return exifText(TagFocalLength);
}

QString ItemData::exifAperture() const
{
    return exifText(TagAperture);
}

bool ItemData::exifPosition(double* latitude, double* longitude) const
{
    const ExifEntry exif(m_picture.get());
    return EXIFGetGPS(&exif, latitude, longitude);
}

double ItemData::exifLatitude() const
{
    // Left unset because they are read only on success. A missing position gives 0, which is also
    // a real coordinate; use exifPosition to tell them apart.
    double latitude, longitude;
    return exifPosition(&latitude, &longitude) ? latitude : 0;
}

double ItemData::exifLongitude() const
{
    double latitude, longitude;
    return exifPosition(&latitude, &longitude) ? longitude : 0;
}

QString ItemData::iptcField(int dataset) const
{
    // Repeated values are joined, so "Ann" and "Ben" become "Ann;Ben".
    return iptcTexts(*this, dataset).join(';');
}

QStringList ItemData::iptcKeywords() const
{
    // The "::" is needed: inside the class, the plain name means this method, not the dataset
    // number.
    QStringList keywords = iptcTexts(*this, ::iptcKeywords);
    keywords.sort();
    return keywords;
}

// Reads from a given metadata list rather than from the entry, and keeps the order of the record
// instead of sorting.
QStringList ItemData::iptcKeywords(const _tvk_metadatentry* list)
{
    const int toUtf8 = 1;
    IPTC_DATA record = {};
    IptcHelper::get(list, &record, toUtf8);
    const QStringList keywords = IptcHelper::getValues(record, ::iptcKeywords);
    // The values have been copied into the string list by now, so the record can go.
    IPTCFree(&record);
    return keywords;
}

QStringList ItemData::iptcCategories() const
{
    return iptcTexts(*this, iptcSupCategories);
}

bool ItemData::xmpKeywords(QStringList* flat, QStringList* hierarchical) const
{
    // The cheap checks come first, so a record is built only for a picture with XMP. The temporary
    // lives until the call has returned.
    return isPicture() && m_picture->hasXmp() &&
           XmpMeta::getKeywords(PictureRecord(*m_picture).metadata(), flat, hierarchical);
}

QStringList ItemData::keywords(bool fromXmp, bool withHierarchical) const
{
    QStringList flat, hierarchical;
    if (fromXmp)
        xmpKeywords(&flat, withHierarchical ? &hierarchical : nullptr);
    const QStringList all = hierarchical + flat;
    // IPTC is the fallback both when XMP was not asked for and when it holds no keywords. XMP and
    // IPTC keywords are not mixed.
    return all.isEmpty() ? iptcKeywords() : all;
}

bool ItemData::searchInIPTC(const TextPattern& pattern) const
{
    return isPicture() &&
           m_picture->anyIptcText([&](int, QStringView text) { return pattern.isFoundIn(text); });
}

bool ItemData::searchInXMP(const TextPattern& pattern) const
{
    if (!isPicture() || !m_picture->hasXmp())
        return false;
    // All tags are searched, not just the keywords.
    const XmpMeta xmp(PictureRecord(*m_picture).metadata());
    for (const QString& text : xmp.getTagsList())
        if (pattern.isFoundIn(text))
            return true;
    return false;
}

QVector<QString> ItemData::getLabels() const
{
    const ItemAppearance& appearance = MySingleton<MyThumbSettings>::instance().appearance;
    EntryTemplate data(*this);
    // The labels are plain text, so tags in them must not be escaped as they are for the tooltip.
    data.flags &= ~templateEscapeTags;
    QVector<QString> lines;
    for (const int label : appearance.thumbLabels) {
        QString line;
        if (isFolder() && TemplateIsFilename(unsigned(label)))
            line = filename();
        else if (isPicture() || !TemplateNeedInfo(unsigned(label)))
            line = TemplateGetFilename(unsigned(label), filename());
        // Second try, for labels that the file name alone could not fill. Entries that are not
        // pictures skip the labels that need picture info.
        if (line.isEmpty() && (isPicture() || !TemplateNeedInfo(unsigned(label))))
            TemplateGetStringFromIndex(label, line, data, appearance.customLabels);
        // Each label yields exactly one line, even an empty one, so that the result keeps the
        // order and length of thumbLabels. A break inside the text would upset that.
        lines.append(line.replace('\r', ' ').replace('\n', ' '));
    }
    return lines;
}

QString ItemData::getTooltipsText(int row, int count, const QString& tmpl) const
{
    EntryTemplate data(*this);
    QString text;
    // Without picture info the caller's template is ignored in favour of a short fixed one.
    if (!isPicture()) {
        TemplateGetString("{Filename With Ext}, {Modified Date}\n{Annotation}", text, {}, fullFilename(),
                          data);
        return text;
    }
    data.flags |= templateIsPicture;
    if (isTagged())
        data.flags |= templateIsTagged;
    data.ratingAndLabel = m_ratingAndLabel;
    data.counter = -1;
    data.fileIndex = row;
    data.fileCount = count;
    TemplateGetString(tmpl, text, pathname(), filename(), data);
    return text;
}
