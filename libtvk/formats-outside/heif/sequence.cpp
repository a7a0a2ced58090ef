/*
 * Finds out from the header bits of an HEVC or AV1 picture how many pixels are decoded for it,
 * without decoding anything. Many fields vary in length, so whatever stands before the size must
 * be skipped exactly: one bit too many or too few spoils all that follows. The readers ask whether
 * the data was cut short after the last field they need, and then report 0 pixels.
 */
#include "libtvk/formats-outside/heif/sequence.h"

#include <algorithm>

#include "libtvk/core/io/bitreader.h"

namespace {

// Numbers without a fixed length, the same in both codings.
uint32_t readNumber(MsbBitReader& in)
{
    // The zeros in front tell how many bits follow the first 1: 00101 has two, so the result is 3
    // + 1 = 4. The limit of 32 keeps the shift within 64 bits.
    int length = 0;
    while (length < 32 && !in.get(1))
        ++length;
    return uint32_t((uint64_t(1) << length) - 1 + in.get(length));
}

void skipNumbers(MsbBitReader& in, int count)
{
    while (count-- > 0)
        readNumber(in);
}

void skipProfiles(MsbBitReader& in, int layers)
{
    const int profile = 88, level = 8, most = 8;
    in.seek(uint64_t(in.position() + profile + level));
    // The flags of all layers come first, then padding, then the data they announce. With 2
    // layers, one of which has both flags, 12 + 96 bits are skipped.
    int bits = layers ? 2 * (most - layers) : 0;
    for (int i = 0; i < layers; ++i) {
        bits += in.get(1) ? profile : 0;
        bits += in.get(1) ? level : 0;
    }
    in.seek(uint64_t(in.position() + bits));
}

int64_t pixelsOf(int64_t width, int64_t height)
{
    // Two 32-bit sizes could overflow when multiplied; limited like this, the product is at most
    // 2^32.
    const int64_t longest = 1 << 16;
    return std::min(width, longest) * std::min(height, longest);
}

void skipTiming(MsbBitReader& in, int* delayBits)
{
    in.seek(uint64_t(in.position() + 64));
    if (in.get(1))
        readNumber(in);
    if (!in.get(1))
        return;
    *delayBits = int(in.get(5)) + 1;
    in.seek(uint64_t(in.position() + 42));
}

void skipOperatingPoints(MsbBitReader& in)
{
    int delayBits = 0;
    if (in.get(1))
        skipTiming(in, &delayBits);
    const bool hasDisplayDelay = in.get(1);
    // The count is stored less one, so 0 still means one round.
    for (int points = int(in.get(5)); points >= 0; --points) {
        const uint32_t highestWithoutTier = 7;
        in.skip(12);
        if (in.get(5) > highestWithoutTier)
            in.skip(1);
        if (delayBits && in.get(1))
            in.seek(uint64_t(in.position() + 2 * delayBits + 1));
        if (hasDisplayDelay && in.get(1))
            in.skip(4);
    }
}

HeifSequence readAv1Header(MsbBitReader in)
{
    in.skip(3 + 1);
    if (in.get(1))  // of a single picture
        in.skip(5);
    else
        skipOperatingPoints(in);
    const int widthBits = int(in.get(4)) + 1, heightBits = int(in.get(4)) + 1;
    const int64_t width = int64_t(in.get(widthBits)) + 1, height = int64_t(in.get(heightBits)) + 1;
    return {in.cut() ? 0 : pixelsOf(width, height), false};
}

}  // namespace

// Takes a copy because the unit is shortened in place. The search goes on behind the two zeros, so
// 0, 0, 3, 0, 3 loses only its first 3.
HeifSequence hevcSequence(std::string unit)
{
    // Three bytes 0, 0, 3 stand for two zeros.
    for (size_t at = 0; (at = unit.find(std::string_view("\0\0\3", 3), at)) != unit.npos; at += 2)
        unit.erase(at + 2, 1);
    MsbBitReader in(unit.data(), unit.size());
    in.skip(16 + 4);
    const int layers = int(in.get(3));
    in.skip(1);
    skipProfiles(in, layers);
    readNumber(in);
    const uint32_t chroma = readNumber(in), is444 = 3;
    if (chroma == is444)
        in.skip(1);
    const int64_t width = readNumber(in), height = readNumber(in);
    skipNumbers(in, in.get(1) ? 4 : 0);  // what is to be cut at the sides
    skipNumbers(in, 3);
    skipNumbers(in, 3 * (in.get(1) ? layers + 1 : 1));
    skipNumbers(in, 2);
    // Both are exponents of two, the first stored less 2, the second as a difference: 0 and 3 give
    // 2^5 = 32.
    const uint32_t largestTransform = readNumber(in) + readNumber(in), is32 = 3;
    skipNumbers(in, 2);
    const bool hasScalingLists = in.get(1);
    if (in.cut())
        return {};
    // Debian's decoder, libde265, has no lists for colours of this size, and reads memory that nobody wrote.
    return {pixelsOf(width, height), chroma == is444 && hasScalingLists && largestTransform >= is32};
}

HeifSequence av1Sequence(std::string_view data)
{
    const int header = 1, delimiter = 2;
    ByteReader in(data.data(), data.size());
    while (in.left() > 0) {
        const int start = in.u8(), kind = start >> 3 & 15;
        if (start & 4)
            in.skip(1);
        size_t size = 0;
        // Seven bits from each byte, the lowest first: 133, 1 gives 5 + 128 = 133.
        for (int shift = 0, more = start & 2; more && shift < 28; shift += 7) {
            const int byte = in.u8();
            size |= size_t(byte & 127) << shift;
            more = byte & 128;
        }
        if (kind == header)
            return readAv1Header(MsbBitReader(in));
        if (kind != delimiter)
            break;
        in.skip(size);
    }
    return {};
}
