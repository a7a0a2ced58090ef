#include "app/output/credentials/base32.h"

#include <algorithm>
#include <string_view>

namespace {

// Stored passwords depend on this order.
constexpr std::string_view alphabet = "QK7WD2NXB9RF4TZH6MCV3JYP8GSA5LEU";
constexpr size_t groupBytes = 5, groupCharacters = 8;

char ascii_toupper(char c)
{
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

}  // namespace

int64_t base32_encode(char* out, size_t outSize, const unsigned char* in, size_t inSize)
{
    const size_t length = std::min(outSize, inSize ? (inSize * 8 + 4) / 5 : groupCharacters);
    const auto byteAt = [&](size_t at) { return at < inSize ? in[at] : 0; };
    for (size_t i = 0; i < length; ++i) {
        const size_t bit = i * 5;
        const int twoBytes = byteAt(bit / 8) << 8 | byteAt(bit / 8 + 1);
        out[i] = alphabet[twoBytes >> (11 - bit % 8) & 31];
    }
    return int64_t(length);
}

int64_t base32_decode(unsigned char* out, size_t outSize, const char* in, size_t inSize)
{
    size_t written = 0, count = 0;
    uint64_t group = 0;
    bool isPadded = false;
    for (size_t i = 0; i < inSize && written < outSize; ++i) {
        isPadded |= in[i] == '=';
        const size_t value = in[i] == '=' ? 0 : alphabet.find(ascii_toupper(in[i]));
        if (value == alphabet.npos)
            return -1;
        group |= uint64_t(value) << 5 * (groupCharacters - ++count);
        if (count < groupCharacters && i + 1 < inSize && !isPadded)
            continue;
        for (size_t n = 1; n <= groupBytes && written < outSize; ++n)
            out[written++] = uint8_t(group >> 8 * (groupBytes - n));
        group = count = 0;
    }
    return int64_t(written);
}
