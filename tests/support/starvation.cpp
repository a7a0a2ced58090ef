/*
 * Replaces the program's global new and delete so that memory can run out at a chosen allocation.
 * starve sets a countdown for its own thread, runs the call and lifts the limit again, with one
 * more allocation granted each round. The loop ends with the first round in which the countdown
 * did not reach 0.
 */
#include "tests/support/starvation.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "libtvk/api/result.h"

namespace {

// Counts down this thread's allocations. The one that reaches 0 fails, as do all later ones; -1 for no limit.
thread_local int allowed = -1;

void* allocate(size_t size) noexcept
{
    if (allowed > 0)
        --allowed;
    // malloc(0) may return null, which would look like a failure.
    return allowed == 0 ? nullptr : malloc(size ? size : 1);
}

void* allocateOrThrow(size_t size)
{
    if (void* const memory = allocate(size))
        return memory;
    throw std::bad_alloc();
}

__attribute__((noinline)) void release(void* memory) noexcept
{
    free(memory);
}

}  // namespace

void starve(const std::function<short()>& call)
{
    for (int enough = 1;; ++enough) {
        allowed = enough;
        short result = -1;
        try {
            result = call();
        } catch (const std::bad_alloc&) {
            // The result stays -1, which fails the check below.
        }
        // Must be read before the limit is lifted, and the limit must be lifted before the check,
        // whose message may allocate memory itself.
        const bool failed = allowed == 0;
        allowed = -1;
        EXPECT_TRUE(result == tvkOk || (failed && result == tvkNoMemory))
            << "answer " << result << " when allocation " << enough << " fails";
        if (!failed)
            return;
    }
}

// clang-format off
void* operator new(size_t size) { return allocateOrThrow(size); }
void* operator new[](size_t size) { return allocateOrThrow(size); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return allocate(size); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept { return allocate(size); }
void operator delete(void* memory) noexcept { release(memory); }
void operator delete[](void* memory) noexcept { release(memory); }
void operator delete(void* memory, size_t) noexcept { release(memory); }
void operator delete[](void* memory, size_t) noexcept { release(memory); }
