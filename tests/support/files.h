// Files on disk, for tests that need names or other programs.
#pragma once

#include <string>

// Both make the test fail when they cannot do their work.
std::string readFile(const std::string& path);
void writeFile(const std::string& path, const std::string& content);

// Is removed with all that it holds. Unlike the library's own temporary folder, it survives tvkExitLibrary.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& path() const { return m_path; }
    std::string file(const std::string& name) const { return m_path + '/' + name; }

private:
    std::string m_path;
};
