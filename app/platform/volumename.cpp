#include "app/platform/volumename.h"

#include <QDir>
#include <QFile>

namespace {

QList<QByteArray> linesOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll().split('\n') : QList<QByteArray>();
}

// The same device holds another disk tomorrow.
QString diskNumber(const QString& device)
{
    const QString wanted = QFileInfo(device).canonicalFilePath();
    for (const QFileInfo& number : QDir("/dev/disk/by-uuid").entryInfoList(QDir::Files | QDir::System)) {
        if (number.canonicalFilePath() == wanted)
            return number.fileName();
    }
    return {};
}

}  // namespace

QString volumeName(int openFolder)
{
    QByteArray mount;
    for (const QByteArray& line : linesOf(QString("/proc/self/fdinfo/%1").arg(openFolder))) {
        if (line.startsWith("mnt_id:"))
            mount = line.mid(int(strlen("mnt_id:"))).trimmed();
    }
    for (const QByteArray& line : linesOf("/proc/self/mountinfo")) {
        // "36 35 98:0 /folder /mnt rw,noatime master:1 - ext3 /dev/sda1 rw"
        const QList<QByteArray> words = line.split(' ');
        const int end = words.indexOf("-");
        if (words[0] != mount || end < 4 || words.size() < end + 3)
            continue;
        const QString source = QFile::decodeName(words[end + 2]);
        const QString name = source.startsWith("/dev/") ? diskNumber(source) : source;
        // Drivers without a source of their own give just a word.
        const bool tellsApart =
            !name.isEmpty() && (name != source || source.contains('/') || source.contains(':'));
        return tellsApart ? name + ' ' + QFile::decodeName(words[3]) : QString();
    }
    return {};
}
