// What may happen to a source file once it is converted. Nothing else in the program decides that.
#pragma once

#include <QString>

#include "app/platform/fileattribute.h"

class SafeWrite;
struct TVK_FILEINFO;

// How the outputs fall short of their source.
struct SourceLoss {
    // A source with one of these two is never deleted and never replaced.
    bool isDamaged = false;
    bool holdsMore = false;  // pages left out, only a preview read, the song around a cover, colours
    // Deleted when the user asks for it, but never overwritten without going to the trash first.
    bool isFiner = false;

    bool mustKeepSource() const { return isDamaged || holdsMore; }
};

// From the information of a loaded page. The run converts so many pages of the file, into one output when
// they are joined.
SourceLoss findSourceLoss(const QString& path, const TVK_FILEINFO& page, int pagesConverted, bool isJoined);

// A source as it was before it was read. It can be copied, to be deleted when its outputs have been
// delivered. The functions answer with a line for the log when the file stays, and else with an empty text.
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
