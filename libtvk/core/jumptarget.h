// Error handling for C codecs that report failures with longjmp.
#pragma once

#include <csetjmp>
#include <type_traits>

// The target of such a jump. Jumping over objects with destructors is undefined, so codec functions that can
// fail are called from a function passed to run(), which must hold only trivially destructible values.
class JumpTarget {
public:
    // Returns false if the codec reported an error.
    template <class Steps>
    bool run(const Steps& steps)
    {
        static_assert(std::is_trivially_destructible<Steps>::value, "the codec jumps over it");
        return land([](const void* call) { (*static_cast<const Steps*>(call))(); }, &steps);
    }
    // To be called from the codec's error handler.
    [[noreturn]] void jump() { longjmp(m_place, 1); }

private:
    bool land(void (*call)(const void*), const void* steps);

    jmp_buf m_place;
};
