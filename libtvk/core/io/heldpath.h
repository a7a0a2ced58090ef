// A path that nobody can turn elsewhere while it is used: its folder stays the same one, whatever becomes of
// the names that led there. For files in folders that others may write to.
#pragma once

#include <string>

class HeldPath {
public:
    // Those of the user and of the system; other people's are never followed. A last name that is such a link
    // stands for the link itself.
    enum Links { FollowNone, FollowFromFile, FollowAll };
    // The path must be absolute.
    HeldPath(const std::string& path, Links links);
    ~HeldPath();
    HeldPath(const HeldPath&) = delete;
    HeldPath& operator=(const HeldPath&) = delete;

    bool isValid() const { return m_folder >= 0; }
    int folder() const { return m_folder; }  // a file descriptor
    const std::string& name() const { return m_name; }
    // For functions that take a path, in this process. Empty if the folder can't be reached.
    std::string folderPath() const;
    std::string path() const { return isValid() ? folderPath() + '/' + m_name : std::string(); }

    bool isBeside(const HeldPath& other) const;

private:
    int m_folder;
    std::string m_name;
};
