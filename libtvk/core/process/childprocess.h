#pragma once

#include <functional>
#include <optional>

#include "libtvk/core/process/process.h"

// A program of the plug-in folder that does the work of a codec which damaged files can crash. It finds
// the file open as tvkPictureHandle, and what it writes is read here.
class ChildProcess {
public:
    ChildProcess(const char* program, const std::vector<std::string>& arguments, FILE* picture);

    // The next bytes that it has written. False when it has ended before, when it takes longer than five
    // minutes in all, or when mustStop() says so.
    bool read(void* data, size_t size, const std::function<bool()>& mustStop);

private:
    struct Handle {
        int number = -1;
        ~Handle();
    };

    bool waitForData(const std::function<bool()>& mustStop);

    std::optional<Process> m_process;
    Handle m_pipe;
    int m_stepsLeft;
};
