/*
 * Walks the given paths depth-first and passes each wanted entry, with its comment, to the take
 * callback. add() sends a file straight to take() and a folder to enter(), which guards against
 * loops before list() reads it. list() calls enter() again for subfolders if the rules say so. The
 * chosen Rules row decides on recursion, order and filtering.
 */
#include "app/filelist/loader/filewalk.h"

#include <dirent.h>
#include <sys/stat.h>

#include <QFile>
#include <algorithm>

#include "app/core/settings/fileformat.h"
#include "app/core/singleton.h"

// goesDown enters subfolders instead of passing them on. folderItems makes hidden folders follow
// hiddenFiles, as folders are then list items themselves.
struct FileWalk::Rules {
    bool goesDown, folderItems;
    bool filesFirst = false, onlyPictures = false;
    bool hiddenFiles = false, hiddenFolders = false;
};

// Indexed by the value of Search, so the rows must keep the order of that enum. Omitted values are
// false.
const FileWalk::Rules FileWalk::rules[] = {
    {true, false},                            // AllFiles
    {true, false, true, true},                // Pictures
    {false, true, false, false, true, true},  // FolderContent
    {true, false, true, false, true, false},  // FolderTree
    {true, false, true, false, true, true},   // FolderTreeWithHidden
};

namespace {

// Files and folders, sorted by name. Only links need a stat() beyond the directory entry.
std::vector<FileFacts> entriesOf(const QString& folder)
{
    std::vector<FileFacts> entries;
    // A folder that cannot be opened gives an empty list.
    DIR* const open = opendir(QFile::encodeName(folder));
    while (const dirent* const entry = open ? readdir(open) : nullptr) {
        FileFacts facts;
        facts.folder = folder;
        facts.name = QFile::decodeName(entry->d_name);
        facts.isFolder = entry->d_type == DT_DIR;
        facts.isFile = entry->d_type == DT_REG;
        // Links are resolved here, so a link to a folder can count as a folder. DT_UNKNOWN comes
        // from file systems that don't report types.
        if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN)
            readFacts(facts);
        if ((facts.isFolder || facts.isFile) && facts.name != "." && facts.name != "..")
            entries.push_back(facts);
    }
    if (open)
        closedir(open);
    std::sort(entries.begin(), entries.end(), [](const FileFacts& a, const FileFacts& b) {
        const int order = a.name.compare(b.name, Qt::CaseInsensitive);
        // Names that differ only in case fall back to an exact comparison, so "A.txt" always
        // precedes "a.txt".
        return order ? order < 0 : a.name < b.name;
    });
    return entries;
}

}  // namespace

FileWalk::FileWalk(Search search, bool withFacts, const Take& take, const Stop& isStopped)
    : m_rules(rules[int(search)]), m_withFacts(withFacts), m_take(take), m_isStopped(isStopped)
{
}

void FileWalk::add(const QString& path)
{
    FileFacts facts = factsOfName(path);
    readFacts(facts);
    m_sharedFolder.share(facts);
    // Loop detection covers one path at a time, so a folder passed to add() twice is listed twice.
    // Paths given directly also skip isWanted().
    m_entered.clear();
    if (facts.isFolder)
        enter(facts);
    else if (facts.isFile)
        take(facts, m_comments.get(facts.path()));
}

void FileWalk::take(const FileFacts& file, const QString& comment) const
{
    FoundFile item = std::make_unique<ItemData>(file);
    item->comment = comment;
    m_take(std::move(item));
}

void FileWalk::enter(const FileFacts& folder)
{
    struct stat found;
    // stat() follows links, so a link and its target share one (device, inode) pair, and the
    // second visit is skipped. So is a folder whose stat() fails. The root stays "/", while
    // "/home" becomes "/home/".
    if (!stat(QFile::encodeName(folder.path()), &found) &&
        m_entered.insert({found.st_dev, found.st_ino}).second)
        list(folder.path() == "/" ? folder.path() : folder.path() + '/');
}

bool FileWalk::isWanted(const FileFacts& file) const
{
    // With FolderTree, for example, a hidden file passes through hiddenFiles, but a hidden folder
    // fails through hiddenFolders.
    if (file.isHidden() &&
        !(file.isFolder && !m_rules.folderItems ? m_rules.hiddenFolders : m_rules.hiddenFiles))
        return false;
    return file.isFolder || !m_rules.onlyPictures ||
           MySingleton<FileFormat>::instance().format(file.name) == KindPicture;
}

void FileWalk::list(const QString& folder)
{
    folders += folder;
    std::vector<FileFacts> entries = entriesOf(folder);
    Description comments(folder);
    // The stable partition keeps the name order within both groups.
    if (m_rules.filesFirst)
        std::stable_partition(entries.begin(), entries.end(),
                              [](const FileFacts& entry) { return entry.isFile; });
    for (FileFacts& entry : entries) {
        if (m_isStopped())
            return;
        if (!isWanted(entry))
            continue;
        if (entry.isFolder && m_rules.goesDown) {
            enter(entry);
            continue;
        }
        // Links were already read by entriesOf() and need no second read.
        if (m_withFacts && !entry.isRead)
            readFacts(entry);
        take(entry, comments.get(entry.name));
    }
}
