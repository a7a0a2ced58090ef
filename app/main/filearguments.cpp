/*
 * Turns the raw argument list into absolute paths and an output folder. withoutStartOptions()
 * drops what is not a path, readFileArguments() takes the rest directly or from a list file, and
 * outputArgument() searches for its option independently. Relative paths, also those in a list
 * file, are resolved against the current directory.
 */
#include "app/main/filearguments.h"

#include <QFileInfo>
#include <QTextStream>

namespace {

QString absolute(const QString& path)
{
    return QFileInfo(path).absoluteFilePath();
}

QStringList listedPaths(const QString& listFile)
{
    QFile file(listFile);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList paths;
    QTextStream text(&file);
    text.setCodec("UTF-8");
    for (QString line; text.readLineInto(&line);) {
        if (line.startsWith('"')) {
            line.remove(0, 1);
            // A closing quote ends the path and drops what follows: "/a/b.png" x becomes /a/b.png.
            if (const int quote = line.lastIndexOf('"'); quote > 0)
                line.truncate(quote);
        }
        paths += line;
    }
    return paths;
}

}  // namespace

QStringList withoutStartOptions(const QStringList& arguments)
{
    QStringList rest;
    for (int i = 0; i < arguments.size(); ++i) {
        const QString option = arguments[i].toLower();
        // The value goes with its option: -INI my.ini a.png leaves a.png. As the last argument,
        // -ini just ends the loop.
        if (option == "-ini")
            ++i;
        else if (option != "-testnew" && option != "-en")
            rest += arguments[i];
    }
    return rest;
}

FileArguments readFileArguments(const QStringList& arguments)
{
    const QString first = arguments.value(0);
    const bool isList = first.startsWith('@');
    FileArguments found;
    found.onlyPictures = !isList;
    for (const QString& path : isList ? listedPaths(first.mid(1)) : arguments) {
        if (!path.isEmpty())
            found.paths += absolute(path);
    }
    return found;
}

QString outputArgument(const QStringList& arguments)
{
    for (const QString& argument : arguments) {
        if (!argument.startsWith("-output"))
            continue;
        const QStringList parts = argument.split('=');
        // A second "=" makes three parts, so -output=a=b yields nothing, and later arguments are
        // not tried.
        if (parts.size() != 2)
            break;
        const QString folder = parts[1].endsWith('"') ? parts[1].chopped(1) : parts[1];
        // The shell does not expand "~" after "="; it is expanded when a run starts.
        const bool isPath = folder.contains('/') || folder == "." || folder == "..";
        // From /home/me, sub/out becomes /home/me/sub/out, while out and ~/out stay as they are.
        return isPath && !folder.startsWith("~/") ? absolute(folder) : folder;
    }
    return {};
}
