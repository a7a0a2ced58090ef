/*
 * Cuts header text into words and numbers; the views returned point into the caller's text, which
 * must outlive them.
 */
#include "libtvk/formats-special/scientific/labels.h"

#include <algorithm>
#include <charconv>

#include "libtvk/core/module.h"

std::string_view textOf(const ByteReader& in)
{
    return {reinterpret_cast<const char*>(in.data()), in.left()};
}

std::string_view trimmed(std::string_view text)
{
    const char blanks[] = " \t\r\n";
    // Blank text has no first character to find, so the cut is limited to its length; below, the
    // failed search plus 1 wraps to 0 and leaves it empty.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

std::string inSmallLetters(std::string_view text)
{
    std::string small(text);
    std::transform(small.begin(), small.end(), small.begin(), tvkLowerCase);
    return small;
}

int decimalOf(std::string_view text)
{
    ByteReader in(text.data(), text.size());
    return readDecimal(in).value_or(0);
}

double realOf(std::string_view text)
{
    std::string number = inSmallLetters(trimmed(text));
    std::replace(number.begin(), number.end(), 'd', 'e');
    double value = 0;
    // from_chars takes no leading plus, so it is stepped over. "+1.5D3" gives 1500, and text
    // without a number leaves 0.
    std::from_chars(number.data() + beginsWith(number, "+"), number.data() + number.size(), value);
    return value;
}

std::pair<std::string_view, std::string_view> keyAndValue(std::string_view line)
{
    const char separators[] = " \t=";
    line = trimmed(line);
    // "width = 12" gives "width" and "12"; a lone word gets an empty value.
    const size_t keyEnd = std::min(line.find_first_of(separators), line.size());
    const size_t valueStart = std::min(line.find_first_not_of(separators, keyEnd), line.size());
    return {line.substr(0, keyEnd), line.substr(valueStart)};
}
