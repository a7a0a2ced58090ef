// How the bytes of a lossy DNG file become linear levels: through the linearization table, black and white,
// and the curves of the opcode list, in this order.
#pragma once

#include <functional>
#include <vector>

#include "libtvk/raw/raw.h"

// Opcodes that map levels to others.
enum DngOpcode { DngMapTable = 7, DngMapPolynomial = 8 };

class DngTones {
public:
    typedef std::array<uint16_t, 256> Curve;

    // Reads the file's fields, and sets the levels in `raw` to those of the result: black is 0, white 65535.
    explicit DngTones(RAW& raw);

    // The levels of all bytes, for each sample of a pixel. Null if they depend on the place in the picture.
    const Curve* curves() const { return m_curves.empty() ? nullptr : m_curves.data(); }
    // Row and column count from the corner of the visible area.
    uint16_t level(int byte, int row, int col, int sample) const;

private:
    typedef std::vector<double> Numbers;
    typedef std::function<double(double)> Tone;  // from 0 to 1 on both sides

    void readBlack(RAW& raw);
    void readWhite(RAW& raw);
    void readOpcodes(RAW& raw);
    void assumeSrgb(RAW& raw);
    double patternBlack(int place, int sample) const;

    const int m_samples;  // of a pixel
    Curve m_linear;
    int m_patternRows = 1, m_patternColumns = 1;
    Numbers m_black, m_blackOfRow, m_blackOfColumn;  // the last two are added to the pattern
    Numbers m_range;                                 // from black to white, for each sample
    std::vector<std::vector<Tone>> m_tones;
    std::vector<Curve> m_curves;
};

// For files without loss: takes the black levels of single rows and columns from the decoded cells. `black`
// already holds their mean.
void subtractBlackOfLines(RAW& raw);
