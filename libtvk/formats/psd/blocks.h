// The blocks that follow a document's layers. TIFF files of paint programs have the same in a tag of their
// own.
#pragma once

#include "libtvk/core/beside/beside.h"

struct PsdBlock {
    uint32_t key;
    int64_t place, size;  // of its data

    // The number of layers in it; negative when the merged picture has transparency. 0 for other blocks.
    int layers(FileBytes& file) const;
    // Whether there are notes of the document's readers, or the files that were placed in it.
    bool holdsOthers(FileBytes& file) const;
};

class PsdBlocks {
public:
    // `large` documents have longer sizes.
    PsdBlocks(FileBytes& file, int64_t start, int64_t end, bool large)
        : m_file(file), m_at(start), m_end(end), m_large(large)
    {
    }
    bool next(PsdBlock* block);  // false behind the last

private:
    FileBytes& m_file;
    int64_t m_at, m_end;
    bool m_large;
};
