// Simulates a file on an unresponsive disk, using a file lease.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <QFile>
#include <csignal>
#include <utility>

// Opening the file blocks until this is released, or until the kernel breaks the lease (usually after 45 s).
class Hold {
public:
    explicit Hold(const QString& path) : m_file(open(QFile::encodeName(path), O_RDONLY | O_CLOEXEC))
    {
        signal(SIGIO, SIG_IGN);  // sent when someone tries to open the file
        m_isHeld = !fcntl(m_file, F_SETLEASE, F_WRLCK);
    }
    ~Hold() { release(); }

    void release() { close(std::exchange(m_file, -1)); }
    bool isHeld() const { return m_isHeld; }
    bool isAwaited() const { return fcntl(m_file, F_GETLEASE) != F_WRLCK; }

private:
    int m_file;
    bool m_isHeld;
};
