// Other programs, which read or write some formats for this library.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "libtvk/core/io/stream.h"
#include "libtvk/core/process/process.h"

// What is exchanged with a program. All files in the folder go with the object.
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

private:
    std::string m_path;
};

class Program {
public:
    // Looks for it in the plug-in folder, then in the PATH, unless the name is an absolute path.
    explicit Program(const char* name);

    bool exists() const { return !m_request.path.empty(); }

    // Of the user's files it can read only these. The result is the picture's path for the arguments.
    std::string letRead(_tvk_iostream_* picture);
    void letRead(const std::string& path) { m_request.readable.push_back(path); }
    // Arguments that come before those of every run.
    void beginWith(const std::vector<std::string>& arguments) { m_request.arguments = arguments; }
    void setVariable(const std::string& name, const std::string& value)
    {
        m_request.variables.push_back(name + '=' + value);
    }

    // Starts it in the folder, the only place that it can write to, and waits. tvkOk when it says that all
    // went well, tvkCorrupt when it says otherwise, tvkStopped when mustStop ended it, and tvkCodecFailed
    // when it has crashed or taken too long; what it has written may still be of use. Without a time limit
    // (seconds 0) it may take as much memory as it likes.
    short run(const std::vector<std::string>& arguments, const ExchangeFolder& folder,
              const std::function<bool()>& mustStop, int seconds = tvkLongestSeconds) const;

private:
    ProcessRequest m_request;
};
