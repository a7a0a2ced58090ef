// A memory card with a FAT file system, in an image file. It ignores case, has no hard links and cannot
// rename with conditions. The driver runs outside the kernel, so each spelling of a name has an inode number
// of its own.
#pragma once

#include <QStorageInfo>
#include <QTemporaryDir>
#include <cstdio>

#include "tests/app/support/runs.h"

class Card {
public:
    Card()
    {
        QFile image(m_folder.filePath("image"));
        const qint64 size = 40 << 20;
        m_isThere = image.open(QIODevice::WriteOnly) && image.resize(size) &&
                    QDir(m_folder.path()).mkdir("card") && runs("mkfs.vfat", {image.fileName()}) &&
                    runs("fusefat", {"-o", "rw+", image.fileName(), path()}) &&
                    QStorageInfo(path()) != QStorageInfo(m_folder.path());  // it reports no failed mount
    }
    ~Card() { pullOut(); }

    bool isThere() const { return m_isThere; }  // false where no user may mount anything
    // Newer versions of the driver refuse to, unlike those of real cards.
    bool replacesFiles() const
    {
        const QByteArray paths[] = {QFile::encodeName(path() + "/old"), QFile::encodeName(path() + "/new")};
        for (const QByteArray& name : paths)
            QFile(name).open(QIODevice::WriteOnly);
        const bool answer = !rename(paths[1].constData(), paths[0].constData());
        for (const QByteArray& name : paths)
            QFile::remove(name);
        return answer;
    }
    QString path() const { return m_folder.filePath("card"); }
    void pullOut() const { runs("fusermount", {"-u", "-z", path()}); }

private:
    QTemporaryDir m_folder;
    bool m_isThere;
};
