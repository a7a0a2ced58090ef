// Parses numbers and lines in text headers, independently of the locale.
#pragma once

#include <optional>
#include <string_view>

#include "libtvk/core/io/bytereader.h"

// Skips white space and reads a decimal number with an optional sign, clamped to the range of an int. Empty
// if no number follows.
std::optional<int> readDecimal(ByteReader& in);
// Reads a number from a field of `size` characters; 0 if the field holds none.
int readDecimalField(ByteReader& in, size_t size);
// Returns a line without its terminator (LF, CR or CR LF). An unterminated line sets in.cut().
std::string_view readLine(ByteReader& in);
void skipWhiteSpace(ByteReader& in);
