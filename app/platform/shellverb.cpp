#include "app/platform/shellverb.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>

#include "app/platform/desktopprogram.h"

namespace {

const char entryName[] = "ravinex-folder.desktop";
const char folderType[] = "inode/directory";
const int patience = 60;  // seconds; the user waits for nothing

QString entryFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
}

QString entryPath()
{
    return entryFolder() + '/' + entryName;
}

QString escapedValue(QString text)
{
    return text.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r").replace('\t', "\\t");
}

// Quotes only where they are needed, because some file managers take them for a part of the program's name.
QString quotedArgument(QString text)
{
    const bool needsQuotes = text.contains(QRegularExpression(R"([\s"'\\<>~|&;$*?#()`])"));
    for (const QChar special : {'\\', '"', '`', '$'})
        text.replace(special, QString('\\') + special);
    text.replace('%', "%%");
    return needsQuotes ? '"' + text + '"' : text;
}

bool writeEntry(const QString& caption)
{
    const QStringList lines = {
        "[Desktop Entry]",
        "Type=Application",
        "Name=" + escapedValue(caption),
        "Icon=ravinex",
        "Exec=" + escapedValue(quotedArgument(QCoreApplication::applicationFilePath())) + " %F",
        "NoDisplay=true",
        QString("MimeType=%1;").arg(folderType),
    };
    QSaveFile file(entryPath());
    return QDir().mkpath(entryFolder()) && file.open(QIODevice::WriteOnly) &&
           file.write(lines.join('\n').toUtf8() + '\n') > 0 && file.commit();
}

bool updateDatabase()
{
    return runDesktopProgram("update-desktop-database", {"-q", entryFolder()}, patience).has_value();
}

bool setFolderOpener(const QString& entry)
{
    return QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)) &&
           runDesktopProgram("xdg-mime", {"default", entry, folderType}, patience);
}

}  // namespace

bool ShellVerbExists()
{
    return QFileInfo(entryPath()).size() > 0;
}

// A per-user entry outranks the system's, so the file manager is set as the default again afterwards. While
// it is not known, there can be no entry.
bool RegisterShellVerb(const QString& caption)
{
    const std::optional<QString> fileManager = defaultApplication(folderType, patience);
    if (!fileManager)
        return false;
    const bool hasFileManager = !fileManager->isEmpty() && *fileManager != entryName;
    if (writeEntry(caption) && updateDatabase() && (!hasFileManager || setFolderOpener(*fileManager)))
        return true;
    UnregisterShellVerb();
    return false;
}

bool UnregisterShellVerb()
{
    if (QFile::exists(entryPath()) && !QFile::remove(entryPath()))
        return false;
    updateDatabase();  // may fail: a stale database only names a missing entry
    return true;
}
