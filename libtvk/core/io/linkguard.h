// Keeps a thread from following other people's links. That matters where files are converted unseen that
// others may put into a folder: a link in their way would lead to private pictures, or have them overwritten.
#pragma once

#include <string>
#include <utility>
#include <vector>

class LinkGuard {
public:
    // Each folder as its files are named, and as it was found, without links. Both end with "/".
    typedef std::vector<std::pair<std::string, std::string>> Folders;

    // For this thread, until destroyed. Files in the folders are then opened, and outputs put there, by a
    // HeldPath.
    explicit LinkGuard(Folders folders);
    ~LinkGuard();
    LinkGuard(const LinkGuard&) = delete;
    LinkGuard& operator=(const LinkGuard&) = delete;

    // Where the file was found. Empty for one that nobody else can have swapped.
    static std::string placeOf(const std::string& path);

private:
    const Folders m_folders;
    const LinkGuard* const m_outer;
};
