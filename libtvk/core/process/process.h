// Starting external programs; all code in the library goes through this.
#pragma once

#include <sys/stat.h>
#include <sys/types.h>

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// The file descriptor under which the program gets the picture.
const int tvkPictureHandle = 3;

// The time limit for one picture.
const int tvkLongestSeconds = 300;

inline int64_t tvkBytesOnDisk(const struct stat& facts)
{
    const int blockSize = 512;
    return int64_t(facts.st_blocks) * blockSize;
}

struct ProcessRequest {
    std::string path;
    std::vector<std::string> arguments;
    std::vector<std::string> variables;  // NAME=VALUE, overriding the inherited environment
    std::string folder;                  // its working folder, which is writable; empty for none
    FILE* picture = nullptr;
    std::vector<std::string> readable;  // further files and folders
    int output = -1;                    // descriptor for its standard output; by default discarded
    int seconds = 0;                    // of processor time; 0 for any
    int64_t memory = 0;                 // 0 for any
};

// A sandboxed child process, which can reach only the user's files named in the request. It is killed, with
// all its children, when the object is destroyed or this program dies.
class Process {
public:
    explicit Process(const ProcessRequest& request);
    ~Process() { end(); }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    // Waits for at most this long.
    bool hasEnded(int milliseconds) const;
    // On the disk, in files that it has deleted but keeps open.
    int64_t hiddenBytes() const;
    // Returns its exit status; -1 if it crashed, was still running or could not be started.
    int end();

private:
    pid_t m_number = 0;
    int m_watch = -1;  // becomes readable when it exits
    pid_t m_guard = 0;
    int m_life = -1;  // that the guard waits to see closed
};
