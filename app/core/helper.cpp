/*
 * Asks for picture files through Qt's dialogs, and helps with sorting formats, converting text and
 * shortening paths. The open dialogs discard the map from filter text to format index.
 * getSaveFilename() uses it in both directions, to preselect a format and to learn the chosen one,
 * then fits the extension to that format.
 */
#include "app/core/helper.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QMessageBox>

#include "app/core/formatlists.h"
#include "app/meta/codepages.h"
#include "libtvk/api/formats.h"

namespace {

class Misc {
    Q_DECLARE_TR_FUNCTIONS(Misc)
};

QString openFilter()
{
    FormatFilters filters;
    return Misc::tr("All Files") + " (*);;" + getFormatFilter(filters, false);
}

// The dialog's own overwrite question covered only the name as it was typed.
bool mayReplace(QWidget* parent, const QString& path)
{
    return !QFileInfo::exists(path) ||
           QMessageBox::question(parent, Misc::tr("Overwrite file?"),
                                 Misc::tr("A file called %1 already exists.\nDo you want to overwrite it?")
                                     .arg(QDir::toNativeSeparators(path))) == QMessageBox::Yes;
}

}  // namespace

QString getOpenImageFilename(QWidget* parent, const QString& folder)
{
    return QFileDialog::getOpenFileName(parent, Misc::tr("Open Image"), folder, openFilter());
}

QStringList getOpenImageFilenames(QWidget* parent, const QString& folder)
{
    return QFileDialog::getOpenFileNames(parent, Misc::tr("Open Image(s)"), folder, openFilter());
}

bool Helper::SortItem(const TVK_FORMATINFO& a, const TVK_FORMATINFO& b)
{
    // Equal formats compare false both ways, as std::stable_sort requires. Descriptions count only
    // if both extensions are missing.
    const char *const first = a.Extensions[0], *const second = b.Extensions[0];
    if (!*first || !*second)
        return *first || (!*second && strcmp(a.Description, b.Description) < 0);
    return strcmp(first, second) < 0;
}

QString Helper::getSaveFilename(QWidget* parent, const QString& path, int& format)
{
    FormatFilters filters;
    const QString filter = getFormatFilter(filters, true);
    // Goes into the dialog as the initial filter and comes back as the selected one.
    QString chosen = filters.key(format);
    QString name = QFileDialog::getSaveFileName(parent, Misc::tr("Save File"),
                                                path.left(path.lastIndexOf('.')), filter, &chosen);
    format = filters.value(chosen, -1);
    const QString extension = tvkFormatGetDefaultSuffix(format);
    if (extension.isEmpty() || name.isEmpty() || name.endsWith(extension, Qt::CaseInsensitive))
        return name;
    // Only a dot after the last slash starts an extension: for "jpg", both "/a.b/x.png" and
    // "/a.b/x" become "/a.b/x.jpg".
    const int dot = name.lastIndexOf('.');
    if (dot > name.lastIndexOf('/'))
        name.truncate(dot);
    name += '.' + extension;
    // To the caller, a refusal looks like a cancelled dialog.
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
    // Whole names are taken from both ends until each side has half the length, so the result can
    // exceed it. With length 20, "C:/pictures/2020/summer/trip/a.jpg" gives
    // "C:/pictures/.../trip/a.jpg/". If no name is left out, the full path is returned.
    int first = 0, last = names.size();
    do
        head += names.value(first++) + '/';
    while (head.size() < length / 2 && first < last);
    while (tail.size() < length / 2 && last > first)
        tail.prepend(names[--last] + '/');
    return last > first ? head + ".../" + tail : QDir::toNativeSeparators(path);
}
