// A file on a disk that does not answer.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <QFile>
#include <csignal>
#include <utility>

// Whoever opens the file waits until this goes, or the system loses its patience: after 45 seconds as a rule.
class Hold {
public:
    explicit Hold(const QString& path) : m_file(open(QFile::encodeName(path), O_RDONLY | O_CLOEXEC))
    {
        signal(SIGIO, SIG_IGN);  // tells of those who wait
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
