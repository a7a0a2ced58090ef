// Decides whether a converted source may be deleted or replaced. No other code makes this decision.
#pragma once

#include <QString>

#include "app/platform/fileattribute.h"

class SafeWrite;
struct TVK_FILEINFO;

// What the outputs lack compared with their source.
struct SourceLoss {
    // A source with one of these two is never deleted and never replaced.
    bool isDamaged = false;
    bool holdsMore = false;  // skipped pages, only a preview read, the audio of a cover picture, lost colours
    // The source has more detail. It may be deleted on request, but is moved to the trash before it is
    // overwritten.
    bool isFiner = false;

    bool mustKeepSource() const { return isDamaged || holdsMore; }
};

// `page` is the information of a loaded page. The run converts pagesConverted pages of the file, into one
// output if isJoined.
SourceLoss findSourceLoss(const QString& path, const TVK_FILEINFO& page, int pagesConverted, bool isJoined);

// A source file with its state from before it was read. Copyable, so that the deletion can wait until the
// outputs have been delivered. The functions return a log message if the file is kept, and otherwise an empty
// string.
class SourceFile {
public:
    SourceFile() = default;
    explicit SourceFile(const QString& path) : m_path(path), m_attributes(path) {}

    const QString& path() const { return m_path; }
    const MyFileAttribute& attributes() const { return m_attributes; }

    // For "Delete original".
    QString remove(bool toTrash) const;
    // To be called before the commit of an output that overwrites this file.
    QString prepareReplacement(SafeWrite& output, bool toTrash) const;

private:
    QString m_path;
    MyFileAttribute m_attributes;
};
