// Looks into folders, one entry after the other.
#pragma once

#include <functional>
#include <set>

#include "filelister.h"

class FileWalk {
public:
    typedef std::function<void(FoundFile)> Take;
    typedef std::function<bool()> Stop;

    FileWalk(Search search, const Take& take, const Stop& isStopped);

    void add(const QString& path);  // a file, or what lies in a folder

    QStringList folders;  // that it looked into

private:
    struct Rules;

    void enter(const FileFacts& folder);
    void list(const QString& folder);
    bool isWanted(const FileFacts& file) const;

    static const Rules rules[];

    const Rules& m_rules;
    const Take m_take;
    const Stop m_isStopped;
    std::set<std::pair<quint64, quint64>> m_entered;  // a link may lead back into a folder above it
    SharedFolder m_sharedFolder;                      // of the files that were added by name
};
