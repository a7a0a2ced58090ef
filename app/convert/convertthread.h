// Carries out a conversion job, on a thread of its own or on several.
//
// No picture is lost: an output gets its name only when it is complete, and a source is replaced or deleted
// only after everything in it has been written.
#pragma once

#include <QElapsedTimer>
#include <QFuture>
#include <QMap>
#include <QThread>
#include <QThreadPool>
#include <QWaitCondition>

#include "app/convert/convertplan.h"

struct TvkSaveParams;

// Result of a load that gave only a part of the picture. That part is converted.
const short sourceDamaged = -514;

class ConvertThread : public QThread {
    Q_OBJECT

public:
    typedef QMap<QByteArray, int> MapInfo;

    struct Counts {
        int extractedPages = 0;  // pictures loaded
        int saves = 0;           // files written
        int overwritten = 0;     // files from before the run that some of them replaced
        int skipped = 0;
        qint64 inputSize = 0, outputSize = 0;  // of the sources that gave outputs, and of those
        QString firstFolder;                   // of the first output, ends with "/"
        QStringList sideFiles;                 // that writers have put beside their outputs
        QVector<SourceFile> sourcesToDelete;   // of a job that defers the deletion
    };

    explicit ConvertThread(const ConvertJob& job, QObject* parent = nullptr);
    ~ConvertThread() override;  // stops, and waits for the work under way

    // A run on one thread begins with start and ends with finished. One on several threads begins with
    // concurrentExecute, which takes only jobs that concurrentInitialize accepts, and ends with
    // concurrentFinished.
    QFuture<bool> concurrentInitialize();
    void concurrentExecute(int threadCount);

    void setOverwriteResult(int answer);  // an OverwriteAnswer to overwriteQuestion
    Counts counts() const;

public slots:
    void stop();  // does not wait

signals:
    // The index is that of the input, or -1 in a run on several threads.
    void load(int index, const QString& path);  // only on several threads: the work on an output begins
    // "page" from 1, or -1 when there is only one; "width", "height", "bpp".
    void loaded(int index, const QString& path, const ConvertThread::MapInfo& facts, int result);
    // "isize" and "osize" in bytes. Skipped inputs come with their own path.
    void saved(int index, const QString& path, const ConvertThread::MapInfo& facts, int result);
    void overwriteQuestion(const QString& path);
    void progress(int percent, int inputsLeft, int millisecondsLeft);
    void concurrentFinished();
    void info(int index, const QString& path, const QString& text);

protected:
    void run() override;

private:
    struct Page;

    int askOverwrite(const QString& path);
    bool canRunConcurrently() const;
    void convertItems();
    int signalIndex(const ConvertSource& source) const { return m_isConcurrent ? -1 : source.index; }
    void logInfo(const ConvertSource& source, const QString& text);

    void convertItem(const ConvertItem& item, std::unique_ptr<SafeWrite>& output);
    short writePages(const ConvertItem& item, SafeWrite& output, int& pagesLoaded);
    bool loadPage(const ConvertItem& item, int number, Page& page);
    void noteLoss(ConvertSource& source, const SourceLoss& loss);
    bool applyActions(const ConvertItem& item, Page& page);
    void logOnce(const ConvertSource& source, const QString& text);
    TvkSaveParams saveParams(const ConvertSource& source, const Page& page) const;
    short reportRefusal(const ConvertSource& source, const OutputName& name);
    void commitOutput(ConvertSource& source, OutputName name, SafeWrite& output);
    bool prepareReplacement(ConvertSource& source, SafeWrite& output);
    bool moveToFreeName(OutputName& name, SafeWrite& output);
    void finishSource(ConvertSource& source);
    void disposeOfSource(const ConvertSource& source);

    const ConvertJob m_job;
    ConvertPlan m_plan;
    std::atomic<bool> m_stop{false};
    bool m_isConcurrent = false;
    QElapsedTimer m_timer;

    QMutex m_questionLock;
    QWaitCondition m_answered;
    std::optional<int> m_answer;

    mutable QMutex m_countLock;  // guards the next three members
    Counts m_counts;
    int m_firstNumber = 0;  // number of the output that firstFolder was taken from
    int m_finishedInputs = 0;

    QMutex m_noticeLock;
    QStringList m_notices;  // that have been logged

    std::atomic<int> m_activeThreads{0};
    QThreadPool m_pool;
};
