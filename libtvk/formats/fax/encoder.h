// Writes rows as fax machines do (ITU-T T.4 and T.6), for the formats that hold such pictures.
#pragma once

#include "libtvk/core/io/bitwriter.h"
#include "libtvk/formats/fax/fax.h"

// One strip or picture after the other: its rows, then Fax3PostEncode.
class Fax3Encoder {
public:
    // options: FaxOptions.
    Fax3Encoder(FaxCompression compression, int options, int width);

    // A set bit is black, unlike in the rows of the pipeline. What follows the last pixel does not count.
    void Fax3Encode(const unsigned char* row);
    void Fax3PostEncode();
    // What is coded so far; the caller empties it.
    ByteWriter& bytes() { return m_out.bytes(); }

private:
    void findChanges(const unsigned char* row);
    void codeRuns();
    void codeDifferences();
    void putRun(int pixels, bool black);

    const bool m_isGroup4, m_twoDimensional;
    const int m_width;
    int m_rows = 0;
    // Where the colour changes, the first time to black, and then the width a few times.
    std::vector<int> m_changes, m_changesAbove;
    BitWriter m_out;
};
