// Watches the configured hot folders and collects the files that appear in them. No call blocks on a disk. Of
// several windows of the program one at a time watches: another takes over when it closes.
#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>
#include <memory>
#include <vector>

#include "app/main/hotfolders/hotfolderwatch.h"

class HotFolders : public QObject {
    Q_OBJECT

public:
    static HotFolderWaits usualWaits;

    // Starts by itself when the event loop runs.
    explicit HotFolders(QObject* parent = nullptr, HotFolderWaits waits = usualWaits);
    ~HotFolders() override;

    // Switches to the folders that are configured now. Files already in them do not count as new; files found
    // earlier can still be taken.
    void start() { start(false); }
    // In another window: what is chosen in this one is not meant for the files that come there. That stays so
    // when the other has closed and this one watches, until its user sets them up here.
    bool areSetUpElsewhere() const { return m_areSetUpElsewhere; }

    // Returns each file once, in the order of discovery. May be empty even after processNeeded(): the files
    // were removed, were outputs, or are still being compared with outputs (the signal is then emitted
    // again).
    QStringList takeNewFiles();
    // What could be taken, or will soon: some may still be written, or be outputs.
    QStringList newFiles() const;
    bool haveNewFiles() const;
    void look();  // for what came a moment ago; waits half a second for a slow disk, no longer
    // The watched folders, each with the one that it was when the files taken were found: both end with "/".
    const QHash<QString, QString>& places() const { return m_places; }

    // Keeps the program's own outputs from counting as new, however their paths are spelled. The folders are
    // looked at, so that haveNewFiles() then knows of everything, also if there are no outputs.
    void markKnown(const QStringList& outputs);
    // Files that were taken but could not be read whole. They come again when they change, unlike the others
    // of the same run.
    void awaitChange(const QStringList& files, const QStringList& others = {});

signals:
    void processNeeded();                  // new files have stopped changing
    void watching(const QString& folder);  // files that appear there from now on are new

private:
    bool isTheOne();
    void start(bool isAfterOthers);

    const HotFolderWaits m_waits;
    std::vector<std::shared_ptr<HotFolderWatch>> m_watches;  // also retired ones, while they have files
    QHash<QString, QString> m_places;
    bool m_hasStarted = false, m_areSetUpElsewhere = false;
    int m_lock = -1;  // a file that is locked while this object watches
    QTimer m_nextTry;
};
