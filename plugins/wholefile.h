// Files as the plug-ins read and write them.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <new>
#include <vector>

// Empty when it cannot be read or does not fit into memory.
inline std::vector<uint8_t> readWholeFile(const char* path)
{
    const off_t largest = off_t(1) << 31;
    std::vector<uint8_t> bytes;
    FILE* const file = fopen(path, "rbe");
    if (!file)
        return bytes;
    struct stat facts;
    try {
        if (!fstat(fileno(file), &facts) && facts.st_size > 0 && facts.st_size <= largest) {
            bytes.resize(size_t(facts.st_size));
            bytes.resize(fread(bytes.data(), 1, bytes.size(), file));
        }
    } catch (const std::bad_alloc&) {
        bytes.clear();
    }
    fclose(file);
    return bytes;
}

inline bool writeWholeFile(const char* path, const void* data, size_t size)
{
    FILE* const file = fopen(path, "wbe");
    if (!file)
        return false;
    const bool written = fwrite(data, 1, size, file) == size;
    return !fclose(file) && written;
}
