// The one way to start another program.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// Where the program finds the picture open.
const int tvkPictureHandle = 3;

// What one picture may take.
const int tvkLongestSeconds = 300;

struct ProcessRequest {
    std::string path;
    std::vector<std::string> arguments;
    std::vector<std::string> variables;  // NAME=VALUE, in place of those of this program
    std::string folder;                  // that it runs in and may write to; empty for none
    FILE* picture = nullptr;
    std::vector<std::string> readable;  // further files and folders
    int output = -1;                    // takes its standard output, which else is lost
    int seconds = 0;                    // of processor time; 0 for any
    int64_t memory = 0;                 // 0 for any
};

// Of the user's files it reaches only those of the request. It ends with the object, and with all that it has
// started itself; also when this program is killed.
class Process {
public:
    explicit Process(const ProcessRequest& request);
    ~Process() { end(); }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    // Waits for so long at most.
    bool hasEnded(int milliseconds) const;
    // Its exit status; -1 when it has crashed, was still at work or could not be started.
    int end();

private:
    pid_t m_number = 0;
    int m_watch = -1;  // becomes readable at its end
};
