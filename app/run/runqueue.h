// The program's runs, one after the other: that of the input list, which somebody has asked for, and the
// batches of the hot folders, which nobody waits for.
#pragma once

#include <QTimer>
#include <functional>
#include <memory>
#include <optional>

#include "app/run/batchrun.h"

class RunQueue : public QObject {
    Q_OBJECT

public:
    RunQueue();

    // What the hot folders convert with. Nothing while somebody is still choosing it: new files wait.
    typedef std::function<std::optional<RunSettings>()> SettingsSource;
    void setSettingsSource(const SettingsSource& source) { m_settingsSource = source; }
    // Asked for the files of the next batch whenever no run is under way.
    void setHotFolders(const std::function<QStringList()>& takeNewFiles) { m_takeNewFiles = takeNewFiles; }

    // The run of the list begins when the batch under way has ended and `files` returns something.
    typedef std::function<std::optional<QStringList>()> Files;
    void convertList(const RunSettings& settings, const Files& files, QWidget* window);
    QStringList takeHeldBack();  // the files of batches that could not begin
    const QStringList& waitingFiles() const { return m_heldBack; }
    bool holdsBack() const { return !m_heldBack.isEmpty(); }

    bool isRunning() const { return m_listRun || isRunUnderWay(); }
    bool isListRunning() const { return m_listRun || (isRunUnderWay() && m_run->isAttended()); }
    BatchRun* run() const { return m_run.get(); }  // the current or last one
    void stop(BatchRun::Wish left = BatchRun::WhatIsDone);

public slots:
    void next();  // begins what can begin

signals:
    void began(BatchRun* run);  // before its first signal
    void ended(BatchRun* run);
    void heldBack(const QString& reason);  // new files wait until the settings change

private:
    struct Request {
        RunSettings settings;
        Files files;
        QWidget* window;
        BatchRun::Wish wish = BatchRun::Everything;
    };

    bool isRunUnderWay() const { return m_run && m_run->state() != BatchRun::Ended; }
    void begin(const Request& request, const QStringList& files);
    void onEnded();
    void nextLater();

    std::function<QStringList()> m_takeNewFiles;
    SettingsSource m_settingsSource;
    std::optional<Request> m_listRun;
    QStringList m_heldBack;
    QString m_reason;
    QTimer m_retry;
    std::unique_ptr<BatchRun> m_run;
};
