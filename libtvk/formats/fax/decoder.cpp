#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats/fax/codes.h"
#include "libtvk/formats/fax/fax.h"

namespace {

// ---- Codes ----

const int whiteBits = 12, blackBits = 13, modeBits = 7;

// An entry of a lookup table that is indexed by the next bits. Length 0: invalid code.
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
            TIFFFaxWhiteTable.add(faxWhiteRuns[size_t(i)], faxRunOf(i));
            TIFFFaxBlackTable.add(faxBlackRuns[size_t(i)], faxRunOf(i));
        }
        for (int shift = -faxMostShift; shift <= faxMostShift; ++shift)
            TIFFFaxMainTable.add(faxShifts[shift + faxMostShift], shift);
        TIFFFaxMainTable.add(faxPass, ModePass);
        TIFFFaxMainTable.add(faxHorizontal, ModeHorizontal);
    }
    Lookup<whiteBits> TIFFFaxWhiteTable;
    Lookup<blackBits> TIFFFaxBlackTable;
    Lookup<modeBits> TIFFFaxMainTable;
};

const Codes& codes()
{
    static const Codes all;
    return all;
}

// ---- Coded bytes ----

// Loads the coded bytes from the stream, or from state->Data if it is null, and puts their bits in MSB-first
// order.
bool loadCoded(_tvk_iostream_* stream, int codedBytes, FAX3_STATE* state)
{
    int64_t size = state->DataEnd - state->Data;
    if (stream) {
        state->CodedOffset = ftello(stream->File);
        size =
            std::clamp<int64_t>(stream->Size - state->CodedOffset, 0, codedBytes > 0 ? codedBytes : INT_MAX);
    }
    tvkPixelsFree(state->Coded);
    state->Coded = tvkPixelsAllock(std::max<int64_t>(size, 1));
    if (!state->Coded)
        return false;
    if (stream)
        size = int64_t(fread(state->Coded, 1, size_t(size), stream->File));
    else
        std::copy(state->Data, state->DataEnd, state->Coded);
    if (state->FillOrder == FaxLsbFirst)
        for (int64_t i = 0; i < size; ++i)
            state->Coded[i] = BitRevTable[state->Coded[i]];
    state->CodedSize = size;
    state->BitsUsed = 0;
    return true;
}

// The file offset of the first byte of which no bit has been used.
int64_t nextOffset(const FAX3_STATE& state)
{
    return state.CodedOffset + std::min((state.BitsUsed + 7) / 8, state.CodedSize);
}

// ---- Rows ----

// A row is represented by the positions where its colour changes, starting with white.
class RowDecoder {
public:
    explicit RowDecoder(FAX3_STATE* state)
        : m_codes(codes()),
          m_bits(state->Coded, size_t(state->CodedSize)),
          m_state(state),
          m_width(state->Width)
    {
        m_bits.seek(uint64_t(state->BitsUsed));
    }

    // False when the data end inside the row; the row is filled in any case.
    bool decode(unsigned char* row)
    {
        m_count = 0;
        const bool whole = decodeChanges();
        const bool ended = !whole && m_bits.left() < blackBits;  // less than the longest code
        m_state->BitsUsed = m_bits.position();
        m_state->Damaged |= !whole;
        // Missing pixels are white. A complete row that ends in black gets a closing change at its end.
        if (m_count & 1 && !whole)
            --m_count;
        else if (m_count & 1)
            m_state->Changes[m_count++] = m_width;
        Fax3FillRuns(row);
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
                return m_state->Options & FaxTwoDimensional && !m_bits.get(1) ? decodeByReference()
                                                                              : decodeRuns();
            default: {
                const bool whole = decodeRuns();
                m_bits.skipToByte();
                return whole;
            }
        }
    }

    // Skips the rest of a damaged row. Any number of zero fill bits may precede the code.
    bool findEndOfLine()
    {
        while (m_bits.peek(faxEndOfLine.length - 1) != 0)
            m_bits.skip(1);
        while (!m_bits.get(1))
            if (m_bits.left() <= 0)
                return false;
        return true;
    }

    // The length of the next run; -1 for an invalid code.
    int run(bool black)
    {
        int pixels = 0;
        for (;;) {
            const Entry entry = black ? m_codes.TIFFFaxBlackTable.entries[m_bits.peek(blackBits)]
                                      : m_codes.TIFFFaxWhiteTable.entries[m_bits.peek(whiteBits)];
            if (!entry.length || pixels > m_width)
                return -1;
            m_bits.skip(entry.length);
            pixels += entry.value;
            if (entry.value < faxLongRun)
                return pixels;
        }
    }

    // Runs of length 0 are kept: encoders that write them count on them in the reference row. So the width
    // does not limit the number of changes. The last slot is spare, for a row that ends in black.
    bool change(int place)
    {
        if (place > m_width || m_count >= m_state->Room - 1)
            return false;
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
        int above = 0;   // the first change in the reference row to the right of place
        while (place < m_width) {
            while (above < m_state->ReferenceCount && m_state->ReferenceChanges[above] <= place)
                ++above;
            const int opposite = above + ((above ^ m_count) & 1);  // the next one to the other colour
            const Entry mode = m_codes.TIFFFaxMainTable.entries[m_bits.peek(modeBits)];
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

    void Fax3FillRuns(unsigned char* row) const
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
    MsbBitReader m_bits;
    FAX3_STATE* const m_state;
    const int m_width;
    int m_count = 0;
};

// The state says how the rows are coded.
short decodeRows(_tvk_iostream_* stream, unsigned char* rows, int bytes, int codedBytes, FAX3_STATE* state,
                 _ld_fileio* context, bool pass)
{
    if (Fax3Initialize(state))
        return tvkNoMemory;
    const bool continues = state->Coded && (!stream || ftello(stream->File) == nextOffset(*state));
    if (!continues && !loadCoded(stream, codedBytes, state))
        return tvkNoMemory;
    RowDecoder decoder(state);
    short result = tvkOk;
    for (int left = bytes / std::max(state->RowBytes, 1); left > 0 && !result; --left) {
        const bool whole = decoder.decode(rows);
        if (pass)
            result = ReadBlock(context, -1, -1, 1);
        else
            rows += state->RowBytes;
        if (!result && !whole)
            result = tvkReadError;
    }
    if (stream)
        fseeko(stream->File, nextOffset(*state), SEEK_SET);
    return result;
}

}  // namespace

short Fax3Initialize(FAX3_STATE* state)
{
    const int needed = 2 * std::clamp(state->Width, 0, INT_MAX / 4) + 32;  // with room for runs of length 0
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
    Fax3PreDecode(state);
    free(state->Changes);
    free(state->ReferenceChanges);
    state->Changes = state->ReferenceChanges = nullptr;
    state->Room = 0;
}

void Fax3PreDecode(FAX3_STATE* state)
{
    tvkPixelsFree(state->Coded);
    state->Coded = nullptr;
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
    // Fax pages end where the sender stopped, even if their headers announce more rows.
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
    Fax3PreDecode(state);
    state->Data = coded;
    state->DataEnd = coded + size;
    if (Fax3Initialize(state) || !loadCoded(nullptr, 0, state))
        return 0;
    RowDecoder decoder(state);
    int done = 0;
    while (done < count && decoder.decode(rows + ptrdiff_t(done) * state->RowBytes))
        ++done;
    return done;
}
