// Divides a job into its outputs and hands them out, in the order of the inputs, to any number of threads.
#pragma once

#include <QMutex>
#include <atomic>
#include <memory>
#include <optional>

#include "app/convert/outputnames.h"
#include "app/core/bridge/fileinfo.h"
#include "app/core/files/safewrite.h"
#include "app/platform/fileattribute.h"

// One input file while its outputs are made, maybe on several threads.
struct ConvertSource {
    int index;  // in the job
    QString path;
    MyFileAttribute attributes;  // from before the run, when outputs take the dates or the file is to go
    short failure = 0;           // the file cannot be read
    int format = -1;             // of the outputs
    int pages = 1;               // that are due
    bool isJoined = false;       // they go into one output

    // Nothing that the file holds is missing in the outputs: only then it may go.
    std::atomic<bool> isWhole{true};
    std::atomic<bool> isReplaced{false};
    // One of several outputs takes the file's place. It waits until all pages have been read.
    std::unique_ptr<SafeWrite> replacement;
    OutputName replacementName;

    bool isHandedOut = false;  // these two belong to the plan
    int openItems = 0;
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

    // False when there is no more, or when the user has ended the run.
    bool next(ConvertItem& item);
    // To be called for every item. True when its source is done.
    bool finish(const ConvertItem& item);

    // These are OutputNames'.
    void rename(OutputName& output);
    void addWritten(const QString& path);
    bool isListedAgain(int input);

private:
    bool openSource();
    bool readInfo();
    OutputName nameOutput();

    const ConvertJob& m_job;
    const OutputNames::Ask m_ask;
    QMutex m_lock;  // of everything below
    std::optional<OutputNames> m_names;
    int m_nextInput = 0, m_nextPage = 0;
    std::shared_ptr<ConvertSource> m_source;
    TvkFileInfo m_info;  // of the next page; empty when nobody needs it
};

// The job's format, or the source's when it can be written.
int outputFormat(const ConvertJob& job, const TVK_FILEINFO& source);
