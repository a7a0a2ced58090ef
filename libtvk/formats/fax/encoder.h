// Writes rows as fax machines do (ITU-T T.4 and T.6), for the formats that hold such pictures.
#pragma once

#include "libtvk/core/io/bitwriter.h"
#include "libtvk/formats/fax/fax.h"

// One strip or picture after the other: its rows, then finish().
class Fax3Encoder {
public:
    // options: bit 0 lets rows of Group 3 refer to the row before.
    Fax3Encoder(FaxCompression compression, int options, int width);

    // A set bit is black, unlike in the rows of the pipeline. What follows the last pixel does not count.
    void add(const unsigned char* row);
    void finish();
    // What is coded so far; the caller empties it.
    ByteWriter& bytes() { return out_.bytes(); }

private:
    void findChanges(const unsigned char* row);
    void codeRuns();
    void codeDifferences();
    void putRun(int pixels, bool black);

    const bool isGroup4_, twoDimensional_;
    const int width_;
    int rows_ = 0;
    // Where the colour changes, the first time to black, and then the width a few times.
    std::vector<int> changes_, changesAbove_;
    BitWriter out_;
};
