// Fax encoder (ITU-T T.4 and T.6), for the formats that use this compression.
#pragma once

#include "libtvk/core/io/bitwriter.h"
#include "libtvk/formats/fax/fax.h"

// For each strip or picture, call Fax3Encode for every row, then Fax3PostEncode.
class Fax3Encoder {
public:
    // options: FaxOptions.
    Fax3Encoder(FaxCompression compression, int options, int width);

    // A set bit is black, unlike in the rows of the pipeline. Bits after the last pixel are ignored.
    void Fax3Encode(const unsigned char* row);
    void Fax3PostEncode();
    // The output so far; the caller empties it.
    ByteWriter& bytes() { return m_out.bytes(); }

private:
    void findChanges(const unsigned char* row);
    void codeRuns();
    void codeDifferences();
    void putRun(int pixels, bool black);

    const bool m_isGroup4, m_twoDimensional;
    const int m_width;
    int m_rows = 0;
    // The positions of the colour changes, the first being to black, followed by the width as a sentinel.
    std::vector<int> m_changes, m_changesAbove;
    BitWriter m_out;
};
