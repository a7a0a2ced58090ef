// Changes that libFuzzer's own seldom make: it moves bytes, which spoils every offset and length behind them,
// and in a long file it hardly ever meets the header.
#include <zlib.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <random>

#include "fuzz/tifffields.h"

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t room);

namespace {

uint32_t bigEndianAt(const uint8_t* bytes)
{
    return uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

// A chunk with a wrong checksum is not looked into.
void mendPngChecksums(uint8_t* data, size_t size)
{
    const size_t signature = 8, frame = 12;
    if (size < signature || memcmp(data, "\x89PNG", 4))
        return;
    for (size_t at = signature; size - at >= frame;) {
        const uint32_t length = bigEndianAt(data + at);
        if (length > size - at - frame)
            return;
        const uint32_t sum = __builtin_bswap32(uint32_t(crc32(0, data + at + 4, length + 4)));
        memcpy(data + at + 8 + length, &sum, sizeof sum);
        at += frame + length;
    }
}

// Sizes and counts go wrong at these.
void putBorderValue(uint8_t* place, size_t room, std::minstd_rand& random)
{
    const size_t width = std::min<size_t>(1 << random() % 3, room);
    const uint32_t power = uint32_t(uint64_t(1) << random() % (8 * width + 1));
    const uint32_t value = random() % 4 ? power + random() % 3 - 1 : -uint32_t(random() % 17);
    const bool bigEndian = random() % 2;
    for (size_t i = 0; i < width; ++i)
        place[bigEndian ? width - 1 - i : i] = uint8_t(value >> 8 * i);
}

// Whoever divides by a width, a depth or a number of samples must have asked whether there is any.
void emptyHeaderField(uint8_t* data, size_t size, std::minstd_rand& random)
{
    const size_t width = 2 << random() % 2, at = random() % std::min<size_t>(size, 64) / 2 * 2;
    memset(data + at, 0, std::min(width, size - at));
}

bool changeTiffFields(uint8_t* data, size_t size, std::minstd_rand& random)
{
    static const uint32_t usual[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 12, 16, 24, 32, 64};
    TiffFields fields(data, size);
    if (fields.count() == 0)
        return false;
    for (size_t left = 1 + random() % 3; left > 0; --left)
        fields.set(random() % fields.count(), usual[random() % std::size(usual)]);
    return true;
}

// Near the start or the end, where headers and directories are. The rest stays in its place.
void changeInPlace(uint8_t* data, size_t size, std::minstd_rand& random)
{
    if (random() % 4 == 0)
        return emptyHeaderField(data, size, random);
    if (random() % 2 && changeTiffFields(data, size, random))
        return;
    const size_t part = std::min<size_t>(size, 64 << random() % 9);
    uint8_t* const start = random() % 4 ? data : data + size - part;
    if (random() % 3) {
        LLVMFuzzerMutate(start, part, part);
    } else {
        const size_t at = random() % part;
        putBorderValue(start + at, part - at, random);
    }
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t room, unsigned seed)
{
    std::minstd_rand random(seed);
    if (size > 0 && random() % 3)
        changeInPlace(data, size, random);
    else
        size = LLVMFuzzerMutate(data, size, std::min(room, 2 * size + 256));  // short inputs are quick
    if (random() % 16)
        mendPngChecksums(data, size);
    return size;
}
