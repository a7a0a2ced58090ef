/*
 * Turns rows of one bit per pixel into fax codes. Each row is reduced to a list of the positions
 * where its colour changes, which is then coded alone, as run lengths, or as differences from the
 * list of the row above. The two lists swap places after each row, so rows must come in order from
 * the top.
 */
#include "libtvk/formats/fax/encoder.h"

#include <algorithm>

#include "libtvk/formats/fax/codes.h"

namespace {

const size_t endMarks = 4;  // sentinels after the last change, which save bounds checks

void put(BitWriter& out, const FaxCode& code)
{
    out.put(code.bits, code.length);
}

uint64_t pixelsAt(const unsigned char* row, int at, int size)
{
    uint64_t pixels = 0;
    memcpy(&pixels, row + at, size_t(std::min(size - at, 8)));
    return be64toh(pixels);
}

}  // namespace

// A row has at most one change per pixel; the spare places take those that findChanges meets in
// the padding before it trims them.
Fax3Encoder::Fax3Encoder(FaxCompression compression, int options, int width)
    : m_isGroup4(compression == FaxGroup4),
      m_twoDimensional(m_isGroup4 || options & FaxTwoDimensional),
      m_width(width),
      m_changes(size_t(width) + endMarks + 64),
      m_changesAbove(m_changes.size(), width)
{
}

void Fax3Encoder::findChanges(const unsigned char* row)
{
    const int size = (m_width + 7) / 8;
    int* end = m_changes.data();
    uint64_t last = 0;
    for (int at = 0; at < size; at += 8) {
        const uint64_t pixels = pixelsAt(row, at, size);
        // Set bits mark pixels that differ from their left neighbour: 0110 ^ 0011 = 0101, so
        // changes at 1 and 3. last carries over the final pixel of the word before.
        for (uint64_t changed = pixels ^ (pixels >> 1 | last << 63); changed;) {
            const int bit = __builtin_clzll(changed);
            changed ^= uint64_t(1) << (63 - bit);
            *end++ = at * 8 + bit;
        }
        last = pixels & 1;
    }
    while (end > m_changes.data() && end[-1] >= m_width)
        --end;
    std::fill_n(end, endMarks, m_width);
}

void Fax3Encoder::putRun(int pixels, bool black)
{
    const FaxRunCodes& codes = black ? faxBlackRuns : faxWhiteRuns;
    for (; pixels >= faxLongestRun + faxLongRun; pixels -= faxLongestRun)
        put(m_out, codes[faxRunCodes - 1]);
    if (pixels >= faxLongRun)
        put(m_out, codes[size_t(faxLongRun - 1 + pixels / faxLongRun)]);
    // A remainder of 0 is written too, because a run ends with a code below faxLongRun.
    put(m_out, codes[size_t(pixels % faxLongRun)]);
}

void Fax3Encoder::codeRuns()
{
    bool black = false;
    for (int done = 0, i = 0; done < m_width; black = !black) {
        const int change = m_changes[size_t(i++)];
        putRun(change - done, black);
        done = change;
    }
}

void Fax3Encoder::codeDifferences()
{
    const int* next = m_changes.data();  // in this row
    const int* const first = m_changesAbove.data();
    const int* above = first;  // the next change to the same colour in the row above
    bool black = false;
    // Starting at -1 lets a change at pixel 0 count as lying ahead. above moves by two to stay on
    // changes of one direction, and the sentinels stop it.
    for (int done = -1; done < m_width;) {
        while (*above <= done && *above < m_width)
            above += 2;
        const int shift = *next - *above;
        if (above[1] < *next) {
            put(m_out, faxPass);
            done = above[1];
        } else if (std::abs(shift) <= faxMostShift) {
            put(m_out, faxShifts[shift + faxMostShift]);
            done = *next++;
            black = !black;
            // The colour has flipped, so above goes to a neighbouring change. The one before may
            // still lie right of done; if not, the loop at the top moves on.
            above += above > first ? -1 : 1;
        } else {
            put(m_out, faxHorizontal);
            putRun(next[0] - std::max(done, 0), black);
            putRun(next[1] - next[0], !black);
            done = next[1];
            next += 2;
        }
    }
}

void Fax3Encoder::Fax3Encode(const unsigned char* row)
{
    findChanges(row);
    const int firstDependent = m_isGroup4 ? 0 : 2;
    const bool alone = !m_twoDimensional || m_rows < firstDependent;
    ++m_rows;
    if (!m_isGroup4)
        put(m_out, faxEndOfLine);
    if (!m_isGroup4 && m_twoDimensional)
        m_out.put(alone, 1);
    alone ? codeRuns() : codeDifferences();
    m_changes.swap(m_changesAbove);
}

void Fax3Encoder::Fax3PostEncode()
{
    for (int i = 0; m_isGroup4 && i < 2; ++i)
        put(m_out, faxEndOfLine);
    m_out.finish();
    m_rows = 0;
    // This makes the row above white for the next strip; codeDifferences goes no further than
    // these entries.
    std::fill_n(m_changesAbove.begin(), endMarks, m_width);
}
