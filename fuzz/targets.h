// What a hostile input is put through. Each has a name, FORMAT.EXTENSION, and a corpus of that name.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "libtvk/api/metadata.h"

// Options follow from the bytes, so that a file alone repeats what it has brought about.
class Choices {
public:
    explicit Choices(std::string_view input) : m_state(std::hash<std::string_view>()(input)) {}

    int below(int count)
    {
        m_state = m_state * 6364136223846793005 + 1;  // a linear congruential generator
        return int((m_state >> 33) % unsigned(count));
    }
    bool oneIn(int count) { return below(count) == 0; }

private:
    uint64_t m_state;
};

// Beside the formats' names there are "edit", with "jpg", "png" or "tif"; "outline.svg", for what is read of
// a drawing before an external program gets it; and "block" with one of these.
struct BlockKind {
    const char* extension;
    tvkMetadataType type;
};
inline constexpr BlockKind blockKinds[] = {
    {"exif", tvkMetaExif}, {"iptc", tvkMetaIptc}, {"xmp", tvkMetaXmp}, {"icc", tvkMetaIcc}};

void tryReader(const char* path, int format, Choices& choices);
void tryJpegEditors(const char* path, Choices& choices);
void tryPngEditors(const char* path, Choices& choices);
void tryTiffEditor(const char* path, Choices& choices);
// A picture with this block is converted, and saved at the path.
void tryBlock(std::string_view block, int type, const char* path, Choices& choices);

// Adds the files in and below the folders to the corpora that they suit.
void seedCorpora(const std::filesystem::path& corpora, const std::vector<std::string>& folders);
