/*
 * Gathers the data on one file that template tokens ask for. The constructor only splits the path;
 * IPTC and XMP are read on the first request, and values supplied in TemplateData come before
 * those from the file. Picture data flows from info() to metadata(), on which the IPTC, XMP and
 * EXIF methods build. The context keeps a reference to the TemplateData, which must outlive it.
 */
#include "templatecontext.h"

#include <QLocale>
#include <cstdlib>

#include "codepages.h"
#include "description.h"
#include "iptchelper.h"
#include "options.h"
#include "path.h"

namespace {

// The comments of the folder asked for last; a long list of files mostly lies in few folders.
QString annotationOf(const QString& path, const QString& folder)
{
    thread_local Description comments{QString()};
    thread_local QString commentsFolder;
    thread_local QDateTime changed;
    // The time is invalid if the folder has no descript.ion, and the result is then empty. A
    // changed time drops the cached comments, so edits to the file show up. Each thread has its
    // own cache and needs no lock.
    const QDateTime now = QFileInfo(folder + "descript.ion").lastModified();
    if (folder != commentsFolder || now != changed)
        comments = Description(QString());
    commentsFolder = folder;
    changed = now;
    return now.isValid() ? comments.get(path) : QString();
}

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
            // "hh" counts to 12 only if the format also has "ap", which is cut off again: 15:00
            // gives "03".
            return time.toString("hh ap").left(2);
        case 'M':
            return time.toString("mm");
        case 'S':
            return time.toString("ss");
        case 'p':
            return time.toString("AP");
    }
    // Other characters stand for themselves.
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
}

const QFileInfo& TemplateContext::file()
{
    if (data.flags & templateHasFileInfo)
        return data.fileInfo;
    if (m_file.filePath() != m_path)
        m_file.setFile(m_path);
    return m_file;
}

const TVK_FILEINFO* TemplateContext::info()
{
    // A source without a file size counts as not filled in. The cache is then asked; without one
    // the source is returned as it is, even if null.
    const bool isFilled = data.source && data.source->FileSize > 0;
    return isFilled || !data.cache ? data.source : data.cache->get(m_path);
}

const _tvk_metadatentry* TemplateContext::metadata()
{
    if (data.metadata)
        return data.metadata;
    return info() ? info()->Metadata : nullptr;
}

QString TemplateContext::iptcText(int dataset)
{
    // A supplied value wins dataset by dataset; an empty one falls back to the file's IPTC, which
    // is loaded once.
    const QString given = data.iptc ? IptcHelper::getValue(*data.iptc, dataset) : QString();
    if (!given.isEmpty())
        return given;
    if (!m_iptc) {
        m_iptc = std::make_unique<IPTC_DATA>();
        IptcHelper::get(metadata(), m_iptc.get(), 1);
    }
    return IptcHelper::getValue(*m_iptc, dataset);
}

const XmpMeta& TemplateContext::xmp()
{
    if (!m_xmp)
        m_xmp = std::make_unique<XmpMeta>(metadata());
    return *m_xmp;
}

QString TemplateContext::annotation()
{
    // The flag decides, so a supplied annotation that is empty still hides the one from the
    // folder.
    return data.flags & templateHasAnnotation ? data.annotation : annotationOf(m_path, folder);
}

QString TemplateContext::comment()
{
    if (!data.comment.isEmpty() || !info() || !info()->Comment)
        return data.comment;
    return fromCodePage(info()->Comment, metaOptions.commentCodePage);
}

QString TemplateContext::exifText(int tag, int groups)
{
    // The caller must free the text. A null pointer passes through fromUtf8() and free() and gives
    // an empty string.
    char* const text = EXIFSearch(metadata(), groups, tag);
    const QString result = QString::fromUtf8(text).trimmed();
    free(text);
    return result;
}

QString TemplateContext::dateText(const QDate& date, const QTime& time, const QString& format) const
{
    if (!date.isValid())
        return {};
    const QLocale locale;
    // Locale formats may contain slashes or colons, which do not suit file names, so output names
    // take the fixed letters below.
    if (format.isEmpty() && data.dateStyle != templateOutputName)
        return time.isValid() ? locale.toString(QDateTime(date, time), QLocale::ShortFormat)
                              : locale.toString(date, QLocale::ShortFormat);
    QString text;
    // 5 March 2024, 14:07:09, gives "2024-03-05_14-07-09"; the format "m_d_Y" gives "03_05_2024".
    for (const QChar letter : !format.isEmpty() ? format : time.isValid() ? "Y-m-d_H-M-S" : "Y-m-d")
        text += dateLetter(letter, date, time);
    return text;
}
