// Finds out which folders have no folders in them, so that a tree need not offer to open those.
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

    void add(const QStringList& folders, QDir::Filters filters);  // these come first, in their order

signals:
    void childrenChecked(const QString& folder);  // it has none

private:
    void run() override;

    QMutex m_lock;  // of everything below
    QWaitCondition m_changed;
    QStringList m_queue;
    QDir::Filters m_filters;
    bool m_stop = false;
};
