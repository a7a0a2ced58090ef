#include "libtvk/formats/png/codec.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>

#include "libtvk/core/bitmap/memory.h"

namespace {

FILE* fileOf(png_structp png)
{
    return static_cast<_tvk_iostream_*>(png_get_io_ptr(png))->File;
}

void readBytes(png_structp png, png_bytep data, size_t size)
{
    if (fread(data, 1, size, fileOf(png)) != size)
        png_error(png, "Read error");
}

void writeBytes(png_structp png, png_bytep data, size_t size)
{
    if (fwrite(data, 1, size, fileOf(png)) != size)
        png_error(png, "Write error");
}

void flushNothing(png_structp) {}

[[noreturn]] void giveUp(png_structp png, png_const_charp)
{
    static_cast<PngCodec*>(png_get_error_ptr(png))->jump();
}

void ignoreWarning(png_structp, png_const_charp) {}

}  // namespace

// A picture's profiles may inflate to any size, so libpng's allocations are limited in total.
void* PngCodec::allocate(png_structp png, png_alloc_size_t size)
{
    PngCodec* const self = static_cast<PngCodec*>(png_get_mem_ptr(png));
    if (int64_t(size) > tvkMemoryLimit - self->m_allocated)
        return nullptr;
    void* const memory = malloc(size);
    self->m_allocated += int64_t(malloc_usable_size(memory));
    return memory;
}

void PngCodec::release(png_structp png, void* memory)
{
    static_cast<PngCodec*>(png_get_mem_ptr(png))->m_allocated -= int64_t(malloc_usable_size(memory));
    free(memory);
}

// Up to here libpng reports an error by returning null; from now on it uses longjmp.
void PngCodec::finishSetUp()
{
    if (!png)
        return;
    png_set_error_fn(png, this, giveUp, ignoreWarning);
    run([this] { info = png_create_info_struct(png); });
}

PngDecoder::PngDecoder(_tvk_iostream_* stream)
{
    png = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr, this, allocate, release);
    finishSetUp();
    if (!png)
        return;
    png_set_read_fn(png, stream, readBytes);
    // Of a packed profile. A file with a longer chunk than this would be refused.
    png_set_chunk_malloc_max(png, png_alloc_size_t(std::max<int64_t>(stream->Size, tvkMaxMetadataSize)));
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_ALWAYS, pngCodePoints, 1);
    // It would unpack texts of any size, and drop without a word what is too much for it.
    static const png_byte ownTexts[] = "tEXt\0zTXt\0iTXt\0eXIf";
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, ownTexts, 4);
    // A small buffer, because the last, partly filled one of a truncated file is lost.
    png_set_compression_buffer_size(png, 1024);
}

PngEncoder::PngEncoder(_tvk_iostream_* stream)
{
    png =
        png_create_write_struct_2(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr, this, allocate, release);
    finishSetUp();
    if (png)
        png_set_write_fn(png, stream, writeBytes, flushNothing);
}
