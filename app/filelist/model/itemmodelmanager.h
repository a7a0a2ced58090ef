// All living lists: what one of them does to a file on the disk, the others follow.
#pragma once

#include <QObject>
#include <QVector>

#include "app/core/singleton.h"

class ItemModel;

class ItemModelManager : public QObject {
    Q_OBJECT

public:
    void add(ItemModel* model);
    void remove(ItemModel* model);

    // Stops the background work of all lists for a change on the disk, and lets them look at it afterwards.
    // Only the list that stopped them starts them again.
    void stop(ItemModel* model);
    void start(ItemModel* model);

    // Ends all threads, before the picture library and the settings go. False when one is stuck in a disk
    // that does not answer: it needs both, should it wake up.
    bool endThreads();

private:
    void onItemRenamed(int row, const QString& oldPath);
    void onFileChanged(const QString& folder, const QStringList& paths);  // or what is stored about it

    QVector<ItemModel*> m_models;
    ItemModel* m_stoppedBy = nullptr;
};
