#include "libtvk/formats/fax/encoder.h"

#include <algorithm>

#include "libtvk/formats/fax/codes.h"

namespace {

const size_t endMarks = 4;  // so that nobody has to look for the end of the changes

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

Fax3Encoder::Fax3Encoder(FaxCompression compression, int options, int width)
    : isGroup4_(compression == FaxGroup4),
      twoDimensional_(isGroup4_ || options & 1),
      width_(width),
      changes_(size_t(width) + endMarks + 64),
      changesAbove_(changes_.size(), width)
{
}

void Fax3Encoder::findChanges(const unsigned char* row)
{
    const int size = (width_ + 7) / 8;
    int* end = changes_.data();
    uint64_t last = 0;
    for (int at = 0; at < size; at += 8) {
        const uint64_t pixels = pixelsAt(row, at, size);
        for (uint64_t changed = pixels ^ (pixels >> 1 | last << 63); changed;) {
            const int bit = __builtin_clzll(changed);
            changed ^= uint64_t(1) << (63 - bit);
            *end++ = at * 8 + bit;
        }
        last = pixels & 1;
    }
    while (end > changes_.data() && end[-1] >= width_)
        --end;
    std::fill_n(end, endMarks, width_);
}

void Fax3Encoder::putRun(int pixels, bool black)
{
    const FaxRunCodes& codes = black ? faxBlackRuns : faxWhiteRuns;
    for (; pixels >= faxLongestRun + faxLongRun; pixels -= faxLongestRun)
        put(out_, codes[faxRunCodes - 1]);
    if (pixels >= faxLongRun)
        put(out_, codes[size_t(faxLongRun - 1 + pixels / faxLongRun)]);
    put(out_, codes[size_t(pixels % faxLongRun)]);
}

void Fax3Encoder::codeRuns()
{
    bool black = false;
    for (int done = 0, i = 0; done < width_; black = !black) {
        const int change = changes_[size_t(i++)];
        putRun(change - done, black);
        done = change;
    }
}

void Fax3Encoder::codeDifferences()
{
    const int* next = changes_.data();  // in this row
    const int* const first = changesAbove_.data();
    const int* above = first;  // the next change to the same colour in the row above
    bool black = false;
    for (int done = -1; done < width_;) {
        while (*above <= done && *above < width_)
            above += 2;
        const int shift = *next - *above;
        if (above[1] < *next) {
            put(out_, faxPass);
            done = above[1];
        } else if (std::abs(shift) <= faxMostShift) {
            put(out_, faxShifts[shift + faxMostShift]);
            done = *next++;
            black = !black;
            above += above > first ? -1 : 1;
        } else {
            put(out_, faxHorizontal);
            putRun(next[0] - std::max(done, 0), black);
            putRun(next[1] - next[0], !black);
            done = next[1];
            next += 2;
        }
    }
}

void Fax3Encoder::add(const unsigned char* row)
{
    findChanges(row);
    const int firstDependent = isGroup4_ ? 0 : 2;
    const bool alone = !twoDimensional_ || rows_ < firstDependent;
    ++rows_;
    if (!isGroup4_)
        put(out_, faxEndOfLine);
    if (!isGroup4_ && twoDimensional_)
        out_.put(alone, 1);
    alone ? codeRuns() : codeDifferences();
    changes_.swap(changesAbove_);
}

void Fax3Encoder::finish()
{
    for (int i = 0; isGroup4_ && i < 2; ++i)
        put(out_, faxEndOfLine);
    out_.finish();
    rows_ = 0;
    std::fill_n(changesAbove_.begin(), endMarks, width_);
}
