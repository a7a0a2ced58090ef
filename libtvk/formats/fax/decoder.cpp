#include <algorithm>
#include <cstdlib>
#include <utility>

#include "libtvk/formats/fax/codes.h"
#include "libtvk/formats/fax/fax.h"

namespace {

// ---- Codes ----

const int whiteBits = 12, blackBits = 13, modeBits = 7;

// What the next bits begin with. Length 0: no code.
struct Entry {
    int16_t value;
    uint8_t length;
};

enum Mode { ModePass = 100, ModeHorizontal };  // others are shifts

template <int bits>
struct Lookup {
    void add(const FaxCode& code, int value)
    {
        const int free = bits - code.length, first = code.bits << free;
        std::fill(entries + first, entries + first + (1 << free), Entry{int16_t(value), code.length});
    }
    Entry entries[1 << bits] = {};
};

struct Codes {
    Codes()
    {
        for (int i = 0; i < faxRunCodes; ++i) {
            white.add(faxWhiteRuns[size_t(i)], faxRunOf(i));
            black.add(faxBlackRuns[size_t(i)], faxRunOf(i));
        }
        for (int shift = -faxMostShift; shift <= faxMostShift; ++shift)
            modes.add(faxShifts[shift + faxMostShift], shift);
        modes.add(faxPass, ModePass);
        modes.add(faxHorizontal, ModeHorizontal);
    }
    Lookup<whiteBits> white;
    Lookup<blackBits> black;
    Lookup<modeBits> modes;
};

const Codes& codes()
{
    static const Codes all;
    return all;
}

// ---- Bits ----

class BitReader {
public:
    BitReader(_tvk_iostream_* stream, int codedBytes, FAX3_STATE* state)
        : m_state(state),
          m_file(stream ? stream->File : nullptr),
          m_left(codedBytes > 0 ? codedBytes : INT64_MAX),
          m_table(state->FillOrder == 2 ? BitRevTable : NoBitRevTable),
          m_bits(state->Bits),
          m_count(state->BitCount)
    {
    }
    ~BitReader()
    {
        m_state->BitCount = std::max(m_count - m_missing, 0);
        m_state->Bits = m_bits >> std::min(m_missing, 63);
    }
    BitReader(const BitReader&) = delete;
    BitReader& operator=(const BitReader&) = delete;

    // Up to 16 bits without taking them. Zeros follow the data.
    unsigned peek(int count)
    {
        for (; m_count < count; m_count += 8)
            m_bits = m_bits << 8 | nextByte();
        return unsigned(m_bits >> (m_count - count)) & ((1u << count) - 1);
    }
    void skip(int count) { m_count -= count; }
    unsigned take(int count)
    {
        const unsigned bits = peek(count);
        skip(count);
        return bits;
    }
    void skipToByte() { m_count -= m_count & 7; }
    // What was last seen reaches behind the data.
    bool cut() const { return m_missing > 0; }
    bool empty() const { return cut() && m_count <= m_missing; }

private:
    unsigned nextByte()
    {
        int byte = EOF;
        if (m_state->Data < m_state->DataEnd)
            byte = *m_state->Data++;
        else if (m_file && m_left-- > 0)
            byte = getc_unlocked(m_file);
        if (byte != EOF)
            return m_table[byte];
        m_missing += 8;
        return 0;
    }

    FAX3_STATE* const m_state;
    FILE* const m_file;
    int64_t m_left;
    const unsigned char* const m_table;
    uint64_t m_bits;
    int m_count, m_missing = 0;
};

// ---- Rows ----

// A row is held as the places where its colour changes, from white on.
class RowDecoder {
public:
    RowDecoder(_tvk_iostream_* stream, int codedBytes, FAX3_STATE* state)
        : m_codes(codes()), m_bits(stream, codedBytes, state), m_state(state), m_width(state->Width)
    {
    }

    // False when the data end in the row, which is filled all the same.
    bool decode(unsigned char* row)
    {
        m_count = 0;
        const bool whole = decodeChanges();
        const bool ended = !whole && m_bits.cut();
        m_state->Damaged |= !whole;
        // What is missing is white. A whole row can end black too, with a white run of no pixels.
        if (m_count & 1 && !whole)
            --m_count;
        else if (m_count & 1)
            change(m_width);
        fill(row);
        std::swap(m_state->Changes, m_state->ReferenceChanges);
        m_state->ReferenceCount = m_count;
        return !ended;
    }

private:
    bool decodeChanges()
    {
        switch (m_state->Compression) {
            case FaxGroup4:
                return decodeByReference();
            case FaxGroup3:
                if (!findEndOfLine())
                    return false;
                return m_state->Options & 1 && !m_bits.take(1) ? decodeByReference() : decodeRuns();
            default: {
                const bool whole = decodeRuns();
                m_bits.skipToByte();
                return whole;
            }
        }
    }

    // Leaves the rest of a damaged row behind. More zeros than the code has may fill up a line.
    bool findEndOfLine()
    {
        while (m_bits.peek(faxEndOfLine.length - 1) != 0)
            m_bits.skip(1);
        while (!m_bits.take(1))
            if (m_bits.empty())
                return false;
        return true;
    }

    // The pixels of the next run; -1 when no code fits.
    int run(bool black)
    {
        int pixels = 0;
        for (;;) {
            const Entry entry = black ? m_codes.black.entries[m_bits.peek(blackBits)]
                                      : m_codes.white.entries[m_bits.peek(whiteBits)];
            if (!entry.length || pixels > m_width)
                return -1;
            m_bits.skip(entry.length);
            pixels += entry.value;
            if (entry.value < faxLongRun)
                return pixels;
        }
    }

    // False when the row ends there before its time. A run without pixels changes nothing.
    bool change(int place)
    {
        if (place > m_width)
            return false;
        if (m_count && m_state->Changes[m_count - 1] == place)
            --m_count;
        else
            m_state->Changes[m_count++] = place;
        return true;
    }

    bool addRun(int* place)
    {
        const int pixels = run(m_count & 1);
        *place += pixels;
        return pixels >= 0 && change(*place);
    }

    bool decodeRuns()
    {
        int place = 0;
        while (place < m_width)
            if (!addRun(&place))
                return false;
        return true;
    }

    int reference(int index) const
    {
        return index < m_state->ReferenceCount ? m_state->ReferenceChanges[index] : m_width;
    }

    bool decodeByReference()
    {
        int place = -1;  // before the first pixel, which may be a change itself
        int above = 0;   // the first change of the row before that lies behind place
        while (place < m_width) {
            while (above < m_state->ReferenceCount && m_state->ReferenceChanges[above] <= place)
                ++above;
            const int opposite = above + ((above ^ m_count) & 1);  // the next one to the other colour
            const Entry mode = m_codes.modes.entries[m_bits.peek(modeBits)];
            if (!mode.length)
                return false;
            m_bits.skip(mode.length);
            if (mode.value == ModePass) {
                place = reference(opposite + 1);
            } else if (mode.value == ModeHorizontal) {
                place = std::max(place, 0);
                if (!addRun(&place) || !addRun(&place))
                    return false;
            } else {
                const int next = reference(opposite) + mode.value;
                if (next < std::max(place, 0) || !change(next))
                    return false;
                place = next;
            }
        }
        return true;
    }

    void fill(unsigned char* row) const
    {
        memset(row, 0xFF, size_t(m_state->RowBytes));
        const int most = std::min(m_width, m_state->RowBytes * 8);
        for (int i = 0; i < m_count; i += 2)
            blacken(row, std::min(m_state->Changes[i], most), std::min(m_state->Changes[i + 1], most));
    }

    static void blacken(unsigned char* row, int from, int to)
    {
        if (from >= to)
            return;
        const unsigned char keepLeft = (unsigned char)~(0xFF >> (from & 7));
        const unsigned char keepRight = (unsigned char)(0xFF >> (to & 7));
        const int first = from >> 3, last = to >> 3;
        if (first == last) {
            row[first] &= keepLeft | keepRight;
            return;
        }
        row[first] &= keepLeft;
        memset(row + first + 1, 0, size_t(last - first - 1));
        if (to & 7)
            row[last] &= keepRight;
    }

    const Codes& m_codes;
    BitReader m_bits;
    FAX3_STATE* const m_state;
    const int m_width;
    int m_count = 0;
};

// What each row's codes are like stands in the state.
short decodeRows(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, bool pass)
{
    if (Fax3Initialize(state))
        return tvkNoMemory;
    RowDecoder decoder(stream, codedBytes, state);
    for (int left = bytes / std::max(state->RowBytes, 1); left > 0; --left) {
        const bool whole = decoder.decode(rows);
        if (!pass)
            rows += state->RowBytes;
        else if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
        if (!whole)
            return tvkReadError;
    }
    return tvkOk;
}

}  // namespace

short Fax3Initialize(FAX3_STATE* state)
{
    const int needed = std::max(state->Width, 0) + 2;
    if (needed <= state->Room)
        return tvkOk;
    Fax3Free(state);
    state->Changes = static_cast<int*>(calloc(size_t(needed), sizeof(int)));
    state->ReferenceChanges = static_cast<int*>(calloc(size_t(needed), sizeof(int)));
    if (!state->Changes || !state->ReferenceChanges) {
        Fax3Free(state);
        return tvkNoMemory;
    }
    state->Room = needed;
    return tvkOk;
}

void Fax3Free(FAX3_STATE* state)
{
    free(state->Changes);
    free(state->ReferenceChanges);
    state->Changes = state->ReferenceChanges = nullptr;
    state->ReferenceCount = state->Room = 0;
}

void Fax3PreDecode(FAX3_STATE* state)
{
    state->Bits = 0;
    state->BitCount = 0;
    state->ReferenceCount = 0;  // a white row
}

short Fax3DecodeRLE(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                    _ld_fileio* context)
{
    return decodeRows(stream, rows, bytes, codedBytes, state, context, true);
}

short Fax3Decode1D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context, int pass)
{
    // Fax pages end where the sender stopped, and their headers promise more rows.
    const short result = decodeRows(stream, rows, bytes, codedBytes, state, context, pass);
    return pass && result == tvkReadError ? short(tvkOk) : result;
}

short Fax3Decode2D(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                   _ld_fileio* context)
{
    return decodeRows(stream, rows, bytes, codedBytes, state, context, true);
}

short Fax4Decode(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, int pass)
{
    return decodeRows(stream, rows, bytes, codedBytes, state, context, pass);
}

int tvkDecodeFax(const unsigned char* coded, size_t size, unsigned char* rows, int count, FAX3_STATE* state)
{
    if (Fax3Initialize(state))
        return 0;
    Fax3PreDecode(state);
    state->Data = coded;
    state->DataEnd = coded + size;
    RowDecoder decoder(nullptr, 0, state);
    int done = 0;
    while (done < count && decoder.decode(rows + ptrdiff_t(done) * state->RowBytes))
        ++done;
    return done;
}
