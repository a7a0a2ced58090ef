// The strips or tiles in which a DNG file keeps its sensor data, and their levels. LibRaw reports the layout
// only if there are several tiles; otherwise it assumes contiguous whole rows, and scrambles the picture if
// they are not. Of lossy files it subtracts the black level after the tone curves, to which it does not
// belong.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "libtvk/raw/raw.h"

class LibRawSource;

class DngBlocks {
public:
    // Call for every TIFF field of the file. The source must be positioned at the field's value, and is left
    // there.
    void note(int directory, int tag, int type, int count, bool bigEndian, LibRawSource& source);

    // True if any picture in the file has separate colour planes.
    bool hasPlanes() const;
    // If the blocks are not contiguous whole rows, describes them in `raw` as tiles, or clears raw_decoder if
    // that is impossible. Returns false if LibRaw itself would misread them.
    bool describe(RAW& raw) const;

private:
    struct Directory {
        std::vector<uint32_t> offsets;
        int64_t offsetsPlace = 0;
        bool hasLongOffsets = false, hasPlanes = false, hasFloats = false, isInterleaved = false;
        bool hasMaps = false, hasOtherOpcodes = false;
        uint32_t tileWidth = 0;  // 0 for strips
        uint32_t blockRows = UINT32_MAX;
        RAW::DngLevels levels;

        bool isRowsInSequence(const RAW& raw) const;
    };

    std::map<int, Directory> m_directories;
};
