// Simulates a full disk: while this object exists, the process cannot grow any file beyond the given size.
#pragma once

#include <sys/resource.h>

#include <csignal>

class FullDisk {
public:
    explicit FullDisk(rlim_t size) : m_usualHandler(signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &m_usual);
        const rlimit full = {size, m_usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_usual);
        signal(SIGXFSZ, m_usualHandler);
    }

private:
    rlimit m_usual;
    const sighandler_t m_usualHandler;
};
