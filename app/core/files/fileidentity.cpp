#include "app/core/files/fileidentity.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <utility>

#include "app/meta/path.h"
#include "app/platform/sharedvolume.h"
#include "libtvk/core/io/files.h"

namespace {

bool exists(const QString& path)
{
    const QFileInfo file(path);
    return file.isSymLink() || file.exists();
}

// A hidden entry that is there for a moment. QTemporaryDir fails on disks without permissions.
class Probe {
public:
    explicit Probe(const QString& folder)
        : m_path(tvkMakeNewFolder(QFile::encodeName(folder + '/' + tvkPrivatePrefix).toStdString()))
    {
    }
    ~Probe() { remove(); }
    Probe(const Probe&) = delete;
    Probe& operator=(const Probe&) = delete;

    bool isThere() const { return !m_path.empty(); }
    QString name() const  // begins with "/"
    {
        return QFile::decodeName(m_path.substr(m_path.rfind('/')).c_str());
    }
    // Returns false if somebody else has removed it.
    bool remove() { return !rmdir(std::exchange(m_path, {}).c_str()); }

private:
    std::string m_path;
};

// Changes the letters that every system agrees on.
QString inOtherCase(QString name)
{
    for (QChar& c : name)
        if (c.unicode() < 128 && c.isLetter())
            c = c.isUpper() ? c.toLower() : c.toUpper();
    return name;
}

bool ignoresCase(const QString& folder, const QString& name)
{
    // Most folders show it by the file itself, and need no probe.
    const QString path = folder + '/' + name, other = folder + '/' + inOtherCase(name);
    if (other != path && !exists(other) && exists(path))
        return false;
    const Probe probe(folder);
    return !probe.isThere() || exists(folder + inOtherCase(probe.name()));
}

// Whether what is made in one folder is in the other.
std::optional<bool> showsIn(const QString& folder, const QString& other)
{
    Probe probe(folder);
    if (!probe.isThere())
        return {};
    const QString path = other + probe.name();
    if (exists(path))
        return true;
    // Some drivers show new entries minutes later, but none makes or removes one twice.
    const QByteArray second = QFile::encodeName(path);
    if (!mkdir(second, S_IRWXU))
        return rmdir(second) || !probe.remove();
    return exists(path) ? std::optional(true) : isSharedVolume(other) ? std::nullopt : std::optional(false);
}

}  // namespace

QString withoutCase(const QString& name)
{
    return name.toCaseFolded().normalized(QString::NormalizationForm_C);
}

std::optional<bool> isOneFolder(const QString& a, const QString& b)
{
    struct stat first, second;
    if (!stat(QFile::encodeName(a), &first) && !stat(QFile::encodeName(b), &second) &&
        first.st_dev == second.st_dev && first.st_ino == second.st_ino)
        return true;
    // What is made in a union of folders may be in any of them, but it shows what is in all.
    const std::optional<bool> there = showsIn(a, b);
    if (there.value_or(false))
        return true;
    const std::optional<bool> back = showsIn(b, a);
    return back.value_or(false) || !there ? back : there;
}

QString FileIdentity::of(const QString& path)
{
    QString folder, name;
    splitPath(path, &folder, &name);
    auto known = m_folders.constFind(folder);
    if (known == m_folders.constEnd()) {
        const QString canonical = QDir(folder).canonicalPath();
        if (canonical.isEmpty())  // there is no such folder yet
            return QDir::cleanPath(path);
        known = m_folders.insert(folder, {firstSpelling(canonical), ignoresCase(canonical, name)});
    }
    return known->path + '/' + (known->ignoresCase ? withoutCase(name) : name);
}

QString FileIdentity::firstSpelling(const QString& canonicalFolder)
{
    QStringList& spelled = m_spelled[withoutCase(canonicalFolder)];
    for (const QString& other : qAsConst(spelled))
        if (other == canonicalFolder || isOneFolder(other, canonicalFolder).value_or(true))
            return other;
    spelled += canonicalFolder;
    return canonicalFolder;
}
