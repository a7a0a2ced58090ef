/*
 * Relays changes between the registered models and halts or resumes them together. A rename goes
 * from the sending model to the others that don't list an archive, and changed files go to those
 * showing the same folder. Both handlers identify the origin with sender(), so they must be
 * reached through a signal. The list holds plain pointers, so a model has to be removed before it
 * is destroyed.
 */
#include "app/filelist/model/itemmodelmanager.h"

#include "app/core/diskthreads.h"
#include "app/filelist/model/itemmodel.h"

void ItemModelManager::add(ItemModel* model)
{
    m_models.append(model);
    connect(model, &ItemModel::itemRenamed, this, &ItemModelManager::onItemRenamed);
    // Both signals need the same signature, as the braced list can hold only one pointer type.
    for (const auto signal : {&ItemModel::dbDataChanged, &ItemModel::fileChanged})
        connect(model, signal, this, &ItemModelManager::onFileChanged);
}

void ItemModelManager::onItemRenamed(int row, const QString& oldPath)
{
    const auto* const model = qobject_cast<const ItemModel*>(sender());
    // The item already has its new name when the signal arrives, so it supplies the new path for
    // the old one.
    const ItemData* const item = model ? model->itemAt(row) : nullptr;
    for (ItemModel* const other : qAsConst(m_models))
        if (item && other != model && other->listMode() != ItemModel::ListsArchive)
            other->itemWasRenamed(oldPath, item->fullFilename());
}

void ItemModelManager::onFileChanged(const QString& folder, const QStringList& paths)
{
    const QObject* const model = sender();
    for (ItemModel* const other : qAsConst(m_models))
        if (other != model && other->currentFolder() == folder)
            other->filesHaveChanged(paths);
}

void ItemModelManager::remove(ItemModel* model)
{
    model->disconnect(this);
    m_models.removeOne(model);
    // Otherwise stop() would return at once for all remaining models, as only this one could clear
    // the pointer.
    if (m_stoppedBy == model)
        m_stoppedBy = nullptr;
}

// The first caller holds the stop. If A stops, then B stops and starts, B's calls do nothing and
// work resumes when A calls start().
void ItemModelManager::stop(ItemModel* model)
{
    if (m_stoppedBy)
        return;
    m_stoppedBy = model;
    for (ItemModel* const other : qAsConst(m_models))
        other->stopThread(true);
}

void ItemModelManager::start(ItemModel* model)
{
    if (m_stoppedBy != model)
        return;
    m_stoppedBy = nullptr;
    for (ItemModel* const other : qAsConst(m_models)) {
        other->refreshThumbnails();
        other->startThread();
    }
}

bool ItemModelManager::endThreads()
{
    for (ItemModel* const model : qAsConst(m_models))
        model->endThreads();
    return endDiskThreads();
}
