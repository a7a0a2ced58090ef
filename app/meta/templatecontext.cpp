#include "templatecontext.h"

#include <QLocale>
#include <QtEndian>
#include <cstdlib>

#include "codepages.h"
#include "description.h"
#include "iptchelper.h"
#include "options.h"
#include "path.h"

namespace {

enum { exifByte = 1, exifShort = 3, exifLong = 4, exifRational = 5, exifSignedRational = 10 };

QString dateLetter(QChar letter, const QDate& date, const QTime& time)
{
    const QLocale locale;
    switch (letter.unicode()) {
        case 'Y':
            return date.toString("yyyy");
        case 'y':
            return date.toString("yy");
        case 'm':
            return date.toString("MM");
        case 'd':
            return date.toString("dd");
        case 'j':
            return QString::number(date.dayOfYear()).rightJustified(3, '0');
        case 'B':
            return locale.standaloneMonthName(date.month());
        case 'b':
            return locale.standaloneMonthName(date.month(), QLocale::ShortFormat);
        case 'A':
            return locale.standaloneDayName(date.dayOfWeek());
        case 'a':
            return locale.standaloneDayName(date.dayOfWeek(), QLocale::ShortFormat);
        case 'H':
            return time.toString("HH");
        case 'I':
            return time.toString("hh ap").left(2);
        case 'M':
            return time.toString("mm");
        case 'S':
            return time.toString("ss");
        case 'p':
            return time.toString("AP");
    }
    return letter;
}

}  // namespace

TemplateContext::TemplateContext(const QString& path, const TemplateData& data)
    : data(data), m_path(path.isEmpty() ? data.path : path)
{
    splitPath(m_path, &folder, &name);
    splitPathname(name, nullptr, &base, &extension);
}

TemplateContext::~TemplateContext()
{
    if (m_iptc)
        IPTCFree(m_iptc.get());
    if (m_exif)
        EXIFFree(m_exif);
}

const TemplateFile& TemplateContext::file()
{
    if (data.file)
        return *data.file;
    if (!m_file) {
        const QFileInfo info = data.flags & templateHasFileInfo ? data.fileInfo : QFileInfo(m_path);
        // Not every file system knows when a file was made.
        const QDateTime modified = info.lastModified(), created = info.birthTime();
        m_file.reset(
            new TemplateFile{info.size(), info.lastRead(), created.isValid() ? created : modified, modified});
    }
    return *m_file;
}

const TVK_FILEINFO* TemplateContext::info()
{
    const bool isGiven = data.source && data.source->FileSize;
    return isGiven || !data.cache ? data.source : data.cache->get(m_path);
}

const _tvk_metadatentry* TemplateContext::metadata()
{
    if (data.metadata)
        return data.metadata;
    return info() ? info()->Metadata : nullptr;
}

const IPTC_DATA& TemplateContext::iptc()
{
    if (!m_iptc) {
        m_iptc = std::make_unique<IPTC_DATA>();
        IptcHelper::get(metadata(), m_iptc.get(), 1);
    }
    return *m_iptc;
}

const XmpMeta& TemplateContext::xmp()
{
    if (!m_xmp)
        m_xmp = std::make_unique<XmpMeta>(metadata());
    return *m_xmp;
}

QString TemplateContext::annotation()
{
    return data.flags & templateHasAnnotation ? data.annotation : Description::commentOf(m_path);
}

QString TemplateContext::comment()
{
    if (!data.comment.isEmpty() || !info() || !info()->Comment)
        return data.comment;
    return fromCodePage(info()->Comment, metaOptions.commentCodePage);
}

QString TemplateContext::exifText(int tag)
{
    char* const text = EXIFSearch(metadata(), tvkExifIfd0 | tvkExifPhoto, tag);
    const QString result = QString::fromUtf8(text).trimmed();
    free(text);
    return result;
}

bool TemplateContext::exifNumber(int group, int tag, double* value)
{
    const int littleEndian = 1;
    if (!m_exif)
        m_exif = EXIFExtract(metadata(), littleEndian);
    for (int i = 0; m_exif && i < m_exif->Count; ++i) {
        const _tvk_exifentry& entry = m_exif->Entries[i];
        if (entry.Group != group || entry.Tag != tag || entry.Count < 1)
            continue;
        const unsigned char* const at = entry.Length ? entry.Data : entry.Value;
        const bool isSigned = entry.Type == exifSignedRational;
        if ((entry.Type == exifRational || isSigned) && entry.Length >= 8) {
            const quint32 top = qFromLittleEndian<quint32>(at), bottom = qFromLittleEndian<quint32>(at + 4);
            *value = isSigned ? double(qint32(top)) / qint32(bottom) : double(top) / bottom;
            return bottom != 0;
        }
        if (entry.Type == exifByte)
            *value = *at;
        else if (entry.Type == exifShort)
            *value = qFromLittleEndian<quint16>(at);
        else if (entry.Type == exifLong)
            *value = qFromLittleEndian<quint32>(at);
        else
            return false;
        return true;
    }
    return false;
}

QString TemplateContext::dateText(const QDate& date, const QTime& time, const QString& format) const
{
    if (!date.isValid())
        return {};
    const QLocale locale;
    if (format.isEmpty() && data.dateStyle != templateOutputName)
        return time.isValid() ? locale.toString(QDateTime(date, time), QLocale::ShortFormat)
                              : locale.toString(date, QLocale::ShortFormat);
    QString text;
    for (const QChar letter : !format.isEmpty() ? format : time.isValid() ? "Y-m-d_H-M-S" : "Y-m-d")
        text += dateLetter(letter, date, time);
    return text;
}
