// Owners of libpng's structures for one picture.
#pragma once

#include <png.h>

#include "libtvk/core/jumptarget.h"
#include "libtvk/core/module.h"

class PngCodec : public JumpTarget {
public:
    png_structp png = nullptr;
    png_infop info = nullptr;

    PngCodec(const PngCodec&) = delete;
    PngCodec& operator=(const PngCodec&) = delete;

    bool ready() const { return info; }  // false when out of memory

protected:
    PngCodec() = default;
    ~PngCodec() = default;
    void finishSetUp();
    static void* allocate(png_structp png, png_alloc_size_t size);
    static void release(png_structp png, void* memory);

private:
    int64_t m_allocated = 0;
};

// The chunk with the colour space as code points, which not every version of libpng knows.
const png_byte pngCodePoints[] = "cICP";

// Reads from the stream's position on.
class PngDecoder : public PngCodec {
public:
    explicit PngDecoder(_tvk_iostream_* stream);
    ~PngDecoder() { png_destroy_read_struct(&png, &info, nullptr); }
};

class PngEncoder : public PngCodec {
public:
    explicit PngEncoder(_tvk_iostream_* stream);
    ~PngEncoder() { png_destroy_write_struct(&png, &info); }
};
