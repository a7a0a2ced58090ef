// Tracks all existing ItemModels, so that a file change made through one is reflected in the others.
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

    // stop() halts the background work of all models before a change on disk; start() rescans and resumes.
    // start() has an effect only for the model that stopped them.
    void stop(ItemModel* model);
    void start(ItemModel* model);

    // Ends all threads; call before destroying the picture library and the settings. Returns false if a
    // thread is blocked on an unresponsive disk: both must then stay alive in case it resumes.
    bool endThreads();

private:
    void onItemRenamed(int row, const QString& oldPath);
    void onFileChanged(const QString& folder, const QStringList& paths);  // or its catalogue data

    QVector<ItemModel*> m_models;
    ItemModel* m_stoppedBy = nullptr;
};
