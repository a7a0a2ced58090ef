// Carries out a conversion job in the background, on one thread or on several: asks the user, counts, and
// reports. OutputWriter and OutputCommit do the work.
#pragma once

#include <QElapsedTimer>
#include <QMap>
#include <QThread>
#include <QWaitCondition>

#include "app/convert/convertlistener.h"
#include "app/convert/outputcommit.h"
#include "app/convert/outputwriter.h"

// Result of a load that read only a part of the picture. That part is still converted.
const short sourceDamaged = -514;

class ConvertThread : public QObject, private ConvertListener {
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
        QSet<QString> unwritten;               // the inputs with an output that could not be written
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
    // Keys of `facts`: "isize" and "osize", in bytes, or after tvkWrongSize "largest": the pixels that a side
    // may have at most, 0 if that is not the reason. For a skipped input, `path` is that of the input.
    void saved(int index, const QString& path, const ConvertThread::MapInfo& facts, int result);
    void overwriteQuestion(const QString& path);
    void progress(int percent, int inputsLeft, int millisecondsLeft);
    void info(int index, const QString& path, const QString& text);  // without a path for the whole run
    void ended();

private:
    int askOverwrite(const QString& path);
    bool canRunConcurrently() const;
    void run();
    void convertItems();
    void convertItem(const ConvertItem& item, std::unique_ptr<SafeWrite>& output);
    void finishSource(ConvertSource& source);  // called once for each, after its last output
    void reportRest();
    int signalIndex(const ConvertSource& source) const { return m_isConcurrent ? -1 : source.index; }

    void pageLoaded(const ConvertSource& source, int page, const TVK_BITMAP& bitmap, bool isDamaged) override;
    void notLoaded(const ConvertSource& source, short failure, const QString& reason) override;
    void actionFailed(const ConvertSource& source, const QString& text) override;
    void written(ConvertSource& source, const OutputName& name, qint64 sourceSize,
                 const QStringList& sideFiles) override;
    void notWritten(const ConvertSource& source, const QString& path, short failure) override;
    void mayBeDeleted(const ConvertSource& source) override;
    void notDeleted(const ConvertSource& source, const QString& obstacle) override;
    void log(const ConvertSource& source, const QString& text) override;
    void logOnce(const ConvertSource& source, const QString& text) override;

    std::atomic<bool> m_stop{false};
    const ConvertJob m_job;
    ConvertPlan m_plan;
    const OutputWriter m_writer;
    OutputCommit m_commit;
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
