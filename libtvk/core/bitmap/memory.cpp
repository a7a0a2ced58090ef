#include "libtvk/core/bitmap/memory.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <utility>

#include "libtvk/api/bitmap.h"

int64_t tvkMemoryLimit = int64_t(2) << 30;

namespace {

// The address sanitizer must see every release.
#if defined(__SANITIZE_ADDRESS__)
const int keptBlocks = 0;
#else
const int keptBlocks = 4;  // the picture, its reduced copy, and two for a compressing writer
#endif
const size_t smallestKept = 1 << 20;   // malloc itself reuses smaller blocks
const size_t largestKept = 160 << 20;  // a photo of 50 megapixels; keeping more would waste memory

// free() alone keeps blocks of up to 32 MB in the process, where later and larger requests cannot use them.
void returnToSystem(unsigned char* block)
{
    const size_t page = size_t(getpagesize()), before = -reinterpret_cast<uintptr_t>(block) % page;
    const size_t size = malloc_usable_size(block);
    if (size >= smallestKept)
        madvise(block + before, (size - before) / page * page, MADV_DONTNEED);
    free(block);
}

// A thread's pool of recently released blocks. It is freed when the thread ends.
struct KeptBlocks {
    unsigned char* blocks[keptBlocks + 1] = {};

    ~KeptBlocks()
    {
        for (unsigned char*& block : blocks)
            free(std::exchange(block, nullptr));  // pictures of the main thread may be released later still
    }

    // Takes the smallest block that fits, unless more than two thirds of it would be wasted. If there is
    // none, the largest of the blocks that are too small is freed, to make room for the new one.
    unsigned char* take(size_t size)
    {
        unsigned char **fitting = nullptr, **tooSmall = nullptr;
        size_t leastFitting = 3 * size, mostTooSmall = 0;
        for (unsigned char*& block : blocks) {
            const size_t there = block ? malloc_usable_size(block) : 0;
            if (there >= size && there <= leastFitting) {
                fitting = &block;
                leastFitting = there;
            } else if (there < size && there > mostTooSmall) {
                tooSmall = &block;
                mostTooSmall = there;
            }
        }
        if (fitting)
            return std::exchange(*fitting, nullptr);
        if (tooSmall)
            returnToSystem(std::exchange(*tooSmall, nullptr));
        return nullptr;
    }

    void keep(unsigned char* released)
    {
        for (int i = keptBlocks; i > 0; --i)
            blocks[i] = blocks[i - 1];
        blocks[0] = released;
        free(blocks[keptBlocks]);
        blocks[keptBlocks] = nullptr;
    }
};

thread_local KeptBlocks kept;

// Fresh memory is faulted in page by page. With huge pages of 2 MB that takes a fraction of the time.
unsigned char* withLargePages(unsigned char* block, size_t size)
{
    const size_t page = 2 << 20, before = -reinterpret_cast<uintptr_t>(block) % page;
    if (block && size >= 4 * page)
        madvise(block + before, (size - before) / page * page, MADV_HUGEPAGE);
    return block;
}

}  // namespace

unsigned char* tvkPixelsAllock(int64_t size)
{
    if (size < 0 || size > tvkMemoryLimit)
        return nullptr;
    if (size_t(size) >= smallestKept)
        if (unsigned char* block = kept.take(size_t(size)))
            return block;
    return withLargePages(static_cast<unsigned char*>(malloc(size ? size_t(size) : 1)), size_t(size));
}

unsigned char* tvkPixelsEnlarge(unsigned char* pixels, int64_t size)
{
    if (size_t(size) <= malloc_usable_size(pixels))
        return pixels;
    unsigned char* const larger = tvkPixelsAllock(size);
    if (larger)
        returnToSystem(pixels);
    return larger;
}

void tvkPixelsFree(unsigned char* pixels)
{
    const size_t size = keptBlocks && pixels ? malloc_usable_size(pixels) : 0;
    if (size >= smallestKept && size <= largestKept)
        kept.keep(pixels);
    else
        free(pixels);
}

void* tvkMemoryAlloc(size_t size)
{
    return malloc(size ? size : 1);
}

void tvkMemoryFree(void* memory)
{
    free(memory);
}
