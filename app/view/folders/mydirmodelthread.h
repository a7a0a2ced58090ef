// Finds the folders that have no subfolders, so that a tree need not show them as expandable.
#pragma once

#include <QDir>
#include <QMutex>
#include <QThread>
#include <QWaitCondition>

class MyDirModelThread : public QThread {
    Q_OBJECT

public:
    using QThread::QThread;
    ~MyDirModelThread() override;

    void add(const QStringList& folders, QDir::Filters filters);  // queued at the front, in order

signals:
    void childrenChecked(const QString& folder);  // the folder has no subfolders

private:
    void run() override;

    QMutex m_lock;  // guards the members below
    QWaitCondition m_changed;
    QStringList m_queue;
    QDir::Filters m_filters;
    bool m_stop = false;
};
