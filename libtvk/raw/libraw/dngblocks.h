// The strips or tiles in which a DNG file keeps its sensor data. LibRaw tells only of several tiles; all else
// it takes for whole rows that follow each other, which gives a scrambled picture when they don't.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

class LibRawSource;
struct RAW;

class DngBlocks {
public:
    // For every field of the file. The source stands at its value, and is left there.
    void note(int directory, int tag, int type, int count, bool bigEndian, LibRawSource& source);

    // Some picture of the file keeps its colours apart.
    bool hasPlanes() const;
    // Describes the blocks as tiles where they are not whole rows in sequence, or takes the decoder away
    // where that cannot be done. False when LibRaw itself would misread them.
    bool describe(RAW& raw) const;

private:
    struct Directory {
        std::vector<uint32_t> offsets;
        int64_t offsetsPlace = 0;
        bool hasLongOffsets = false, hasPlanes = false, hasFloats = false;
        uint32_t tileWidth = 0;  // 0 for strips
        uint32_t blockRows = UINT32_MAX;

        bool isRowsInSequence(const RAW& raw) const;
    };

    std::map<int, Directory> m_directories;
};
