// A file that never reaches a disk.
#pragma once

#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <string>

class MemoryFile {
public:
    explicit MemoryFile(const std::string& content = {}) : m_handle(memfd_create("test", 0))
    {
        write(content);
    }
    ~MemoryFile() { close(m_handle); }
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;

    // A path without an extension, for everything that opens files by name.
    std::string path() const { return "/proc/self/fd/" + std::to_string(m_handle); }

    void write(const std::string& content)
    {
        if (ftruncate(m_handle, 0) ||
            pwrite(m_handle, content.data(), content.size(), 0) != ssize_t(content.size()))
            abort();
    }

    std::string read() const
    {
        std::string content(size_t(lseek(m_handle, 0, SEEK_END)), '\0');
        if (pread(m_handle, &content[0], content.size(), 0) != ssize_t(content.size()))
            abort();
        return content;
    }

private:
    int m_handle;
};
