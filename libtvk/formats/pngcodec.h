// libpng's records of one picture.
#pragma once

#include <png.h>

#include <csetjmp>
#include <type_traits>

#include "../core/module.h"

// libpng leaves a function that fails by a jump, and a jump over objects with destructors is undefined. So
// its functions that can fail are called in steps for run(), which hold plain values only.
class PngCodec {
public:
    png_structp png = nullptr;
    png_infop info = nullptr;

    PngCodec(const PngCodec&) = delete;
    PngCodec& operator=(const PngCodec&) = delete;

    bool ready() const { return info; }  // false without memory

    // False when libpng gives up.
    template <class Steps>
    bool run(const Steps& steps)
    {
        static_assert(std::is_trivially_destructible<Steps>::value, "libpng jumps over it");
        return land([](const void* call) { (*static_cast<const Steps*>(call))(); }, &steps);
    }

protected:
    PngCodec() = default;
    ~PngCodec() = default;
    void finishSetUp();
    static void* allocate(png_structp png, png_alloc_size_t size);
    static void release(png_structp png, void* memory);

private:
    bool land(void (*call)(const void*), const void* steps);
    [[noreturn]] static void giveUp(png_structp png, const char* reason);

    jmp_buf landing_;
    int64_t allocated_ = 0;
};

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
