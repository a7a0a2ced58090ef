#pragma once

#include <cstdint>

// Red, green and blue of a named colour, red on top; black when nobody knows the name. Case and blanks do not
// count.
uint32_t tvkColourOfName(const char* name);
