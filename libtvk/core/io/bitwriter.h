#pragma once

#include <endian.h>

#include "libtvk/core/io/bytewriter.h"

// Codes of any length, the first bit of each byte being its highest.
class BitWriter {
public:
    // count: up to 32; the other bits are 0.
    void put(uint32_t bits, int count)
    {
        bits_ = bits_ << count | bits;
        count_ += count;
        if (count_ < 32)
            return;
        count_ -= 32;
        const uint32_t word = htobe32(uint32_t(bits_ >> count_));
        bytes_.put(&word, sizeof word);
    }
    // Fills the last byte with zeros.
    void finish()
    {
        for (; count_ > 0; count_ -= 8)
            bytes_.u8(int(count_ < 8 ? bits_ << (8 - count_) : bits_ >> (count_ - 8)));
        count_ = 0;
    }
    // The bytes that are complete.
    ByteWriter& bytes() { return bytes_; }

private:
    ByteWriter bytes_;
    uint64_t bits_ = 0;
    int count_ = 0;
};
