// Walks folders and passes each file found to a callback.
#pragma once

#include <functional>
#include <set>

#include "app/filelist/loader/filelister.h"
#include "app/meta/description.h"

class FileWalk {
public:
    typedef std::function<void(FoundFile)> Take;
    typedef std::function<bool()> Stop;

    FileWalk(Search search, bool withFacts, const Take& take, const Stop& isStopped);

    void add(const QString& path);  // a file, or a folder's contents

    QStringList folders;  // those scanned so far

private:
    struct Rules;

    void enter(const FileFacts& folder);
    void list(const QString& folder);
    void take(const FileFacts& file, const QString& comment) const;
    bool isWanted(const FileFacts& file) const;

    static const Rules rules[];

    const Rules& m_rules;
    const bool m_withFacts;
    const Take m_take;
    const Stop m_isStopped;
    std::set<std::pair<quint64, quint64>> m_entered;  // (device, inode), to detect symlink loops
    // For files that are passed to add() directly.
    SharedFolder m_sharedFolder;
    Description m_comments{QString()};
};
