// Carries out a conversion job in the background, on one thread or on several.
//
// No picture is lost: an output gets its name only when it is complete, and a source is replaced or deleted
// only after everything in it has been written.
#pragma once

#include <QElapsedTimer>
#include <QMap>
#include <QThread>
#include <QWaitCondition>

#include "app/convert/convertplan.h"

struct TvkSaveParams;

// Result of a load that read only a part of the picture. That part is still converted.
const short sourceDamaged = -514;

class ConvertThread : public QObject {
    Q_OBJECT

public:
    typedef QMap<QByteArray, int> MapInfo;

    struct Counts {
        int extractedPages = 0;  // pictures loaded
        int saves = 0;           // files written
        int overwritten = 0;     // existing files that were replaced
        int skipped = 0;
        int failedActions = 0;                 // each left a picture as it was
        int notDeleted = 0;                    // sources that were to go
        int notReached = 0;                    // inputs, in a run that ended early and was not stopped
        qint64 inputSize = 0, outputSize = 0;  // totals of the converted sources and of the outputs
        QString firstFolder;                   // of the first output, ends with "/"
        QStringList converted;                 // the inputs whose outputs are all written
        QStringList sideFiles;                 // extra files that writers created beside their outputs
        QVector<SourceFile> sourcesToDelete;   // filled if the job defers deletion
    };

    explicit ConvertThread(const ConvertJob& job, QObject* parent = nullptr);
    ~ConvertThread() override;  // stops, and waits for the work under way

    // Call once. Whatever happens, ended() follows.
    void start(int threadCount = 1);
    bool wait(unsigned long milliseconds = ULONG_MAX) { return m_thread->wait(milliseconds); }

    void setOverwriteResult(int answer);  // an OverwriteAnswer to overwriteQuestion
    Counts counts() const;

public slots:
    void stop();  // does not wait

signals:
    // Fewer threads than asked for: questions and documents of several pages need an order.
    void started(int threadCount);
    // The index is that of the input, or -1 in a run on several threads.
    void load(int index, const QString& path);  // multi-threaded runs only: work on an output begins
    // Keys of `facts`: "page" (from 1, or -1 if there is only one), "width", "height", "bpp".
    void loaded(int index, const QString& path, const ConvertThread::MapInfo& facts, int result);
    // Keys of `facts`: "isize" and "osize", in bytes. For a skipped input, `path` is that of the input.
    void saved(int index, const QString& path, const ConvertThread::MapInfo& facts, int result);
    void overwriteQuestion(const QString& path);
    void progress(int percent, int inputsLeft, int millisecondsLeft);
    void info(int index, const QString& path, const QString& text);  // without a path for the whole run
    void ended();

private:
    struct Page;

    int askOverwrite(const QString& path);
    bool canRunConcurrently() const;
    void run();
    void convertItems();
    void reportRest();
    int signalIndex(const ConvertSource& source) const { return m_isConcurrent ? -1 : source.index; }
    void reportUnread(const ConvertSource& source, short failure, const QString& reason);
    void logInfo(const ConvertSource& source, const QString& text);
    void reportKept(const ConvertSource& source, const QString& obstacle);

    void convertItem(const ConvertItem& item, std::unique_ptr<SafeWrite>& output);
    short writePages(const ConvertItem& item, SafeWrite& output, int& pagesLoaded);
    bool loadPage(const ConvertItem& item, int number, Page& page);
    bool isAtRisk(const ConvertItem& item) const;  // the source may be deleted or replaced
    void noteLoss(const ConvertItem& item, const Page& page, uint32_t lost);
    bool applyActions(const ConvertItem& item, Page& page);
    void leaveOutPaths(const ConvertItem& item, Page& page);
    void logOnce(const ConvertSource& source, const QString& text);
    TvkSaveParams saveParams(const ConvertSource& source, const Page& page) const;
    short reportRefusal(const ConvertSource& source, const OutputName& name);
    void commitOutput(ConvertSource& source, OutputName name, SafeWrite& output);
    bool makeWay(ConvertSource& source, OutputName& name, SafeWrite& output);
    short moveIntoPlace(OutputName& name, SafeWrite& output, bool isSourceInTrash, QStringList& sideFiles);
    void countOutput(ConvertSource& source, const OutputName& name, qint64 inputSize,
                     const QStringList& sideFiles);
    bool prepareReplacement(ConvertSource& source, SafeWrite& output, bool toTrash);
    bool moveToFreeName(OutputName& name, SafeWrite& output);
    void finishSource(ConvertSource& source);
    void disposeOfSource(const ConvertSource& source);

    std::atomic<bool> m_stop{false};
    const ConvertJob m_job;
    ConvertPlan m_plan;
    int m_threadCount = 1;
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
    QStringList m_notices;  // already logged in this run

    const std::unique_ptr<QThread> m_thread;
};
