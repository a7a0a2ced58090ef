/*
 * Looks up the MIME type of a name and gets its description or icon from the desktop. fileIcon()
 * keeps one icon per type, so files of the same type share one search of the theme.
 */
#include "app/platform/filetype.h"

#include <QFileIconProvider>
#include <QHash>
#include <QMimeDatabase>

namespace {

QMimeType typeOf(const QString& name)
{
    return QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
}

QIcon themeIcon(const QMimeType& type)
{
    // Tries the type's own icon, then its generic one, then a plain file.
    const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
    return icon.isNull() ? QFileIconProvider().icon(QFileIconProvider::File) : icon;
}

}  // namespace

QString fileTypeText(const QString& name)
{
    return typeOf(name).comment();
}

QIcon fileIcon(const QString& name, bool isFolder)
{
    if (isFolder)
        return QFileIconProvider().icon(QFileIconProvider::Folder);
    // Leaked: icons must not be destroyed after the application.
    static auto& known = *new QHash<QString, QIcon>;
    const QMimeType type = typeOf(name);
    // A type seen for the first time gets a null icon here, which is then filled in through the
    // reference.
    QIcon& icon = known[type.name()];
    if (icon.isNull())
        icon = themeIcon(type);
    return icon;
}

QIcon parentFolderIcon()
{
    return QIcon::fromTheme("go-up", QFileIconProvider().icon(QFileIconProvider::Folder));
}
