// What another program may do with files. It reads pictures that anybody may have made, and its own guards
// have failed before: so the kernel keeps it from the user's files (Landlock, from Linux 5.13 on).
#pragma once

#include <cstdint>
#include <string>

class Confinement {
public:
    // To begin with, it may read what programs need to run: the system's folders, and fonts.
    Confinement();
    ~Confinement();
    Confinement(const Confinement&) = delete;
    Confinement& operator=(const Confinement&) = delete;

    // A file, or a folder with all below it. What does not exist is passed over.
    void allowReading(const std::string& path) const;
    void allowReading(int openFile) const;
    void allowWriting(const std::string& path) const;

    // For the new process, which never gets out again. Nothing but system calls. A kernel that cannot confine
    // it is no failure.
    bool enter() const;

private:
    void allow(const std::string& path, uint64_t rights) const;
    void allow(int openFile, uint64_t rights) const;

    uint64_t m_known = 0;  // rights that this kernel can withhold
    int m_rules = -1;
};

// Whether this kernel can.
bool tvkCanConfine();
