// Numbers and lines in headers that are text. The locale plays no part.
#pragma once

#include <optional>
#include <string_view>

#include "libtvk/core/io/bytereader.h"

// A decimal number with its sign, behind any white space; none when something else comes. It stays within
// the range of an int.
std::optional<int> readDecimal(ByteReader& in);
// A number in a field of so many characters; 0 when it holds none.
int readDecimalField(ByteReader& in, size_t size);
// A line without its end, which is a line feed, a carriage return or both. One without an end is cut.
std::string_view readLine(ByteReader& in);
void skipWhiteSpace(ByteReader& in);
