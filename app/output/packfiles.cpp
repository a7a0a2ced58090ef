#include "app/output/packfiles.h"

#include <QCoreApplication>
#include <QFileInfo>

#include "app/output/archive/archive.h"
#include "app/output/transfer/task.h"
#include "libtvk/core/io/writefailure.h"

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

// Must be called before anything else that may set errno.
QString unwritten(const QString& path)
{
    return unwrittenText(path, tvkWriteFailure(tvkWriteError));
}

}  // namespace

QString unwrittenText(const QString& zipPath, short reason)
{
    const QString text =
        reason == tvkDiskFull
            ? QCoreApplication::translate("DlgConvert", "%1 could not be written: the disk is full.")
            : QCoreApplication::translate("DlgConvert", "%1 could not be written.");
    return text.arg(zipPath);
}

QString packFiles(const QString& zipPath, const QVector<NamedFile>& files, bool toDisk, TaskContext& task)
{
    qint64 done = 0, total = 0;
    for (const NamedFile& file : files)
        total += QFileInfo(file.path).size();

    errno = 0;
    trovask::Archive archive(zipPath, trovask::Archive::ZIP);
    archive.setBufferSize(pieceSize);
    if (!archive.open() || !archive.removeAll())
        return unwritten(zipPath);
    for (const NamedFile& file : files) {
        WatchedFile source(file.path, task, done, total);
        if (!archive.addFile(file.name, &source) || task.isCancelled()) {
            const QString failure = unwritten(zipPath);
            archive.discard();
            if (QFileInfo(file.path).isReadable())
                return failure;
            return QCoreApplication::translate("DlgConvert", "%1 could not be read.").arg(file.path);
        }
        done = source.done();
    }
    return archive.close(toDisk) ? QString() : unwritten(zipPath);
}
