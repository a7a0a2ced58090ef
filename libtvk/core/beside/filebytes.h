#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct _tvk_iostream_;

// A file's bytes at any offset, for walks from part to part that read little of a large file. What the file
// lacks reads as 0, also when it shrinks meanwhile. Every position is valid, so a walk needs no checks, but
// it must go forwards and end at size().
class FileBytes {
public:
    explicit FileBytes(_tvk_iostream_* stream, int page = 0);

    int64_t size() const { return m_size; }
    // The stream's position when the walk began. Most readers stop just behind the picture.
    int64_t readerStop() const { return m_readerStop; }
    // What takes long is done for one page of the file only.
    bool isFirstPage() const { return m_isFirstPage; }
    // Whether the disk has failed, or the walk would take too long.
    bool gaveUp() const { return m_gaveUp; }

    // At most largestPiece bytes, fewer at the end of the file. They are there until the next call.
    static constexpr int64_t largestPiece = 1 << 16;
    std::string_view piece(int64_t at, int64_t size);
    bool has(int64_t at, std::string_view bytes) { return piece(at, int64_t(bytes.size())) == bytes; }
    // The first place of these bytes, searched from an offset on; -1 without one.
    int64_t find(std::string_view bytes, int64_t from, int64_t searched);

    // Numbers are big-endian until this is called.
    void useLittleEndian(bool little = true) { m_isLittle = little; }
    uint8_t u8(int64_t at) { return uint8_t(number(at, 1)); }
    uint16_t u16(int64_t at) { return uint16_t(number(at, 2)); }
    uint32_t u32(int64_t at) { return uint32_t(number(at, 4)); }
    uint64_t u64(int64_t at) { return number(at, 8); }

private:
    uint64_t number(int64_t at, int size);

    _tvk_iostream_* m_stream;
    int64_t m_size, m_readerStop;
    std::vector<char> m_window;
    int64_t m_windowStart = 0;
    int64_t m_bytesLeft = 1 << 30;  // to be read
    bool m_isFirstPage, m_isLittle = false, m_gaveUp = false;
};
