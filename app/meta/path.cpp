/*
 * Splits paths at the last slash and names at the last dot, builds and checks names that fit a
 * byte limit, and turns sizes into text. The functions keep no state. Lengths are measured after
 * QFile::encodeName, not in characters.
 */
#include "app/meta/path.h"

#include <unistd.h>

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QRegularExpression>

void splitPath(const QString& path, QString* folder, QString* name)
{
    // Without a slash lastIndexOf() gives -1, so nameStart is 0 and the whole path is the name.
    const int nameStart = path.lastIndexOf('/') + 1;
    if (folder)
        *folder = path.left(nameStart);
    if (name)
        *name = path.mid(nameStart);
}

void splitPathname(const QString& path, QString* folder, QString* base, QString* extension)
{
    QString name;
    splitPath(path, folder, &name);
    // Without a dot the index is -1, and left(-1) returns the whole name. ".profile" has an empty
    // base and the extension "profile".
    const int dot = name.lastIndexOf('.');
    if (base)
        *base = name.left(dot);
    if (extension)
        *extension = dot < 0 ? QString() : name.mid(dot + 1);
}

QString folderOf(const QString& path)
{
    return path.left(path.lastIndexOf('/') + 1);
}

QString withSlash(const QString& folder)
{
    return folder.endsWith('/') ? folder : folder + '/';
}

PathParts::PathParts(const QString& path)
{
    splitPathname(QDir::fromNativeSeparators(path), &folder, &base, &extension);
}

QString shortened(const QString& text, int mostBytes)
{
    const int digits = 8;
    const auto size = [](const QString& part) { return QFile::encodeName(part).size(); };
    if (size(text) <= mostBytes)
        return text;
    const QByteArray sum = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex();
    // The tail takes 9 bytes, so a limit of 20 leaves 11 for the start. A limit below 9 cuts the
    // checksum itself.
    const QString end = ('~' + sum.left(digits)).left(mostBytes);
    QString start = text.left(mostBytes);
    // Characters may take several bytes, so the size is measured again after each cut. A high
    // surrogate left alone at the end would be half a character.
    while (!start.isEmpty() &&
           (start.at(start.size() - 1).isHighSurrogate() || size(start) + end.size() > mostBytes))
        start.chop(1);
    return start + end;
}

bool isFileName(const QString& name)
{
    return !name.isEmpty() && name != "." && name != ".." &&
           !name.contains(QRegularExpression("[/*?\\x00]")) &&
           QFile::encodeName(name).size() <= longestFileName;
}

int removeFile(const QString& path)
{
    return unlink(QFile::encodeName(path).constData());
}

void formatFileSize(qint64 size, QString& number, QString& unit)
{
    static const struct {
        int shift;
        const char* name;
    } units[] = {
        {30, QT_TRANSLATE_NOOP("Misc", "GiB")},
        {20, QT_TRANSLATE_NOOP("Misc", "MiB")},
        {10, QT_TRANSLATE_NOOP("Misc", "KiB")},
    };
    for (const auto& u : units) {
        const qint64 whole = qint64(1) << u.shift;
        // Exactly 1024 stays "1024 Bytes", while 1536 becomes "1.50 KiB".
        if (size > whole) {
            number = QString::number(double(size) / double(whole), 'f', 2);
            unit = QCoreApplication::translate("Misc", u.name);
            return;
        }
    }
    number = QString::number(size);
    unit = QCoreApplication::translate("Misc", "Bytes");
}

QString fileSizeText(qint64 size)
{
    QString number, unit;
    formatFileSize(size, number, unit);
    return number + ' ' + unit;
}
