#pragma once

#include <sys/types.h>

#include <cstdio>
#include <functional>
#include <string>
#include <vector>

// A program of the plug-in folder that does the work of a codec which damaged files can crash. It gets the
// file on its standard input, and what it writes is read here.
class ChildProcess {
public:
    ChildProcess(const char* program, const std::vector<std::string>& arguments, FILE* input);
    ~ChildProcess();  // ends it, wherever it is
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    // The next bytes that it has written. False when it has ended before, when it takes longer than five
    // minutes in all, or when mustStop() says so.
    bool read(void* data, size_t size, const std::function<bool()>& mustStop);

private:
    bool waitForData(const std::function<bool()>& mustStop);

    pid_t process_ = 0;
    int pipe_ = -1;
    int stepsLeft_;
};
