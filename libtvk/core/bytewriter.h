#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct _tvk_iostream_;

// A header or a coded row, put together in memory and written with one call.
class ByteWriter {
public:
    void u8(int value) { bytes_.push_back(uint8_t(value)); }
    void le16(int value)
    {
        u8(value);
        u8(value >> 8);
    }
    void be16(int value)
    {
        u8(value >> 8);
        u8(value);
    }
    void le32(uint32_t value)
    {
        le16(int(value & 0xFFFF));
        le16(int(value >> 16));
    }
    void be32(uint32_t value)
    {
        be16(int(value >> 16));
        be16(int(value & 0xFFFF));
    }
    void put(const void* data, size_t size)
    {
        const uint8_t* const from = static_cast<const uint8_t*>(data);
        bytes_.insert(bytes_.end(), from, from + size);
    }
    void fill(uint8_t value, size_t count) { bytes_.insert(bytes_.end(), count, value); }

    size_t size() const { return bytes_.size(); }
    const uint8_t* data() const { return bytes_.data(); }

    // Empties the writer. What does not reach the file is told when the stream is closed.
    void writeTo(_tvk_iostream_* stream);

private:
    std::vector<uint8_t> bytes_;
};
