#pragma once

#include "libtvk/formats/fax/fax.h"

struct FaxCoding {
    FaxCompression compression;
    FaxFillOrder order = FaxMsbFirst;
    int options = 0;  // FaxOptions
};

enum class FaxRow {
    Whole,
    Empty,    // Group 3: one end-of-line code follows another, as they do at the end of a page
    Damaged,  // white from its first bad code on, or preceded by stray codes
    Cut,      // the data end in it
    None,     // Group 3: the data end before it
};

// Decodes row by row and reports the state of each, for files that do not say where their page ends.
class FaxRowReader {
public:
    // Copies the data. Throws std::bad_alloc.
    FaxRowReader(const uint8_t* data, size_t size, FaxCoding coding, int width);
    ~FaxRowReader() { Fax3Free(&m_state); }
    FaxRowReader(const FaxRowReader&) = delete;
    FaxRowReader& operator=(const FaxRowReader&) = delete;

    size_t rowBytes() const { return size_t(m_state.RowBytes); }
    // Always fills the row; what is not known is white.
    FaxRow next(uint8_t* row);
    int64_t bytesUsed() const;

private:
    FAX3_STATE m_state = {};
};
