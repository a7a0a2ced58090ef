// Adapts our open file to LibRaw's input interface, so that properties and previews can be read without
// loading the whole file.
#pragma once

#include <libraw/libraw.h>

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/io/stream.h"

class LibRawSource : public LibRaw_abstract_datastream {
public:
    explicit LibRawSource(_tvk_iostream_* stream) : m_file(stream->File), m_size(stream->Size) {}

    // From now on `step` is called periodically, because LibRaw reports no progress while decoding. Once it
    // returns false, reads hit end of file, which speeds up decoders that ignore cancellation. Resets the
    // byte counters.
    void watch(std::function<bool()> step)
    {
        m_step = std::move(step);
        m_bytesBehindEnd = m_bytesAsked = 0;
    }
    int64_t bytesAsked() const { return m_bytesAsked; }
    // Decoders look a few bytes ahead.
    bool hasRunOut() const { return m_bytesBehindEnd > 16; }

    // LibRaw appends to the camera's name without checking the buffer size, and aborts the program on
    // overflow. So a name that is read from the current position is truncated.
    void expectName() { m_namePlace = tell(); }

    // Reads `count` numbers of `size` bytes each without moving the position. Those past the end are 0.
    std::vector<uint32_t> peekNumbers(int count, int size, bool bigEndian)
    {
        std::vector<unsigned char> bytes(size_t(count) * size);
        seek(-read(bytes.data(), 1, bytes.size()), SEEK_CUR);
        std::vector<uint32_t> numbers(count);
        for (int i = 0; i < count; ++i)
            numbers[i] = ExifOrder{bigEndian}.get(&bytes[i * size], size);
        return numbers;
    }

    int valid() override { return 1; }
    int read(void* to, size_t size, size_t count) override
    {
        const bool isLongName = isAtName() && size * count > longestName;
        const size_t there = m_isOver ? 0 : fread(to, size, count, m_file);
        if (isLongName)
            static_cast<char*>(to)[longestName] = 0;
        note(size * count, there > 0 || size * count == 0);
        return int(there);
    }
    int get_char() override
    {
        const int byte = m_isOver ? EOF : getc_unlocked(m_file);
        note(1, byte != EOF);
        return byte;
    }
    int seek(INT64 offset, int whence) override
    {
        const INT64 base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? tell() : m_size;
        return fseeko(m_file, std::clamp<INT64>(offset, -base, m_size - base) + base, SEEK_SET);
    }
    INT64 tell() override { return ftello(m_file); }
    INT64 size() override { return m_size; }
    char* gets(char* text, int room) override
    {
        return fgets(text, isAtName() ? std::min(room, longestName + 1) : room, m_file);
    }
    int scanf_one(const char* format, void* value) override { return fscanf(m_file, format, value); }
    int eof() override { return tell() >= m_size; }
    void* make_jas_stream() { return nullptr; }  // overrides a function that LibRaw has only up to 0.20

private:
    static constexpr int longestName = 40;

    bool isAtName() { return m_namePlace >= 0 && std::exchange(m_namePlace, -1) == tell(); }
    void note(size_t bytes, bool found)
    {
        const size_t bytesPerStep = 32 << 10;
        // A damaged count can keep LibRaw in the headers for hours.
        const int mostReadsInVain = 30000;
        if (!m_step && !found && ++m_readsInVain > mostReadsInVain)
            throw LIBRAW_EXCEPTION_IO_EOF;
        m_bytesBehindEnd += found ? 0 : int64_t(bytes);
        m_bytesAsked += int64_t(bytes);
        if ((m_sinceStep += bytes) >= bytesPerStep && m_step) {
            m_sinceStep = 0;
            m_isOver |= !m_step();
        }
    }

    FILE* const m_file;
    const INT64 m_size;
    std::function<bool()> m_step;
    INT64 m_namePlace = -1;
    bool m_isOver = false;
    size_t m_sinceStep = 0;
    int64_t m_readsInVain = 0, m_bytesAsked = 0, m_bytesBehindEnd = 0;
};
