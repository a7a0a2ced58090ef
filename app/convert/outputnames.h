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
#include <optional>
#include <set>
#include <utility>

#include "app/convert/convertjob.h"
#include "app/convert/outputfolders.h"
#include "app/core/files/fileidentity.h"
#include "app/core/files/fileroads.h"

// Result code: the source is to be replaced but is write-protected. See also outputExists.
const short outputReadOnly = -512;

// Answers to the question whether an existing file is to be replaced. Any other number means yes.
enum OverwriteAnswer { answerYes = 0, answerNo = 2, answerRename = 3, answerCancel = 4, answerYesToAll = 5 };

// What had an output's name before.
enum class Replaces {
    Nothing,  // a file that comes meanwhile stays, and the output gets another name
    OtherFile,
    Source,         // the output's own
    TrashedSource,  // moved there to make way
};

struct OutputName {
    QString path;
    int number = 0;            // of the output in this run, from 1
    short refusal = 0;         // an error code if nothing is to be written
    bool isCancelled = false;  // the user has ended the run
    Replaces replaces = Replaces::Nothing;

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
    bool isListedAgain(int input);

private:
    typedef std::pair<dev_t, ino_t> FileId;

    // What one look at the disk finds at a path. All decisions about an output are made from the same one,
    // because a file can arrive at any time.
    struct Place {
        QString path, identity;
        std::optional<FileId> present;  // the file there
        std::optional<FileRoads::Looks> looks;
        std::optional<int> input;  // the last input that is this file, or had its name
        bool isReserved = false;   // by this run, or perhaps an input
    };

    QString outputFolder(const QString& sourceFolder) const;
    void evaluateTemplate(OutputName& output, int input, const TVK_FILEINFO& source,
                          const TVK_FILEINFO& result);
    QString numberedTemplate(const QString& folder);
    void numberPage(OutputName& output, int input);
    int policyFor(const OutputName& output, const Place& place, int input);  // an OverwriteAnswer
    void reserveName(OutputName& output, const Place& place);
    void reserve(const Place& place);
    QString makeRenamedPath(const QString& folder, const QString& name, const QString& extension);

    Place look(const QString& path);
    Place lookByThisRoad(const QString& path);
    void remember(const QString& path, const std::optional<FileRoads::Looks>& looks);
    static bool isTaken(const Place& place, int input);

    const ConvertJob& m_job;
    const Ask m_ask;
    const QString m_basePath;
    int m_overwriteMode;
    int m_count = 0;
    QHash<QString, int> m_folderCounts;  // counters for "$" in name templates
    QHash<QString, int> m_lastSuffix;    // the last "_N" appended to each wanted path
    OutputFolders m_folders;
    FileIdentity m_identity;
    // The last index in the job of each file. A file can have several names through links, and on some disks
    // its number changes.
    QHash<QString, int> m_inputs;
    std::map<FileId, int> m_inputFiles;
    // Inputs and reserved files by their names, then by their paths: another road may lead to them.
    QHash<QString, QHash<QString, FileRoads::File>> m_namesakes;
    FileRoads m_roads;
    QSet<QString> m_reservedNames;
    std::set<FileId> m_reservedFiles;
    QHash<QString, int> m_lastPageNumber;  // for each wanted path
    QSet<QString> m_pageNames;             // also of pages that were skipped or renamed
};

// The common root of the inputs, whose subfolders are recreated in the output folder; empty for none.
QString computeBasePathname(const ConvertJob& job);
