// External programs that read or write some formats for this library.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "libtvk/core/io/stream.h"
#include "libtvk/core/process/process.h"

// A temporary folder for the files exchanged with a program. The destructor deletes them.
class ExchangeFolder {
public:
    ExchangeFolder();
    ~ExchangeFolder();
    ExchangeFolder(const ExchangeFolder&) = delete;
    ExchangeFolder& operator=(const ExchangeFolder&) = delete;

    const std::string& path() const { return m_path; }
    std::string file(const char* name) const { return m_path + '/' + name; }
    // For reading. Null when the program has left no such file.
    OwnedStream open(const char* name) const;
    bool write(const char* name, const void* data, size_t size) const;

    struct Content {
        int files = 0;
        int64_t bytes = 0;  // on the disk
    };
    Content content() const;

private:
    std::string m_path;
};

class Program {
public:
    // Looks for it in the plug-in folder, then in the PATH, unless the name is an absolute path.
    explicit Program(const char* name);

    bool exists() const { return !m_request.path.empty(); }

    // Grants read access; the program can read no other user files. Returns the path to pass as an argument.
    std::string letRead(_tvk_iostream_* picture);
    void letRead(const std::string& path) { m_request.readable.push_back(path); }
    // Instead of the usual 4 GiB.
    void limitMemory(int64_t bytes) { m_request.memory = bytes; }
    // Arguments that come before those of every run.
    void beginWith(const std::vector<std::string>& arguments) { m_request.arguments = arguments; }
    void setVariable(const std::string& name, const std::string& value)
    {
        m_request.variables.push_back(name + '=' + value);
    }

    // Runs the program in the folder, the only place where it can write, and waits. Returns tvkOk if it
    // reports success, tvkCorrupt if it reports failure, tvkStopped if mustStop ended it, and tvkCodecFailed
    // if it crashed, timed out or filled the folder; its output may still be usable. Without a time limit
    // (seconds 0) there is no memory limit either.
    short run(const std::vector<std::string>& arguments, const ExchangeFolder& folder,
              const std::function<bool()>& mustStop, int seconds = tvkLongestSeconds) const;

private:
    ProcessRequest m_request;
};
