#include "app/output/packfiles.h"

#include <QCoreApplication>
#include <QFileInfo>

#include "app/output/archive/archive.h"
#include "app/output/transfer/task.h"

namespace {

const int pieceSize = 256 << 10;

// A file that reports the overall progress as it is read. Reads fail once the task is cancelled.
class WatchedFile : public QFile {
public:
    WatchedFile(const QString& path, TaskContext& task, qint64 before, qint64 total)
        : QFile(path), m_task(task), m_done(before), m_total(total)
    {
    }

    qint64 done() const { return m_done; }

protected:
    qint64 readData(char* data, qint64 maxSize) override
    {
        const qint64 size = m_task.isCancelled() ? -1 : QFile::readData(data, maxSize);
        m_task.setProgress(m_done, m_total);
        m_done += qMax<qint64>(0, size);
        return size;
    }

private:
    TaskContext& m_task;
    qint64 m_done;
    const qint64 m_total;
};

QString unwritten(const QString& path)
{
    return QCoreApplication::translate("DlgConvert", "%1 could not be written.").arg(path);
}

}  // namespace

QString packFiles(const QString& zipPath, const QVector<NamedFile>& files, bool toDisk, TaskContext& task)
{
    qint64 done = 0, total = 0;
    for (const NamedFile& file : files)
        total += QFileInfo(file.path).size();

    trovask::Archive archive(zipPath, trovask::Archive::ZIP);
    archive.setBufferSize(pieceSize);
    if (!archive.open() || !archive.removeAll())
        return unwritten(zipPath);
    for (const NamedFile& file : files) {
        WatchedFile source(file.path, task, done, total);
        if (!archive.addFile(file.name, &source) || task.isCancelled()) {
            archive.discard();
            if (QFileInfo(file.path).isReadable())
                return unwritten(zipPath);
            return QCoreApplication::translate("DlgConvert", "%1 could not be read.").arg(file.path);
        }
        done = source.done();
    }
    return archive.close(toDisk) ? QString() : unwritten(zipPath);
}
