// The pieces of files that tests make by hand.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>

// A file made by hand, byte by byte.
inline std::string bytes(std::initializer_list<int> values)
{
    return std::string(values.begin(), values.end());
}
// The same from a literal, which may hold zeros.
template <size_t size>
std::string bytes(const char (&literal)[size])
{
    return std::string(literal, size - 1);
}
inline std::string le16(int value)
{
    return bytes({value & 255, value >> 8 & 255});
}
inline std::string be16(int value)
{
    return bytes({value >> 8 & 255, value & 255});
}
inline std::string le32(uint32_t value)
{
    return le16(int(value & 0xFFFF)) + le16(int(value >> 16));
}
inline std::string be32(uint32_t value)
{
    return be16(int(value >> 16)) + be16(int(value & 0xFFFF));
}
