/*
 * Encodes rows with the library's own code tables and checks what the fax decoders make of them.
 * Writer packs codes into bytes; the tests then decode these from a stream, row by row or two rows
 * at once, or straight from memory for Group 4. In the decoded rows a set bit is white. Damage is
 * told by the state, not by the result of the call.
 */
#include "libtvk/formats/fax/fax.h"

#include <gtest/gtest.h>

#include <string>

#include "libtvk/formats/fax/codes.h"

namespace {

// Bits in the order of fax machines.
struct Writer {
    std::string bytes;
    size_t count = 0;

    void put(const FaxCode& code)
    {
        // Goes from the highest bit of the code to the lowest and fills bytes from the top: a
        // first code of 3 bits takes bits 7, 6 and 5.
        for (int i = code.length; i-- > 0; ++count) {
            if (count % 8 == 0)
                bytes += '\0';
            bytes.back() = char(bytes.back() | (code.bits >> i & 1) << (7 - count % 8));
        }
    }
    // A run is a sum of codes, and the last one, below 64, is put even when it is 0. With the
    // standard's 64 and 2560, 5300 becomes 2560 + 2560 + 128 + 52. The loop stops below 2624
    // because the next step can still put 2560 itself.
    void run(int pixels, const FaxRunCodes& codes)
    {
        for (; pixels >= faxLongestRun + faxLongRun; pixels -= faxLongestRun)
            put(codes[faxRunCodes - 1]);
        if (pixels >= faxLongRun)
            put(codes[size_t(faxLongRun - 1 + pixels / faxLongRun)]);
        put(codes[size_t(pixels % faxLongRun)]);
    }
};

// As the readers of fax programs' files do: row by row from an open file, until the data end.
TEST(Fax, GoesOnFromRowToRow)
{
    const int width = 5300, rowBytes = (width + 7) / 8, step = 7;
    Writer writer;
    // The first row begins with a white run of 0, since rows start with white even where the first
    // pixel is black.
    for (int white = 0; white <= width; white += step) {
        writer.put(faxEndOfLine);
        writer.run(white, faxWhiteRuns);
        if (white < width)
            writer.run(width - white, faxBlackRuns);
    }
    const MemoryStream stream(writer.bytes.data(), writer.bytes.size());
    FAX3_STATE state = {};
    state.Compression = FaxGroup3;
    state.Width = width;
    state.RowBytes = rowBytes;
    ASSERT_EQ(Fax3Initialize(&state), tvkOk);
    Fax3PreDecode(&state);
    std::string row(size_t(rowBytes), '\0');
    unsigned char* const bytes = reinterpret_cast<unsigned char*>(&row[0]);
    for (int white = 0; white <= width; white += step) {
        // The buffer holds one row, so the place reached within the data must survive from call to
        // call.
        ASSERT_EQ(Fax3Decode1D(stream, bytes, rowBytes, -1, &state, nullptr, 0), tvkOk) << white;
        int found = 0;
        while (found < width && tvkGetBitAtBuffer(bytes, found))
            ++found;
        ASSERT_EQ(found, white);
        while (found < width && !tvkGetBitAtBuffer(bytes, found))
            ++found;
        ASSERT_EQ(found, width);
    }
    EXPECT_FALSE(state.Damaged);
    // All rows are used up, so one more must fail instead of giving an empty row.
    EXPECT_EQ(Fax3Decode1D(stream, bytes, rowBytes, -1, &state, nullptr, 0), tvkReadError);
    Fax3Free(&state);
}

// A row with an invalid code is white from there on, and the next mark puts things right.
TEST(Fax, RecoversAtTheNextRow)
{
    Writer writer;
    for (const bool damaged : {true, false}) {
        writer.put(faxEndOfLine);
        writer.run(2, faxWhiteRuns);
        writer.run(2, faxBlackRuns);
        // Put where a white run is due. The first row keeps 2 white and 2 black pixels and is
        // white after them, 11001111 or 0xCF; the intact one is 11001100 or 0xCC.
        if (damaged)
            writer.put(faxCode("000000001"));
        writer.run(2, faxWhiteRuns);
        writer.run(2, faxBlackRuns);
    }
    const MemoryStream stream(writer.bytes.data(), writer.bytes.size());
    FAX3_STATE state = {};
    state.Compression = FaxGroup3;
    state.Width = 8;
    state.RowBytes = 1;
    Fax3PreDecode(&state);
    unsigned char rows[2];
    EXPECT_EQ(Fax3Decode1D(stream, rows, 2, -1, &state, nullptr, 0), tvkOk);
    EXPECT_TRUE(state.Damaged);
    EXPECT_EQ(rows[0], 0xCF);
    EXPECT_EQ(rows[1], 0xCC);
    Fax3Free(&state);
}

// The second row refers to a change of the first that begins a run of length 0.
TEST(Fax, EmptyRunsCountInTheReferenceRowButCannotFloodIt)
{
    for (const int emptyPairs : {0, 1000}) {
        Writer writer;
        const auto putPair = [&](int white, int black) {
            writer.put(faxHorizontal);
            writer.run(white, faxWhiteRuns);
            writer.run(black, faxBlackRuns);
        };
        for (int i = 0; i < emptyPairs; ++i)
            putPair(0, 0);
        // The first row changes at 2, 2, 4 and 8, which is 0xF0. The second takes its first change
        // from 2; if the empty black run were dropped, it would be 4. Its next is 8 - 3 = 5, which
        // gives 11000111 or 0xC7.
        putPair(2, 0);
        putPair(2, 4);
        writer.put(faxShifts[faxMostShift]);      // black from 2 on
        writer.put(faxShifts[faxMostShift - 3]);  // white from 8 - 3 on
        writer.put(faxShifts[faxMostShift]);
        FAX3_STATE state = {};
        state.Compression = FaxGroup4;
        state.Width = 8;
        state.RowBytes = 1;
        unsigned char rows[2];
        tvkDecodeFax(reinterpret_cast<const unsigned char*>(writer.bytes.data()), writer.bytes.size(), rows,
                     2, &state);
        // A thousand empty pairs are more than a row of 8 pixels may record, so damage is expected
        // and the pixels are not compared.
        EXPECT_EQ(state.Damaged, emptyPairs > 0);
        if (!emptyPairs) {
            EXPECT_EQ(rows[0], 0xF0);
            EXPECT_EQ(rows[1], 0xC7);
        }
        Fax3Free(&state);
    }
}

}  // namespace
