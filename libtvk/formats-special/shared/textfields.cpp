/*
 * Small parsers that consume characters from a ByteReader and look at the next byte before taking
 * it, so that a number stops in front of the first character that is not part of it.
 */
#include "libtvk/formats-special/shared/textfields.h"

#include <algorithm>
#include <climits>

namespace {

bool digitComes(const ByteReader& in)
{
    return in.left() > 0 && *in.data() >= '0' && *in.data() <= '9';
}

}  // namespace

std::optional<int> readDecimal(ByteReader& in)
{
    skipWhiteSpace(in);
    const bool negative = !in.accept("+") && in.accept("-");
    if (!digitComes(in))
        return std::nullopt;
    int64_t value = 0;
    // Clamping after each digit keeps the next product within int64_t, however many digits follow;
    // 99999999999 gives 2147483647.
    while (digitComes(in))
        value = std::min<int64_t>(value * 10 + in.u8() - '0', INT_MAX);
    return int(negative ? -value : value);
}

int readDecimalField(ByteReader& in, size_t size)
{
    const uint8_t* const text = in.take(size);
    // A field that reaches past the data gives a null pointer, which becomes an empty reader and
    // so the value 0.
    ByteReader field(text, text ? size : 0);
    return readDecimal(field).value_or(0);
}

std::string_view readLine(ByteReader& in)
{
    const std::string_view rest(reinterpret_cast<const char*>(in.data()), in.left());
    const std::string_view line = rest.substr(0, rest.find_first_of("\r\n"));
    in.skip(line.size());
    if (in.u8() == '\r')
        in.accept("\n");
    return line;
}

void skipWhiteSpace(ByteReader& in)
{
    while (in.left() > 0 && (*in.data() == ' ' || (*in.data() >= '\t' && *in.data() <= '\r')))
        in.skip(1);
}
