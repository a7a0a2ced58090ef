// Which of a file's channels are its picture. Programs put many things beside it, or only layers: the
// channels are named after them, as in "Shadow.R".
#pragma once

#include <array>
#include <memory>
#include <string>

#include "libtvk/formats-outside/openexr/header.h"

struct ExrLayer {
    struct Channel {
        size_t index;      // in the part
        const char* name;  // under which the library reads it: A, B, BY, G, R, RY or Y
    };

    size_t part = 0;
    std::vector<Channel> channels;             // in the order of the file
    std::array<int, 4> places = {0, 1, 2, 3};  // of red, green, blue and alpha in the library's pixels
    bool hasAlpha = false;
    bool isXyz = false;      // CIE XYZ in place of red, green and blue
    bool needsCopy = false;  // the library finds only the names above, in the first part
};

// The picture, or the first layer that is one. Without channels if there is none.
ExrLayer exrChooseLayer(const ExrHeader& header);

// Whether the file has more than this layer. A picture's own depth is not counted.
bool exrHoldsMore(const ExrHeader& header, const ExrLayer& layer);

// A file in memory that has the layer's part alone, and the names that the library reads.
class ExrCopy {
public:
    ExrCopy(_tvk_iostream_* stream, const ExrHeader& header, const ExrLayer& layer);

    // For as long as the copy lives. Empty if the file is damaged, or larger than the memory.
    const char* path() const { return m_path.c_str(); }

private:
    std::unique_ptr<FILE, int (*)(FILE*)> m_file;
    std::string m_path;
};
