/*
 * Supplies the values that template tokens ask for about one file. What the caller put into
 * TemplateData comes first; file dates, IPTC and XMP are otherwise obtained on first use and kept
 * until the context ends. The IPTC, XMP and EXIF texts draw on metadata(), which falls back to
 * info() and, through storedInfo(), to the shared cache. Asking for a value can therefore read the
 * file.
 */
#include "app/meta/template/templatecontext.h"

#include <QLocale>
#include <cstdlib>

#include "app/meta/codepages.h"
#include "app/meta/description.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/options.h"
#include "app/meta/path.h"

namespace {

// Characters without a case come back unchanged, which lets separators through. With an invalid
// time the time letters give nothing.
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
            // 1 February is day 32 and gives "032".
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
            // Qt counts "hh" to 12 only if the format also has an AM/PM mark, so it is requested
            // and cut off: 15:04 gives "03".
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
    // IPTCFree() releases what the record holds; the smart pointer then deletes the record itself.
    if (m_iptc)
        IPTCFree(m_iptc.get());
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
    // With a bitmap only the caller's source counts, even if it is null, and the file is not read.
    return data.bitmap ? data.source : storedInfo();
}

const TVK_FILEINFO* TemplateContext::storedInfo()
{
    // A source with a file size of 0 counts as not filled in. It is still returned if there is no
    // cache to ask.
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
    // Precedence is decided per dataset: a field that is empty in the caller's record is looked up
    // in the metadata.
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
    return data.flags & templateHasAnnotation ? data.annotation : Description::commentOf(m_path);
}

QString TemplateContext::comment()
{
    if (!data.comment.isEmpty() || !info() || !info()->Comment)
        return data.comment;
    return fromCodePage(info()->Comment, metaOptions.commentCodePage);
}

QString TemplateContext::exifText(int tag, int groups)
{
    char* const text = EXIFSearch(metadata(), groups, tag);
    const QString result = QString::fromUtf8(text).trimmed();
    // The caller owns the text that EXIFSearch() returns. Null needs no test, as fromUtf8() makes
    // an empty string of it and free() ignores it.
    free(text);
    return result;
}

QString TemplateContext::dateText(const QDate& date, const QTime& time, const QString& format) const
{
    // An empty result lets the group around the token vanish.
    if (!date.isValid())
        return {};
    const QLocale locale;
    // Output names avoid the locale's format, which may contain slashes and colons.
    if (format.isEmpty() && data.dateStyle != templateOutputName)
        return time.isValid() ? locale.toString(QDateTime(date, time), QLocale::ShortFormat)
                              : locale.toString(date, QLocale::ShortFormat);
    QString text;
    // Without a format, 9 May 2024 at 14:03:07 gives "2024-05-09_14-03-07", or "2024-05-09" if the
    // time is invalid.
    for (const QChar letter : !format.isEmpty() ? format : time.isValid() ? "Y-m-d_H-M-S" : "Y-m-d")
        text += dateLetter(letter, date, time);
    return text;
}
