/*
 * Walks an absolute path from the root one level at a time, holding a descriptor of the folder
 * reached so far. The kernel follows no links here: a link that may be followed is replaced by the
 * levels of its target, which are walked next. The result is the last folder and a name in it that
 * need not exist. On failure the descriptor is -1.
 */
#include "libtvk/core/io/heldpath.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <deque>
#include <filesystem>

namespace {

const int mostLinks = 40;  // the kernel's limit

// The last name's levels come first in what is left to walk.
void putBefore(std::deque<std::string>& levels, const std::filesystem::path& path)
{
    // place moves on behind each inserted level: a target a/b before a waiting c gives a, b, c.
    auto place = levels.begin();
    for (const std::filesystem::path& level : path.relative_path())
        if (!level.empty() && level != ".")
            place = levels.insert(place, level) + 1;
}

// Empty for what is no link, or one of somebody else.
std::string trustedTarget(int file)
{
    struct stat facts;
    char target[PATH_MAX];
    if (fstat(file, &facts) || !S_ISLNK(facts.st_mode) || (facts.st_uid != geteuid() && facts.st_uid != 0))
        return {};
    // Reads the link through the descriptor that was just checked, not by its name, which could
    // mean another file by now. A target that fills the buffer may be cut off and counts as none.
    const ssize_t length = readlinkat(file, "", target, sizeof target);
    return length > 0 && length < ssize_t(sizeof target) ? std::string(target, size_t(length))
                                                         : std::string();
}

void replace(int& file, int other)
{
    close(file);
    file = other;
}

}  // namespace

HeldPath::HeldPath(const std::string& path, Links links) : m_folder(open("/", O_PATH | O_CLOEXEC))
{
    std::deque<std::string> levels;
    putBefore(levels, path);
    int linksLeft = links == FollowNone ? 0 : mostLinks;
    bool isFollowing = links == FollowAll;
    while (isValid() && !levels.empty()) {
        m_name = levels.front();
        levels.pop_front();
        const bool isLast = levels.empty();
        // With FollowFromFile this turns true at the last name and stays so, because the target of
        // that link may lead through further links.
        isFollowing = isFollowing || isLast;
        const int flags = O_PATH | O_NOFOLLOW | O_CLOEXEC;
        // As a folder first: only that wakes network drives that are mounted on demand.
        int next = isLast ? -1 : openat(m_folder, m_name.c_str(), flags | O_DIRECTORY);
        if (next < 0)
            next = openat(m_folder, m_name.c_str(), flags);
        const std::string target = isFollowing && linksLeft > 0 ? trustedTarget(next) : std::string();
        if (!target.empty()) {
            --linksLeft;
            close(next);
            putBefore(levels, target);
            // A relative target goes on from the folder that holds the link, which is still open.
            if (target[0] == '/')
                replace(m_folder, open("/", O_PATH | O_CLOEXEC));
        } else if (isLast) {
            close(next);
        } else {
            replace(m_folder, next);
        }
    }
    struct stat facts;
    // A link that was not followed, or a plain file, can still be held as the folder here, since
    // failing to open the last name is no error. The path "/" has no last name and is refused as
    // well.
    if (isValid() && (m_name.empty() || fstat(m_folder, &facts) || !S_ISDIR(facts.st_mode)))
        replace(m_folder, -1);
}

HeldPath::~HeldPath()
{
    if (isValid())
        close(m_folder);
}

std::string HeldPath::folderPath() const
{
    return isValid() ? "/proc/self/fd/" + std::to_string(m_folder) : std::string();
}

bool HeldPath::isBeside(const HeldPath& other) const
{
    struct stat own, others;
    return !fstat(m_folder, &own) && !fstat(other.m_folder, &others) && own.st_dev == others.st_dev &&
           own.st_ino == others.st_ino;
}
