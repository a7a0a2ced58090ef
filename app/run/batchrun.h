// One run, from the first line of its log to the last: the conversion, then the hand-over of the outputs to
// their target. It needs no window.
#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <memory>

#include "app/convert/convertthread.h"
#include "app/run/runsettings.h"

class HandOver;
class QWidget;

class BatchRun : public QObject {
    Q_OBJECT

public:
    enum State { Converting, Delivering, Ended };
    // How much of the run is still wanted; it only gets less. Nothing: the finished outputs are not delivered
    // either. NotEvenItsEnd: the program ends without waiting for a run that hangs.
    enum Wish { Everything, WhatIsDone, Nothing, NotEvenItsEnd };

    struct Progress {
        int files = 0, filesDone = 0, percent = 0;
        int millisecondsLeft = -1;  // -1 while it cannot be told
    };

    struct Result {
        bool isStopped = false, isDelivered = true;
        int errors = 0;
        QStringList converted;      // the inputs whose outputs are all complete
        QStringList unconverted;    // the others
        QStringList unwritten;      // those of them that were fine, but not all outputs could be written
        QStringList outputs;        // everything that was written, also archives
        QString folder;             // that holds the outputs, if it is one of this computer's
        QString undeliveredFolder;  // that holds outputs which did not reach their target

        // Nothing is left that somebody should see or do.
        bool isSuccess() const { return !isStopped && isDelivered && !errors; }
    };

    // Dialogs open over the window. Without one nobody is there: the log tells what a dialog would.
    BatchRun(const RunSettings& settings, const QStringList& files, QWidget* window = nullptr);
    ~BatchRun() override;

    // Where the hot folders were when these files were found in them.
    void setHotFolders(const QHash<QString, QString>& places) { m_job.hotFolders = places; }

    void start();  // ended() follows in any case
    void stop(Wish left = WhatIsDone);
    void abandon();
    void answer(int overwriteAnswer);  // to question(); a cancelled one stops the run

    bool isAsking() const { return m_isAsking || m_state == Delivering; }  // or may be
    // Nobody answers. It asks for no more files, and an error tells of what was therefore not done.
    void leaveAlone();
    bool isLeftAlone() const { return m_isLeftAlone; }

    bool isAttended() const { return m_window; }
    State state() const { return m_state; }
    Wish wish() const { return m_wish; }
    const RunSettings& settings() const { return m_settings; }
    const Progress& lastProgress() const { return m_progress; }
    const Result& result() const { return m_result; }

signals:
    void line(const QString& text);                          // of the log
    void notice(const QString& title, const QString& text);  // for somebody beside the run
    void question(const QString& path);                      // may this file be overwritten?
    void progress(const BatchRun::Progress& progress);
    void errorsChanged(int count);
    void delivering(int percent);  // -1 when it begins
    void ended();

private:
    RunSettings::Presence presence() const
    {
        return isAttended() ? RunSettings::Attended : RunSettings::Unattended;
    }
    int wantedThreads() const;
    bool prepareHandOver();
    void onStarted(int threadCount);
    void onThreadLoad(int index, const QString& path);
    void onThreadLoaded(int index, const QString& path, const ConvertThread::MapInfo& info, int error);
    void onThreadSaved(int index, const QString& path, const ConvertThread::MapInfo& info, int error);
    void onThreadInfo(int index, const QString& path, const QString& text);
    void onThreadOverwrite(const QString& path);
    void onThreadProgress(int percent, int filesLeft, int millisecondsLeft);
    void onThreadFinished();
    void onUploaded(const QString& path);
    void deliver(const ConvertThread::Counts& counts);
    void end();
    void countError();

    const RunSettings m_settings;
    QWidget* const m_window;
    ConvertJob m_job;
    State m_state = Converting;
    Wish m_wish = Everything;
    bool m_isAsking = false, m_isLeftAlone = false;
    Progress m_progress;
    Result m_result;
    QElapsedTimer m_time;
    std::unique_ptr<HandOver> m_handOver;  // for targets other than a folder
    std::unique_ptr<ConvertThread> m_worker;
};
