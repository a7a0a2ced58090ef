// Loads files the way a user does: by name, with the library detecting the format.
#pragma once

#include <deque>
#include <string>

#include "libtvk/api/fileinfo.h"
#include "tests/support/files.h"
#include "tests/support/memoryfile.h"
#include "tests/support/picture.h"

// The flags with which "Delete original" leaves the source alone.
const uint32_t keepingFlags =
    tvkPicturePreview | tvkPictureIncomplete | tvkPictureHoldsMore | tvkPictureFiner;

// A folder of links to files in memory.
class Folder {
public:
    MemoryFile& add(const std::string& name, const std::string& content = {});
    std::string path(const std::string& name) const { return m_folder.file(name); }

private:
    TemporaryFolder m_folder;
    std::deque<MemoryFile> m_files;
};

// Like the program, keeps whatever could be read from a damaged file.
struct Loaded {
    explicit Loaded(const std::string& path, int page = 0, int onlyFormat = -1);

    short result;
    Picture picture;
    int formatIndex;
    std::string format, errorText;
    uint32_t flags;  // only the bits in keepingFlags
    int pages;
};

// For tests of single files.
Loaded loadedAs(const std::string& name, const std::string& content, int page = 0);
