// Files on disk, for tests that need names or other programs.
#pragma once

#include <string>

// Both fail the test on an I/O error.
std::string readFile(const std::string& path);
void writeFile(const std::string& path, const std::string& content);

// Deletes itself and its contents. Unlike the library's temporary folder, it survives tvkExitLibrary.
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
