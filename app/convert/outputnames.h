// Names for the outputs of one run.
//
// Names are assigned in input order, whatever happened to earlier outputs, so a multi-threaded run gives the
// same names. A name that this run has assigned, or that belongs to another input, is never used again. So an
// output can only replace its own source, or a file that existed before the run and is not an input.
#pragma once

#include <sys/types.h>

#include <QHash>
#include <QSet>
#include <functional>
#include <map>
#include <set>

#include "app/convert/convertjob.h"

// Result code: the source is to be replaced but is write-protected. See also outputExists.
const short outputReadOnly = -512;

// Answers to the question whether an existing file is to be replaced. Any other number means yes.
enum OverwriteAnswer { answerYes = 0, answerNo = 2, answerRename = 3, answerCancel = 4, answerYesToAll = 5 };

struct OutputName {
    QString path;
    int number = 0;            // of the output in this run, from 1
    short refusal = 0;         // an error code if nothing is to be written
    bool isCancelled = false;  // the user has ended the run
    bool isSource = false;     // the output replaces its own source
    bool mayReplace = false;   // an existing file of this name may be overwritten

    QString folder, base, extension;  // of the wanted path
};

class OutputNames {
public:
    // Asks the user whether to overwrite a path, and returns an OverwriteAnswer.
    typedef std::function<int(const QString&)> Ask;

    OutputNames(const ConvertJob& job, Ask ask);

    // `source` describes the input, and `result` the picture after the actions. Pages that would all get the
    // same name are numbered, and the overwrite policy applies to the numbered names.
    OutputName getOutputFilename(int input, const TVK_FILEINFO& source, const TVK_FILEINFO& result,
                                 int format, bool isOneOfPages);
    // Finds another name for an output whose assigned name cannot be used.
    void rename(OutputName& output);
    // Must be called for each committed output.
    void addWritten(const QString& path);
    // Whether the same file appears again later in the list of inputs.
    bool isListedAgain(int input) const;

private:
    typedef std::pair<dev_t, ino_t> FileId;

    QString outputFolder(const QString& sourceFolder) const;
    void evaluateTemplate(OutputName& output, int input, const TVK_FILEINFO& source,
                          const TVK_FILEINFO& result);
    QString numberedTemplate(const QString& folder);
    void numberPage(OutputName& output, int input);
    int policyFor(const OutputName& output, int input);  // an OverwriteAnswer
    void reserveName(OutputName& output);
    QString makeRenamedPath(const QString& folder, const QString& name, const QString& extension);

    static bool getFileId(const QString& path, FileId& id);  // false when there is no such file
    bool isTaken(const QString& path, int input) const;
    QString canonicalName(const QString& path) const;

    const ConvertJob& m_job;
    const Ask m_ask;
    const QString m_basePath;
    int m_overwriteMode;
    int m_count = 0;
    QHash<QString, int> m_folderCounts;                  // counters for "$" in name templates
    QHash<QString, int> m_lastSuffix;                    // the last "_N" appended to each wanted path
    mutable QHash<QString, QString> m_canonicalFolders;  // cache of the folders with links resolved
    QHash<QString, int> m_inputs;                        // canonical name to its last index in the job
    std::map<FileId, int> m_inputFiles;
    QSet<QString> m_reservedNames;
    QHash<QString, int> m_lastPageNumber;  // for each wanted path
    QSet<QString> m_pageNames;             // also of pages that were skipped or renamed
    // The files behind the reserved names: on case-insensitive disks two names can be one file.
    std::set<FileId> m_reservedFiles;
};

// The common root of the inputs, whose subfolders are recreated in the output folder; empty for none.
QString computeBasePathname(const ConvertJob& job);
