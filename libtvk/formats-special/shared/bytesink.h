#pragma once

#include "libtvk/core/io/bytereader.h"

// A bounded output buffer for decoders. Bytes that do not fit are dropped.
class ByteSink {
public:
    ByteSink(uint8_t* data, size_t size) : m_data(data), m_size(size) {}

    uint8_t* data() const { return m_data; }
    size_t size() const { return m_size; }
    size_t used() const { return m_used; }
    size_t room() const { return m_size - m_used; }
    bool full() const { return m_used == m_size; }
    // The condition of a decoding loop: there is room, and the input has not run out.
    bool wants(const ByteReader& in) const { return !full() && !in.cut(); }

    void put(uint8_t value)
    {
        if (!full())
            m_data[m_used++] = value;
    }
    void put(const void* data, size_t size);
    void put(ByteReader& in, size_t size);  // also skips the dropped bytes in the input
    void fill(uint8_t value, size_t count);
    void repeat(const void* pattern, size_t size, size_t count);
    // Inflates a zlib or gzip stream until the buffer is full. False if the stream is damaged or too short.
    bool inflate(ByteReader& in);

private:
    uint8_t* m_data;
    size_t m_size;
    size_t m_used = 0;
};
