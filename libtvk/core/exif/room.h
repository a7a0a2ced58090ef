// The room inside an EXIF block.
#pragma once

#include <vector>

#include "libtvk/core/exif/walk.h"

// Gives back the room of what a change cuts off from the directories:
//
//     ExifRoom room(block);
//     ... take entries out of the directories, or offsets that lead to directories ...
//     room.close(entry);
//
// What was cut off is overwritten with zeros, so that nobody finds it in the file. Then the parts behind it
// move up, and the entry becomes shorter.
//
// Makers count the offsets inside a maker note from the block's start, in ways that only they know. So a
// maker note keeps its place, together with all that stands before it; only the parts behind it move. The
// same holds for bytes that no directory accounts for, since something unknown may lead to them.
class ExifRoom {
public:
    explicit ExifRoom(const ExifBlock& block);
    void close(_tvk_metadatentry* entry);

private:
    std::vector<unsigned char> m_use;  // of each byte of the TIFF structure
};
