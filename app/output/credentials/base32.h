// Base32 with the program's own alphabet, without padding characters.
#pragma once

#include <cstddef>
#include <cstdint>

// Both stop at the end of the output and answer the length written. No terminator is written.
// Empty input gives one group of zeros.
int64_t base32_encode(char* out, size_t outSize, const unsigned char* in, size_t inSize);
// Fills the last group up to five bytes. Takes either case and "="; -1 for any other character.
int64_t base32_decode(unsigned char* out, size_t outSize, const char* in, size_t inSize);
