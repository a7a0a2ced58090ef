// An LZW encoder's dictionary: a hash table keyed by the prefix code and the last byte.
#pragma once

#include <algorithm>
#include <cstdint>

const int lzwLongestCode = 12;

class LzwStrings {
public:
    static constexpr uint32_t unnamed = UINT32_MAX;

    LzwStrings() { clear(); }
    void clear() { std::fill(std::begin(m_slots), std::end(m_slots), unnamed); }

    // The string's slot: `unnamed` if the string has no code yet, else with the code in the lowest bits.
    uint32_t& find(uint32_t before, uint32_t last)
    {
        const uint32_t string = before << 8 | last;
        uint32_t at = string * 0x9E3779B1u >> (32 - slotBits);
        while (m_slots[at] != unnamed && m_slots[at] >> lzwLongestCode != string)
            at = (at + 1) & (slotCount - 1);
        return m_slots[at];
    }
    static uint32_t name(uint32_t before, uint32_t last, int code)
    {
        return (before << 8 | last) << lzwLongestCode | uint32_t(code);
    }
    static int codeIn(uint32_t slot) { return int(slot & ((1u << lzwLongestCode) - 1)); }

private:
    static const int slotBits = lzwLongestCode + 2, slotCount = 1 << slotBits;
    uint32_t m_slots[slotCount];
};
