/*
 * Decodes one fax row per call and tells whole rows from empty, damaged and missing ones. The
 * decoder's state holds the data and the position in bits, so each call goes on where the last one
 * stopped. For Group 3, next first looks for the end-of-line code itself, to judge what lies
 * before it.
 */
#include "libtvk/formats/fax/rowreader.h"

#include <algorithm>
#include <new>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats/fax/codes.h"

namespace {

bool isAtEndOfLine(MsbBitReader& bits)
{
    return bits.peek(faxEndOfLine.length - 1) == 0;
}

// False when nothing but zeros is left.
bool passEndOfLine(MsbBitReader& bits)
{
    while (!bits.get(1))
        if (bits.left() <= 0)
            return false;
    return true;
}

}  // namespace

FaxRowReader::FaxRowReader(const uint8_t* data, size_t size, FaxCoding coding, int width)
{
    m_state.Compression = coding.compression;
    m_state.Options = coding.options;
    m_state.FillOrder = coding.order;
    m_state.Width = width;
    m_state.RowBytes = tvkPaddedBytes(width, 1, 1);
    // Asking for no rows just brings the data into the state.
    tvkDecodeFax(data, size, nullptr, 0, &m_state);
    if (!m_state.Coded) {
        // The destructor does not run when the constructor throws.
        Fax3Free(&m_state);
        throw std::bad_alloc();
    }
}

FaxRow FaxRowReader::next(uint8_t* row)
{
    bool stray = false;
    if (m_state.Compression == FaxGroup3) {
        MsbBitReader bits(m_state.Coded, size_t(m_state.CodedSize));
        bits.seek(uint64_t(m_state.BitsUsed));
        while (!isAtEndOfLine(bits))
            bits.skip(1);
        // Anything may precede the first row, and some encoders end each with a run of no pixels.
        const int longestEmptyRun = 10;
        stray = m_state.BitsUsed > 0 && bits.position() - m_state.BitsUsed > longestEmptyRun;

        memset(row, 0xFF, rowBytes());
        if (!passEndOfLine(bits))
            return FaxRow::None;
        bits.skip(m_state.Options & FaxTwoDimensional ? 1 : 0);
        if (isAtEndOfLine(bits)) {
            // The position stays before the second code, so that the next call starts with it.
            m_state.BitsUsed = bits.position();
            return !passEndOfLine(bits) ? FaxRow::None : stray ? FaxRow::Damaged : FaxRow::Empty;
        }
    }
    // The flag would otherwise still tell of an earlier row.
    m_state.Damaged = false;
    const short result = Fax4Decode(nullptr, row, m_state.RowBytes, 0, &m_state, nullptr, false);
    if (result != tvkOk || m_state.BitsUsed > m_state.CodedSize * 8)
        return FaxRow::Cut;
    return m_state.Damaged || stray ? FaxRow::Damaged : FaxRow::Whole;
}

int64_t FaxRowReader::bytesUsed() const
{
    // A byte begun counts as used: 17 bits make 3 bytes. BitsUsed can pass the end of the data,
    // hence the limit.
    return std::min((m_state.BitsUsed + 7) / 8, m_state.CodedSize);
}
