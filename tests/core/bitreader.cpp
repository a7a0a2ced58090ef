/*
 * Checks BitReader in both bit orders against a slow model that fetches one bit at a time. Random
 * buffers meet random peeks, reads, skips and seeks, while a plain counter tracks where the reader
 * should be, up to and beyond the end.
 */
#include "libtvk/core/io/bitreader.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

uint32_t bitByBit(const std::vector<uint8_t>& bytes, BitOrder order, size_t position, int count)
{
    uint32_t value = 0;
    for (int i = 0; i < count; ++i, ++position) {
        // Bits behind the end count as 0. For the byte 5, the first three bits give 0 with
        // MsbFirst and 5 with LsbFirst.
        const unsigned byte = position / 8 < bytes.size() ? bytes[position / 8] : 0;
        if (order == BitOrder::MsbFirst)
            value = value << 1 | (byte >> (7 - position % 8) & 1);
        else
            value |= (byte >> position % 8 & 1) << i;
    }
    return value;
}

template <BitOrder order>
void compareWithSingleBits()
{
    // A fixed seed, so a failure can be repeated.
    std::mt19937 random(1);
    for (size_t round = 0; round < 400; ++round) {
        std::vector<uint8_t> bytes(round % 40);
        for (uint8_t& byte : bytes)
            byte = uint8_t(random());
        BitReader<order> bits(bytes.data(), bytes.size());
        const size_t end = bytes.size() * 8;
        for (size_t at = 0; at < end + 100;) {
            const int count = int(random() % 33);
            switch (random() % 8) {
                case 0:
                    ASSERT_EQ(bits.peek(count), bitByBit(bytes, order, at, count));
                    break;
                case 1:
                    bits.skip(count);
                    at += size_t(count);
                    break;
                case 2:
                    bits.skipToByte();
                    // Rounds up to a whole byte: 9 becomes 16, 8 stays.
                    at = (at + 7) / 8 * 8;
                    break;
                case 3:
                    // No seeking once behind the end, so the loop gets to its limit. The target
                    // may be end + 1, which already counts as cut.
                    if (at <= end)
                        bits.seek(at = random() % (end + 2));
                    break;
                default:
                    ASSERT_EQ(bits.get(count), bitByBit(bytes, order, at, count));
                    at += size_t(count);
            }
            ASSERT_EQ(bits.position(), int64_t(at));
            ASSERT_EQ(bits.cut(), at > end);
        }
        bits.seek(UINT64_MAX);
        EXPECT_TRUE(bits.cut());
    }
}

}  // namespace

TEST(BitReader, AgreesWithReadingBitByBitAlsoBehindTheEnd)
{
    compareWithSingleBits<BitOrder::MsbFirst>();
    compareWithSingleBits<BitOrder::LsbFirst>();
}
