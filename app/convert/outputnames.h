// Names for the outputs of one run.
//
// Names are given in the order of the inputs, whatever the outcome of earlier outputs, so that a run on
// several processors gives the same ones. A name that the run has given, or that another input has, is never
// given again: what an output replaces was there before the run and is no input, or is the output's own
// source.
#pragma once

#include <sys/types.h>

#include <QHash>
#include <QSet>
#include <functional>
#include <map>
#include <set>

#include "app/convert/convertjob.h"

// Result for a source that is to be replaced and is protected. See also outputExists.
const short outputReadOnly = -512;

// Answers to the question whether an existing file is to be replaced. Any other number means yes.
enum OverwriteAnswer { answerYes = 0, answerNo = 2, answerRename = 3, answerCancel = 4, answerYesToAll = 5 };

struct OutputName {
    QString path;
    int number = 0;            // of the output in this run, from 1
    short refusal = 0;         // not 0: nothing is to be written
    bool isCancelled = false;  // the user has ended the run
    bool isSource = false;     // takes the place of the file that it is made from
    bool mayReplace = false;   // the file that has the name now

    QString folder, base, extension;  // of the wanted path
};

class OutputNames {
public:
    // Asks the user about a path.
    typedef std::function<int(const QString&)> Ask;

    OutputNames(const ConvertJob& job, Ask ask);

    // The information is the source's, and that changed by the actions. Pages that would all get one name are
    // numbered, and the overwrite policy applies to the numbered names.
    OutputName getOutputFilename(int input, const TVK_FILEINFO& source, const TVK_FILEINFO& result,
                                 int format, bool isOneOfPages);
    // For an output that cannot have the name that it got.
    void rename(OutputName& output);
    // To be called for each output that is in place.
    void addWritten(const QString& path);
    // The list names the same file again, further down.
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
    QHash<QString, int> m_folderCounts;                  // of the "$" in templates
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

// The folder below which the inputs' folders are repeated in the output folder; empty for none.
QString computeBasePathname(const ConvertJob& job);
