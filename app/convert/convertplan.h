// Splits a job into its outputs and hands them out, in input order, to any number of threads.
#pragma once

#include <QMutex>
#include <memory>
#include <optional>

#include "app/convert/outputnames.h"
#include "app/convert/sourcefate.h"
#include "app/core/bridge/fileinfo.h"
#include "app/core/files/safewrite.h"

// The state of one input file while its outputs are being made, possibly on several threads.
struct ConvertSource {
    int index;  // in the job
    QString path;
    SourceFile file;
    short failure = 0;      // the error code if the file cannot be read
    QString reason;         // if the library has words for it
    int format = -1;        // of the outputs
    int pages = 1;          // number of pages to convert
    bool isJoined = false;  // all pages go into one output

    WorstFate fate;
    bool isSizeCounted = false;  // guarded by the lock of the run's counts
    // An output that overwrites the source is held back here until all pages have been read.
    std::unique_ptr<SafeWrite> replacement;
    OutputName replacementName;

    bool allItemsStarted = false;  // these two are guarded by the plan's lock
    int runningItems = 0;
};

// One output: a page, or several that stay together.
struct ConvertItem {
    std::shared_ptr<ConvertSource> source;
    OutputName output;
    int firstPage = 0, pageCount = 1;
};

class ConvertPlan {
public:
    ConvertPlan(const ConvertJob& job, OutputNames::Ask ask);

    // Returns false when no items are left or the user has cancelled the run.
    bool next(ConvertItem& item);
    // Must be called for every item. Returns true for the last item of its source.
    bool finishItem(const ConvertItem& item);

    // Thread-safe access to OutputNames.
    void rename(OutputName& output);
    void addWritten(const QString& path);
    bool isListedAgain(int input);

private:
    bool openSource();
    bool readInfo();
    OutputName nameOutput();

    const ConvertJob& m_job;
    const OutputNames::Ask m_ask;
    QMutex m_lock;  // guards the members below
    std::optional<OutputNames> m_names;
    int m_nextInput = 0, m_nextPage = 0;
    std::shared_ptr<ConvertSource> m_source;
    TvkFileInfo m_info;  // of the next page; empty if it is not needed
};

// The job's format, or the source's when it can be written.
int outputFormat(const ConvertJob& job, const TVK_FILEINFO& source);
