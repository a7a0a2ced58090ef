#include "app/output/handover.h"

#include <QSet>

#include "app/output/outputfiles.h"

namespace {

struct Listing {
    QStringList files;
    QString missing;  // an expected output that was not found
};

Listing listOutputs(const QString& folder, const QStringList& outputs)
{
    Listing listing;
    listFilesRecursive(&listing.files, folder, true);
    QSet<QString> unclaimed;
    for (const QString& file : qAsConst(listing.files))
        unclaimed += QDir::cleanPath(file);
    for (const QString& output : outputs) {
        if (!unclaimed.remove(QDir::cleanPath(output)))
            listing.missing = output;
    }
    return listing;
}

}  // namespace

HandOver::HandOver(std::unique_ptr<OutputTarget> target)
    : m_target(std::move(target)), m_folder(m_target->folderPrefix())
{
    connect(m_target.get(), &OutputTarget::message, this, &HandOver::message);
    connect(m_target.get(), &OutputTarget::progress, this, &HandOver::progress);
    connect(m_target.get(), &OutputTarget::uploaded, this, &HandOver::uploaded);
    connect(&m_task, &Task::progress, this, &HandOver::progress);
}

void HandOver::redirect(ConvertJob& job)
{
    job.folder = folder();
    job.overwriteMode = overwriteRename;  // inputs from two folders may have the same name
    job.defersDeletion = true;
    m_useRecycleBin = job.useRecycleBin;
}

void HandOver::abort()
{
    m_task.cancel();
    m_target->abort();
}

Delivery HandOver::run(const QStringList& outputs, const QVector<SourceFile>& sourcesToDelete,
                       QWidget* window)
{
    Delivery delivery = deliver(outputs, !sourcesToDelete.isEmpty(), window);
    if (!delivery.warning.isEmpty())
        emit message(delivery.warning);
    if (delivery.state == Delivery::Failed) {
        m_folder.keep();
        delivery.folder = m_folder.path();
        if (!delivery.reason.isEmpty())
            emit message(delivery.reason);
        emit message((delivery.isCancelled() ? tr("Cancelled.") + ' ' : QString()) +
                     tr("The files were not delivered, and no original was deleted. They are kept in %1")
                         .arg(delivery.folder) +
                     '\n');
        return delivery;
    }

    if (delivery.state == Delivery::Delivered)
        delivery.notDeleted = deleteSources(sourcesToDelete);
    else
        emit message(tr("The mail client does not tell whether the mail is sent, so no original was deleted. "
                        "The attachments are kept for a week in %1")
                         .arg(delivery.folder));
    m_task.run([folder = folder()](TaskContext&) { return removeDirectory(folder); });
    emit message({});
    return delivery;
}

Delivery HandOver::deliver(const QStringList& outputs, bool replaceSources, QWidget* window)
{
    const Listing listing =
        m_task.run([folder = folder(), outputs](TaskContext&) { return listOutputs(folder, outputs); });
    if (m_task.isCancelled())
        return {};
    if (!listing.missing.isEmpty())
        return Delivery::failed(tr("%1 is not in the temporary folder.").arg(listing.missing));
    return m_target->deliver({folder(), listing.files, replaceSources}, window);
}

int HandOver::deleteSources(const QVector<SourceFile>& sources)
{
    const QStringList lines = m_task.run([sources, toTrash = m_useRecycleBin](TaskContext& task) {
        QStringList obstacles;
        for (int i = 0; i < sources.size(); ++i) {
            if (task.isCancelled())
                return obstacles << tr("Stopped: %n original(s) not deleted.", nullptr, sources.size() - i);
            if (const QString obstacle = sources[i].remove(toTrash); !obstacle.isEmpty())
                obstacles += sources[i].path() + '\n' + obstacle;
            task.setProgress(i + 1, sources.size());
        }
        return obstacles;
    });
    for (const QString& line : lines)
        emit message(line);
    return lines.size();
}
