#pragma once

#include <functional>
#include <optional>

#include "libtvk/core/process/process.h"

// Runs a helper program from the plug-in folder, for a codec that damaged files can crash. The helper gets
// the file as descriptor tvkPictureHandle, and its output is read here.
class ChildProcess {
public:
    ChildProcess(const char* program, const std::vector<std::string>& arguments, FILE* picture);

    // Reads the next bytes of its output. False if it exits first, if it takes longer than five minutes in
    // total, or if mustStop() returns true.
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
