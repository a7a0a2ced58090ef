// Watches the stored hot folders and collects the files that appear in them. No call waits for a disk.
#pragma once

#include <QObject>
#include <QStringList>
#include <memory>
#include <vector>

#include "app/main/hotfolders/hotfolderwatch.h"

class HotFolders : public QObject {
    Q_OBJECT

public:
    // Starts by itself when the event loop runs.
    explicit HotFolders(QObject* parent = nullptr, HotFolderWaits waits = {});
    ~HotFolders() override;

    // Watches what is stored now, and nothing else. The files that lie there are not new; those that were
    // found before can still be taken.
    void start();

    // Each file once, in the order of discovery. May be empty even after processNeeded(): the files have
    // gone, were outputs, or are still being compared with outputs, after which the signal comes again.
    QStringList takeNewFiles();

    // The program's own outputs are not new, however their paths are spelled.
    void markKnown(const QStringList& outputs);

signals:
    void processNeeded();                  // new files have come to rest
    void watching(const QString& folder);  // what appears there from now on is new

private:
    const HotFolderWaits m_waits;
    std::vector<std::shared_ptr<HotFolderWatch>> m_watches;  // also retired ones, while they have files
    bool m_hasStarted = false;
};
