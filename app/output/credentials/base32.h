// Base32 with the program's own alphabet, without padding characters.
#pragma once

#include <cstddef>
#include <cstdint>

// Both stop when the output is full and return the length written. No terminator is written. Encoding empty
// input gives one group of zeros.
int64_t base32_encode(char* out, size_t outSize, const unsigned char* in, size_t inSize);
// Pads the last group to five bytes. Accepts either case and "="; returns -1 for any other invalid character.
int64_t base32_decode(unsigned char* out, size_t outSize, const char* in, size_t inSize);
