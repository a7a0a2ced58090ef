#include "app/core/files/fileidentity.h"

#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <cstdlib>

#include "app/meta/path.h"

namespace {

bool exists(const QString& path)
{
    const QFileInfo file(path);
    return file.isSymLink() || file.exists();
}

// A hidden entry that is there for a moment. QTemporaryDir fails on disks without permissions.
class Probe {
public:
    // Named as the private folders of outputs, which are removed after a crash.
    explicit Probe(const QString& folder)
        : m_path(QFile::encodeName(folder + "/.ravinex-XXXXXX")), m_isThere(mkdtemp(m_path.data()))
    {
    }
    ~Probe()
    {
        if (m_isThere)
            rmdir(m_path);
    }
    Probe(const Probe&) = delete;
    Probe& operator=(const Probe&) = delete;

    bool isThere() const { return m_isThere; }
    QString name() const { return m_path.mid(m_path.lastIndexOf('/')); }  // begins with "/"

private:
    QByteArray m_path;
    bool m_isThere;
};

// Changes the letters that every system agrees on.
QString inOtherCase(QString name)
{
    for (QChar& c : name)
        if (c.unicode() < 128 && c.isLetter())
            c = c.isUpper() ? c.toLower() : c.toUpper();
    return name;
}

// Such disks often take composed and decomposed letters for the same, too.
QString withoutCase(const QString& name)
{
    return name.toCaseFolded().normalized(QString::NormalizationForm_C);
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

bool isOneFolder(const QString& a, const QString& b)
{
    for (const auto& [folder, other] : {std::pair(a, b), std::pair(b, a)}) {
        const Probe probe(folder);
        if (probe.isThere())
            return exists(other + probe.name());
    }
    return true;
}

}  // namespace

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
        if (other == canonicalFolder || isOneFolder(other, canonicalFolder))
            return other;
    spelled += canonicalFolder;
    return canonicalFolder;
}
