// A file-system sandbox for external programs (Landlock, from Linux 5.13 on). They parse untrusted pictures,
// and their own safeguards have failed before, so the kernel keeps them away from the user's files.
#pragma once

#include <cstdint>
#include <string>

class Confinement {
public:
    // Initially allows reading only what programs need to run: the system folders and fonts.
    Confinement();
    ~Confinement();
    Confinement(const Confinement&) = delete;
    Confinement& operator=(const Confinement&) = delete;

    // A file, or a folder with everything below it. Paths that do not exist are ignored.
    void allowReading(const std::string& path) const;
    void allowReading(int openFile) const;
    void allowWriting(const std::string& path) const;
    // Also to move files between the folders below it. Not for external programs.
    void allowMoving(const std::string& path) const;

    // Called in the child process; irreversible. Makes only system calls. A kernel without Landlock does not
    // count as a failure.
    bool enter() const;

private:
    void allow(const std::string& path, uint64_t rights) const;
    void allow(int openFile, uint64_t rights) const;

    uint64_t m_known = 0;  // rights that this kernel can withhold
    int m_rules = -1;
};

// Whether this kernel supports Landlock.
bool tvkCanConfine();
