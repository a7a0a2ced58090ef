#pragma once

#include <cstdint>

// The colour as 0xRRGGBB; black for an unknown name. Case and blanks are ignored.
uint32_t tvkColourOfName(const char* name);
