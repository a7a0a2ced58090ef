/*
 * Collects an output and its side files in a private folder, then renames them one by one to their
 * places. begin resolves the target and makes the folder, the writer fills path(), and commit
 * lists what is there, checks for conflicts, moves the files and settles the disk. The folder and
 * its lock outlive a successful commit, so that further outputs to the same place can use them,
 * until discard removes both. m_isPending tells whether there is an output to commit.
 */
#include "libtvk/core/io/safefile.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <vector>

#include "libtvk/api/result.h"
#include "libtvk/core/asciitext.h"
#include "libtvk/core/io/files.h"
#include "libtvk/core/io/writefailure.h"

namespace {

namespace fs = std::filesystem;

// rename() checks only the folder's permissions, so those of the file are checked here. A link is left only
// where it is somebody else's.
bool mayReplace(const fs::path& path)
{
    // A name that does not exist yet counts as replaceable, but after any other failure of lstat
    // the answer is no.
    struct stat facts;
    if (lstat(path.c_str(), &facts))
        return errno == ENOENT;
    return S_ISREG(facts.st_mode) && !access(path.c_str(), W_OK);
}

// Extended attributes: access control lists, and the desktop's tags.
void copyExtendedAttributes(const char* from, const char* to)
{
    const ssize_t size = listxattr(from, nullptr, 0);
    std::vector<char> names(size > 0 ? size_t(size) : 0);
    // The list is a run of null-terminated names. If its size has changed since it was measured,
    // nothing is copied.
    if (names.empty() || listxattr(from, names.data(), names.size()) != size)
        return;
    for (const char* name = names.data(); name < names.data() + size; name += strlen(name) + 1) {
        if (strncmp(name, "user.", 5) && strcmp(name, "system.posix_acl_access"))
            continue;
        const ssize_t length = getxattr(from, name, nullptr, 0);
        std::vector<char> value(length > 0 ? size_t(length) : 0);
        if (getxattr(from, name, value.data(), value.size()) == length)
            setxattr(to, name, value.data(), value.size(), 0);
    }
}

void copyPermissions(const char* from, const char* to)
{
    struct stat facts;
    if (stat(from, &facts))
        return;
    // Setuid, setgid and sticky bits are dropped. When the group cannot be set, its bits become
    // those of others: 0664 turns into 0644, and 0640 into 0600.
    mode_t mode = facts.st_mode & 0777;
    // If the group cannot be preserved, the new group must not inherit the old one's permissions.
    if (chown(to, facts.st_uid, facts.st_gid) && chown(to, uid_t(-1), facts.st_gid))
        mode = (mode & 0707) | (mode & 07) << 3;
    chmod(to, mode);
    copyExtendedAttributes(from, to);
}

bool flushToDisk(const char* path)
{
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    const bool good = !fsync(file);
    close(file);
    return good;
}

short moveToFreeName(const char* from, const char* to)
{
    // The kernel checks and moves in one step, so a file that appears at the last moment is not
    // overwritten.
    if (!renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE))
        return tvkOk;
    // These errors mean that the kernel or the file system does not know the flag. EEXIST goes
    // straight to the end.
    if (errno == EINVAL || errno == ENOSYS) {
        // Fallback for some network file systems: an empty file reserves the name for a moment.
        const int reserved = open(to, O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
        if (reserved >= 0) {
            close(reserved);
            if (!rename(from, to))
                return tvkOk;
            const bool neverReplaces = errno == EEXIST;  // this driver needs no reserved names
            // unlink may change errno, so the reason was read before it.
            unlink(to);
            if (!neverReplaces)
                return tvkCannotCreate;
            if (!rename(from, to))
                return tvkOk;
        }
    }
    return errno == EEXIST ? outputExists : tvkWriteFailure(tvkCannotCreate);
}

// Whether the disk never writes a new name before what was synced under the old one.
bool hasJournal(const std::string& folder)
{
    const long zfs = 0x2fc12fc1;
    struct statfs disk;
    // A disk that cannot be identified counts as one without a journal, which makes settleMoves
    // sync it.
    if (statfs(folder.c_str(), &disk))
        return false;
    for (const long type :
         {long(EXT4_SUPER_MAGIC), long(XFS_SUPER_MAGIC), long(BTRFS_SUPER_MAGIC), long(F2FS_SUPER_MAGIC), zfs,
          long(OVERLAYFS_SUPER_MAGIC), long(NFS_SUPER_MAGIC), long(TMPFS_MAGIC)})
        if (disk.f_type == type)
            return true;
    return false;
}

short moveIntoPlace(const char* from, const char* to, SafeFile::IfExists ifExists, bool toDisk)
{
    const bool replaces = ifExists == SafeFile::Replace && !access(to, F_OK);
    if (replaces && !mayReplace(to))
        return tvkCannotCreate;
    // The permissions are copied before the sync, so that it covers them too, and before the
    // rename, so that the new file never appears with the wrong ones.
    if (replaces)
        copyPermissions(to, from);
    if (toDisk && !flushToDisk(from))
        return tvkWriteFailure(tvkWriteError);
    if (ifExists == SafeFile::Keep)
        return moveToFreeName(from, to);
    return rename(from, to) ? tvkWriteFailure(tvkCannotCreate) : short(tvkOk);
}

// The picture itself is listed last, so that its side files are in place when it appears.
std::vector<fs::path> filesIn(const fs::path& folder, const std::string& picture)
{
    std::vector<fs::path> names;
    std::error_code failure;
    // An error ends the loop like the last file does. An empty list makes commit return
    // tvkCannotCreate.
    for (fs::directory_iterator file(folder, failure), end; file != end; file.increment(failure))
        names.push_back(file->path().filename());
    std::partition(names.begin(), names.end(), [&](const fs::path& name) { return name != picture; });
    return names;
}

// The side files that the output could have but does not have.
std::vector<fs::path> missingSideFiles(const std::vector<fs::path>& names,
                                       const std::vector<std::string>& extensions)
{
    // With only a.png written and .xmp claimed, this gives a.xmp. A name may come up twice, but
    // commit only tests and unlinks it.
    std::vector<fs::path> missing;
    for (const std::string& extension : extensions)
        for (fs::path name : names)
            if (!std::count(names.begin(), names.end(), name.replace_extension(extension)))
                missing.push_back(name);
    return missing;
}

}  // namespace

SafeFile::~SafeFile()
{
    discard();
}

bool SafeFile::begin(const std::string& target)
{
    // A refusal without a failed system call, as for a target that is a folder, would otherwise
    // report an old ENOSPC as a full disk.
    errno = 0;
    OutputPlace place(target);
    // A folder left by a committed output is used again if the new target lies beside the old one.
    // On the first call m_folder is empty, so access fails and discard has nothing to do.
    if (m_isPending || !place.sharesFolderWith(m_place) || access(m_folder.c_str(), W_OK))
        discard();
    // The private folder's path stays valid only with the place that it was made at.
    if (m_folder.empty())
        m_place = std::move(place);
    else
        m_place.name = place.name;

    m_sideExtensions.clear();
    // The target is checked before the folder is made, so a refused one leaves nothing behind. The
    // name is empty for a target that ends with a slash.
    m_isPending = !m_place.name.empty() && mayReplace(m_place.path()) && (!m_folder.empty() || makeFolder());
    m_refusal = m_isPending ? short(tvkOk) : tvkWriteFailure(tvkCannotCreate);
    return m_isPending;
}

bool SafeFile::makeFolder()
{
    tvkRemoveAbandoned(m_place.folder());
    m_folder = tvkMakeNewFolder(m_place.folder() / tvkPrivatePrefix);
    if (m_folder.empty())
        return false;
    m_lock = tvkLockFolder(m_folder);
    return true;
}

std::string SafeFile::path() const
{
    // The file already has its final name here, so side files that the writer derives from it are
    // named correctly too.
    return m_isPending ? m_folder + '/' + m_place.name.native() : std::string();
}

std::vector<std::string> SafeFile::names() const
{
    const std::vector<fs::path> files = filesIn(m_folder, m_place.name);
    return {files.begin(), files.end()};
}

short SafeFile::commit(IfExists ifExists, bool toDisk)
{
    if (!m_isPending)
        return tvkCannotCreate;
    const fs::path from = m_folder, to = m_place.folder();
    const std::vector<fs::path> names = filesIn(from, m_place.name);
    const std::vector<fs::path> stale = missingSideFiles(names, m_sideExtensions);
    const auto exists = [&](const fs::path& name) { return !access((to / name).c_str(), F_OK); };
    const bool isThere = std::any_of(names.begin(), names.end(), exists);
    const bool isTaken = ifExists == Keep && (isThere || std::any_of(stale.begin(), stale.end(), exists));
    // Once the old content is replaced, the new one is the only copy, as it is when the source
    // gets deleted.
    const bool isSynced = toDisk || isThere;
    // Checked first: finding a write-protected file midway would leave the set partly replaced.
    const bool isProtected = ifExists == Replace && names.size() > 1 &&
                             !std::all_of(names.begin(), names.end(), [&](const fs::path& name) {
                                 return mayReplace(m_place.beside(name));
                             });
    // A single protected file is not caught here but by moveIntoPlace, before anything has moved.
    // The loops below rely on tvkOk being zero.
    short result = names.empty() || isProtected ? short(tvkCannotCreate)
                   : isTaken                    ? outputExists
                                                : short(tvkOk);
    for (size_t i = 0; i < names.size() && !result; ++i)
        result =
            moveIntoPlace((from / names[i]).c_str(), m_place.beside(names[i]).c_str(), ifExists, isSynced);
    // Old side files go only after every move has succeeded, so a failed commit does not delete
    // them.
    for (size_t i = 0; i < stale.size() && !result && ifExists == Replace; ++i)
        unlink((to / stale[i]).c_str());

    // The output stays pending here, so that the caller can rename it and commit again.
    if (result == outputExists)
        return result;
    if (result)
        discard();
    else if (isSynced && !settleMoves(to))
        result = tvkWriteError;
    else if (toDisk)
        flushToDisk(to.c_str());  // the new name too
    // The private folder stays for the next begin.
    m_isPending = false;
    return result;
}

std::string SafeFile::replacedFile() const
{
    // The folder's path may be valid only in this process and while m_place lives, so the real one
    // is looked up. The name is not resolved, so the file itself need not exist any more.
    std::error_code failure;
    return fs::canonical(m_place.folder(), failure) / m_place.name;
}

bool SafeFile::prepareToReplace()
{
    // Must run before the old file is moved away. Afterwards commit finds nothing at the target,
    // and so has no permissions to copy and no reason of its own to sync.
    copyPermissions(m_place.path().c_str(), path().c_str());
    return flushToDisk(path().c_str());
}

bool SafeFile::rename(const std::string& target)
{
    std::error_code failure;
    const fs::path place = fs::absolute(target, failure);
    const fs::path folder(m_folder), name = place.filename();
    // Folders are compared as files, not as text, so another spelling of the same folder is
    // accepted.
    if (!m_isPending || !fs::equivalent(place.parent_path(), m_place.folder(), failure))
        return false;
    // Renaming a.png to b.jpg turns a.png into b.jpg, a.xmp into b.xmp and a-1.png into b-1.png.
    // Whether the new names are free is left to commit.
    const std::string oldBase = m_place.name.stem(), newBase = name.stem();
    for (const std::string& file : names()) {
        if (!beginsWith(file, oldBase))
            return false;
        fs::rename(folder / file,
                   folder / (file == m_place.name ? name.native() : newBase + file.substr(oldBase.size())),
                   failure);
        if (failure)
            return false;
    }
    // Changed last, because the loop recognises the picture by its old name.
    m_place.name = name;
    return true;
}

void SafeFile::discard()
{
    std::error_code none;
    // The lock is held until the folder is gone. Resetting the members makes a second call do
    // nothing.
    if (!m_folder.empty())
        fs::remove_all(m_folder, none);
    if (m_lock >= 0)
        close(m_lock);
    m_lock = -1;
    m_folder.clear();
    m_isPending = false;
}

bool settleMoves(const std::string& folder)
{
    if (hasJournal(folder))
        return true;
    // syncfs takes any descriptor on the disk. From fsync only EIO counts as a failure, since some
    // file systems do not support it for folders.
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (file < 0)
        return false;
    // The first reaches everything that the kernel holds, the second also what a driver in user space does.
    const bool good = !syncfs(file) && (!fsync(file) || errno != EIO);
    close(file);
    return good;
}
