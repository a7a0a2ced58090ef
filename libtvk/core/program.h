// Other programs, which read or write some formats for this library.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "stream.h"

// What is exchanged with a program. All files in the folder go with the object.
class ExchangeFolder {
public:
    ExchangeFolder();
    ~ExchangeFolder();
    ExchangeFolder(const ExchangeFolder&) = delete;
    ExchangeFolder& operator=(const ExchangeFolder&) = delete;

    const std::string& path() const { return path_; }
    std::string file(const char* name) const { return path_ + '/' + name; }
    // For reading. Null when the program has left no such file.
    OwnedStream open(const char* name) const;

private:
    std::string path_;
};

class Program {
public:
    // Looks for it in the plug-in folder, then in the PATH.
    explicit Program(const char* name);

    bool exists() const { return !path_.empty(); }

    // Starts it in the folder, where its own temporary files go too, and waits. tvkOk when it says that all
    // went well, tvkStopped when mustStop did, else tvkCodecFailed; what it has written may still be of use.
    // Without a time limit (seconds 0) it may take as much memory as it likes.
    short run(const std::vector<std::string>& arguments, const ExchangeFolder& folder,
              const std::function<bool()>& mustStop, int seconds = 300) const;

private:
    std::string path_;
};

// The path as other programs understand it, wherever they run. It begins with "/", so none takes it for an
// option.
std::string tvkAbsolutePath(const char* path);
