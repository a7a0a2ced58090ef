// Our open file as LibRaw's input, so that facts and previews do not cost the reading of all of it.
#pragma once

#include <libraw/libraw.h>

#include <algorithm>
#include <functional>

#include "libtvk/core/io/stream.h"

class LibRawSource : public LibRaw_abstract_datastream {
public:
    explicit LibRawSource(_tvk_iostream_* stream) : m_file(stream->File), m_size(stream->Size) {}

    // From now on `step` is called every now and then, as LibRaw tells of no progress while it decodes, and
    // reads are counted anew.
    void watch(std::function<void()> step)
    {
        m_step = std::move(step);
        m_readsBehindEnd = m_bytesAsked = 0;
    }
    int64_t bytesAsked() const { return m_bytesAsked; }
    // Decoders look a few bytes ahead.
    bool hasRunOut() const { return m_readsBehindEnd > 8; }

    int valid() override { return 1; }
    int read(void* to, size_t size, size_t count) override
    {
        const size_t there = fread(to, size, count, m_file);
        note(size * count, there > 0 || size * count == 0);
        return int(there);
    }
    int get_char() override
    {
        const int byte = getc_unlocked(m_file);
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
    char* gets(char* text, int room) override { return fgets(text, room, m_file); }
    int scanf_one(const char* format, void* value) override { return fscanf(m_file, format, value); }
    int eof() override { return tell() >= m_size; }
    void* make_jas_stream() override { return nullptr; }

private:
    void note(size_t bytes, bool found)
    {
        const size_t bytesPerStep = 32 << 10;
        m_readsBehindEnd += !found;
        m_bytesAsked += int64_t(bytes);
        if ((m_sinceStep += bytes) >= bytesPerStep && m_step) {
            m_sinceStep = 0;
            m_step();
        }
    }

    FILE* const m_file;
    const INT64 m_size;
    std::function<void()> m_step;
    size_t m_sinceStep = 0;
    int64_t m_bytesAsked = 0, m_readsBehindEnd = 0;
};
