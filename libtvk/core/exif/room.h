// Compacting an EXIF block after parts have been removed.
#pragma once

#include <vector>

#include "libtvk/core/exif/walk.h"

// Reclaims the space of data that a change leaves unreferenced:
//
//     ExifRoom room(block);
//     ... take entries out of the directories, or offsets that lead to directories ...
//     room.close(entry);
//
// That data is overwritten with zeros, so that it cannot be recovered from the file. Then the data after it
// moves up, and the entry becomes shorter.
//
// Offsets inside a maker note count from the start of the block, in proprietary ways. So a maker note stays
// in place, with everything before it; only the data after it moves. The same holds for unreferenced bytes,
// since something unknown may point to them.
class ExifRoom {
public:
    explicit ExifRoom(const ExifBlock& block);
    void close(_tvk_metadatentry* entry);

private:
    std::vector<unsigned char> m_use;  // of each byte of the TIFF structure
};

// Ends the block behind the last byte that its directories refer to.
void exifCutRest(_tvk_metadatentry* entry);
