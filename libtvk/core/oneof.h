/*
 * Looks a number up in a short list, comparing in 64 bits, so 4294967297 does not match 1.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>

inline bool tvkIsOneOf(int64_t value, std::initializer_list<int> values)
{
    return std::find(values.begin(), values.end(), value) != values.end();
}
