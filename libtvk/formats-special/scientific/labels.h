// Parses keywords and values in text headers, independently of the locale.
#pragma once

#include <string>
#include <utility>

#include "libtvk/core/asciitext.h"
#include "libtvk/formats-special/shared/textfields.h"

// The reader's remaining bytes.
std::string_view textOf(const ByteReader& in);
std::string_view trimmed(std::string_view text);
std::string inSmallLetters(std::string_view text);

// The number at the start of the text, or 0. A real number's exponent may start with D, as in Fortran.
int decimalOf(std::string_view text);
double realOf(std::string_view text);

// Splits a line into its first word and the rest, dropping the blanks and equals signs between them.
std::pair<std::string_view, std::string_view> keyAndValue(std::string_view line);
