#include "app/core/helper.h"

#include <sys/stat.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QMessageBox>
#include <QSettings>
#include <algorithm>
#include <set>
#include <vector>

#include "app/core/settings/fileformat.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "app/meta/codepages.h"
#include "libtvk/api/formats.h"

namespace {

typedef std::vector<TVK_FORMATINFO> Formats;

const char offeredFormatsKey[] = "General/formats";

template <class Flag>
Formats sortedFormats(Flag TVK_FORMATINFO::*isAble)
{
    Formats formats;
    TVK_FORMATINFO info;
    for (int i = 0; i < tvkCount(); ++i) {
        if (!tvkFormatGetInfo(i, &info) && info.*isAble)
            formats.push_back(info);
    }
    std::stable_sort(formats.begin(), formats.end(), Helper::SortItem);
    return formats;
}

Formats wantedFormats()
{
    const QStringList wanted = offeredFormats();
    Formats formats = writableFormats();
    const auto isUnwanted = [&](const TVK_FORMATINFO& format) {
        return !wanted.isEmpty() && !wanted.contains(format.Name);
    };
    formats.erase(std::remove_if(formats.begin(), formats.end(), isUnwanted), formats.end());
    return formats;
}

// None when the user wants only a few formats anyway.
Formats mostUsedFormats()
{
    const QStringList wanted = offeredFormats();
    const int fewFormats = 4;
    Formats formats;
    TVK_FORMATINFO info;
    for (const char* const name : {"bmp", "jpeg", "png", "tiff", "webp"}) {
        if ((wanted.isEmpty() || (wanted.size() > fewFormats && wanted.contains(name))) &&
            !tvkFormatGetInfo(tvkFormatGetIndex(name), &info) && info.Writable)
            formats.push_back(info);
    }
    return formats;
}

// The most used ones come first, and again at their place among all.
Formats formatsToSaveIn()
{
    Formats formats = mostUsedFormats();
    const Formats all = wantedFormats();
    formats.insert(formats.end(), all.begin(), all.end());
    return formats;
}

QString formatLabel(const TVK_FORMATINFO& format, bool withExtensions)
{
    // A file dialog takes what stands in the last parentheses as patterns.
    QString description = format.Description;
    description.replace('(', '[').replace(')', ']').replace('&', '-').replace('\'', ' ');
    QStringList patterns;
    for (const char* const extension : format.Extensions) {
        if (!*extension)
            break;
        patterns += QString("*.") + extension;
    }
    if (patterns.isEmpty())
        return description;
    const QString label = QString(format.Extensions[0]).toUpper() + " - " + description;
    return withExtensions ? label + " (" + patterns.join(' ') + ')' : label;
}

class Misc {
    Q_DECLARE_TR_FUNCTIONS(Misc)
};

QString openFilter()
{
    FormatFilters filters;
    return Misc::tr("All Files") + " (*);;" + getFormatFilter(filters, false);
}

// The dialog has asked for the name as it was typed.
bool mayReplace(QWidget* parent, const QString& path)
{
    return !QFileInfo::exists(path) ||
           QMessageBox::question(parent, Misc::tr("Overwrite file?"),
                                 Misc::tr("A file called %1 already exists.\nDo you want to overwrite it?")
                                     .arg(QDir::toNativeSeparators(path))) == QMessageBox::Yes;
}

class FolderListing {
public:
    // Folders reached by links come last: their files keep the path without one when there is such a path.
    QStringList run(const QString& top)
    {
        list(top);
        while (!m_links.isEmpty())
            list(m_links.takeFirst());
        return m_files;
    }

private:
    void list(const QString& folder)
    {
        struct stat facts;
        const bool isNew =
            !stat(QFile::encodeName(folder), &facts) && m_known.insert({facts.st_dev, facts.st_ino}).second;
        if (!isNew)
            return;
        const FileFormat& kinds = MySingleton<FileFormat>::instance();
        const QDir::SortFlags order = QDir::Name | QDir::IgnoreCase;
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, order)) {
            if (kinds.isFormat(file.fileName(), KindPicture))
                m_files += file.filePath();
        }
        for (const QFileInfo& inner : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, order)) {
            if (inner.isSymLink())
                m_links += inner.filePath();
            else
                list(inner.filePath());
        }
    }

    std::set<std::pair<dev_t, ino_t>> m_known;
    QStringList m_links, m_files;
};

}  // namespace

std::vector<TVK_FORMATINFO> writableFormats()
{
    return sortedFormats(&TVK_FORMATINFO::Writable);
}

QStringList offeredFormats()
{
    QStringList names =
        MySingleton<GeneralSettings>::instance().store().value(offeredFormatsKey).toStringList();
    names.removeAll({});  // "formats=" in the file
    return names;
}

void setOfferedFormats(const QStringList& names)
{
    MySingleton<GeneralSettings>::instance().store().setValue(offeredFormatsKey, names);
}

QList<FormatEntry> formatList(bool mostUsedFirst, bool withExtensions)
{
    const bool hasHead = mostUsedFirst && MySingleton<GeneralSettings>::instance().showMostUsedFormat;
    QList<FormatEntry> entries;
    for (const TVK_FORMATINFO& format : hasHead ? formatsToSaveIn() : wantedFormats()) {
        const FormatEntry entry(formatLabel(format, withExtensions), format.Index);
        if (!entries.contains(entry))
            entries += entry;
    }
    return entries;
}

QString getFormatFilter(FormatFilters& filters, bool writable)
{
    QStringList entries;
    for (const TVK_FORMATINFO& format :
         writable ? formatsToSaveIn() : sortedFormats(&TVK_FORMATINFO::Readable)) {
        entries += formatLabel(format, true);
        filters[entries.last()] = format.Index;
    }
    return entries.join(";;");
}

QString getOpenImageFilename(QWidget* parent, const QString& folder)
{
    return QFileDialog::getOpenFileName(parent, Misc::tr("Open Image"), folder, openFilter());
}

QStringList getOpenImageFilenames(QWidget* parent, const QString& folder)
{
    return QFileDialog::getOpenFileNames(parent, Misc::tr("Open Image(s)"), folder, openFilter());
}

QStringList listFolderFiles(const QString& folder)
{
    return FolderListing().run(folder);
}

bool Helper::SortItem(const TVK_FORMATINFO& a, const TVK_FORMATINFO& b)
{
    const char *const first = a.Extensions[0], *const second = b.Extensions[0];
    if (!*first || !*second)
        return *first || (!*second && strcmp(a.Description, b.Description) < 0);
    return strcmp(first, second) < 0;
}

QString Helper::getSaveFilename(QWidget* parent, const QString& path, int& format)
{
    FormatFilters filters;
    const QString filter = getFormatFilter(filters, true);
    QString chosen = filters.key(format);
    QString name = QFileDialog::getSaveFileName(parent, Misc::tr("Save File"),
                                                path.left(path.lastIndexOf('.')), filter, &chosen);
    format = filters.value(chosen, -1);
    const QString extension = tvkFormatGetDefaultSuffix(format);
    if (extension.isEmpty() || name.isEmpty() || name.endsWith(extension, Qt::CaseInsensitive))
        return name;
    const int dot = name.lastIndexOf('.');
    if (dot > name.lastIndexOf('/'))
        name.truncate(dot);
    name += '.' + extension;
    return mayReplace(parent, name) ? name : QString();
}

QTextCodec* Helper::getCodec(int codePage)
{
    return codecForPage(codePage);
}

QString Helper::convert(const char* text, int codePage)
{
    return fromCodePage(text, codePage);
}

QByteArray Helper::convert(const QString& text, int codePage)
{
    return toCodePage(text, codePage);
}

QString Helper::elide(const QString& path, int length)
{
    if (path.size() <= length)
        return QDir::toNativeSeparators(path);
    const QStringList names = path.split(path.contains('/') ? '/' : '\\', Qt::SkipEmptyParts);
    QString head, tail;
    int first = 0, last = names.size();
    do
        head += names.value(first++) + '/';
    while (head.size() < length / 2 && first < last);
    while (tail.size() < length / 2 && last > first)
        tail.prepend(names[--last] + '/');
    return last > first ? head + ".../" + tail : QDir::toNativeSeparators(path);
}
