#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

struct _tvk_iostream_;

// A four-character code as a number, as ByteReader returns it: in.be32() == be32Of("FORM").
constexpr uint32_t be32Of(const char (&letters)[5])
{
    return uint32_t((unsigned char)letters[0]) << 24 | uint32_t((unsigned char)letters[1]) << 16 |
           uint32_t((unsigned char)letters[2]) << 8 | uint32_t((unsigned char)letters[3]);
}
constexpr uint32_t le32Of(const char (&letters)[5])
{
    const char reversed[5] = {letters[3], letters[2], letters[1], letters[0], 0};
    return be32Of(reversed);
}

// Bounds-checked reading of a block of a file, or of its rest, from memory. Past the end every read returns 0
// and cut() stays true, so a whole header needs only one check.
class ByteReader {
public:
    explicit ByteReader(_tvk_iostream_* stream);      // from the stream's position to the end of the file
    ByteReader(_tvk_iostream_* stream, size_t size);  // fewer bytes when the file ends before
    ByteReader(const void* data, size_t size)
        : m_begin(static_cast<const uint8_t*>(data)), m_at(m_begin), m_end(m_begin + size)
    {
    }
    ~ByteReader();
    ByteReader(const ByteReader&) = delete;
    ByteReader& operator=(const ByteReader&) = delete;

    bool cut() const { return m_cut; }
    size_t left() const { return size_t(m_end - m_at); }
    size_t position() const { return size_t(m_at - m_begin); }
    size_t size() const { return size_t(m_end - m_begin); }
    const uint8_t* data() const { return m_at; }  // the left() unread bytes

    uint8_t u8() { return m_at < m_end ? *m_at++ : missing(); }
    uint16_t le16()
    {
        const uint8_t* p = take(2);
        return p ? uint16_t(p[0] | p[1] << 8) : 0;
    }
    uint16_t be16()
    {
        const uint8_t* p = take(2);
        return p ? uint16_t(p[0] << 8 | p[1]) : 0;
    }
    uint32_t le32()
    {
        const uint8_t* p = take(4);
        return p ? uint32_t(p[0] | p[1] << 8 | p[2] << 16) | uint32_t(p[3]) << 24 : 0;
    }
    uint32_t be32()
    {
        const uint8_t* p = take(4);
        return p ? uint32_t(p[0]) << 24 | uint32_t(p[1] << 16 | p[2] << 8 | p[3]) : 0;
    }
    // Consumes `size` bytes and returns a pointer to them, or null if fewer are left.
    const uint8_t* take(size_t size)
    {
        if (size > left()) {
            missing();
            return nullptr;
        }
        m_at += size;
        return m_at - size;
    }
    void copy(void* to, size_t size)
    {
        const size_t there = size < left() ? size : left();
        if (there > 0)  // an empty block may have a null pointer
            memcpy(to, m_at, there);
        m_at += there;
        if (there < size) {
            memset(static_cast<uint8_t*>(to) + there, 0, size - there);
            m_cut = true;
        }
    }
    void skip(size_t size) { take(size); }
    void seek(size_t position)
    {
        m_cut = position > size();
        m_at = m_cut ? m_end : m_begin + position;
    }
    // For a field at a known offset: head.at(20).be16(). Unlike seek, it does not reset cut().
    ByteReader& at(size_t position)
    {
        m_at = m_begin;
        skip(position);
        return *this;
    }
    // Consumes these bytes if they come next, and returns whether they did. They may contain zeros.
    template <size_t size>
    bool accept(const char (&bytes)[size])
    {
        return size - 1 <= left() && !memcmp(m_at, bytes, size - 1) && take(size - 1);
    }
    // For invalid data: behaves as if the input ended here.
    void giveUp() { missing(); }

private:
    uint8_t missing()
    {
        m_at = m_end;
        m_cut = true;
        return 0;
    }

    uint8_t* m_owned = nullptr;
    const uint8_t* m_begin = nullptr;
    const uint8_t* m_at = nullptr;
    const uint8_t* m_end = nullptr;
    bool m_cut = false;
};
