// The folder where a run's outputs wait until they are delivered. What a killed program has left is removed
// by a later one, but never what was kept.
#pragma once

#include <QTemporaryDir>

class WaitingFolder {
public:
    explicit WaitingFolder(const char* prefix);
    ~WaitingFolder();
    WaitingFolder(const WaitingFolder&) = delete;
    WaitingFolder& operator=(const WaitingFolder&) = delete;

    bool isValid() const { return m_lock >= 0; }
    QString path() const { return m_folder.path(); }
    void keep();  // for good

    static void removeAbandoned();

private:
    QTemporaryDir m_folder;
    const QByteArray m_mark;  // an empty folder in it, while it is not kept
    int m_lock;
};
