// The keywords and values of headers that are text. The locale plays no part.
#pragma once

#include <string>
#include <utility>

#include "libtvk/core/asciitext.h"
#include "libtvk/formats-special/shared/textfields.h"

// What is left in the reader.
std::string_view textOf(const ByteReader& in);
std::string_view trimmed(std::string_view text);
std::string inSmallLetters(std::string_view text);

// The number that the text begins with, else 0. The exponent of a real one may follow a D, as in Fortran.
int decimalOf(std::string_view text);
double realOf(std::string_view text);

// The first word of a line, and what follows the blanks and equals signs behind it.
std::pair<std::string_view, std::string_view> keyAndValue(std::string_view line);
