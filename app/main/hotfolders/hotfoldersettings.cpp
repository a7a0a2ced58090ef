/*
 * Stores the hot folders in one settings group and reads them back. Paths and recursive flags are
 * two parallel lists, matched by index. The files left waiting have a key of their own, which
 * save() does not touch.
 */
#include "app/main/hotfolders/hotfoldersettings.h"

#include "app/core/settings/settingshelper.h"

HotFolderSettings HotFolderSettings::load()
{
    SettingsHelper group(hotFolderGroup);
    group.store().sync();  // another window may have changed them
    const QStringList paths = group.value("folders").toStringList();
    const QByteArray recursive = group.value("recursive").toByteArray();
    HotFolderSettings settings;
    for (int i = 0; i < paths.size(); ++i) {
        // The index counts empty paths too, so the flags stay aligned. A missing flag means false:
        // with two paths and one byte, the second folder is not recursive.
        if (!paths[i].isEmpty())
            settings.folders += HotFolder{paths[i], i < recursive.size() && recursive[i] == 1};
    }
    // Joined and split again, so that a single entry such as "jpg,png" also yields two extensions.
    settings.extensions = extensionsIn(group.value("extensions").toStringList().join(' '));
    return settings;
}

void HotFolderSettings::saveWaiting(const QStringList& files)
{
    SettingsHelper(hotFolderGroup).setValue("waiting", files);
}

QStringList HotFolderSettings::takeWaiting()
{
    SettingsHelper group(hotFolderGroup);
    group.store().sync();  // another window may just have left them
    const QStringList files = group.value("waiting").toStringList();
    group.store().remove("waiting");
    return files;
}

QStringList HotFolderSettings::extensionsIn(const QString& text)
{
    // "jpg, png" has two blanks after the replacement; skipping empty parts still gives just jpg
    // and png. Blank text gives an empty list, which accepts every file.
    return QString(text).replace(',', ' ').split(' ', Qt::SkipEmptyParts);
}

void HotFolderSettings::save() const
{
    QStringList paths;
    QByteArray recursive;
    for (const HotFolder& folder : folders) {
        paths += folder.path;
        // Stored as byte 1 or 0, which load() compares with 1.
        recursive += char(folder.isRecursive);
    }
    SettingsHelper group(hotFolderGroup);
    group.setValue("folders", paths);
    group.setValue("recursive", recursive);
    group.setValue("extensions", extensions);
}
