// For codecs written in C that leave a function which fails by a jump.
#pragma once

#include <csetjmp>
#include <type_traits>

// Where such a jump ends. A jump over objects with destructors is undefined, so the codec's functions that
// can fail are called in steps for run(), which hold plain values only.
class JumpTarget {
public:
    // False when the codec gives up.
    template <class Steps>
    bool run(const Steps& steps)
    {
        static_assert(std::is_trivially_destructible<Steps>::value, "the codec jumps over it");
        return land([](const void* call) { (*static_cast<const Steps*>(call))(); }, &steps);
    }
    // For the codec's error function.
    [[noreturn]] void jump() { longjmp(m_place, 1); }

private:
    bool land(void (*call)(const void*), const void* steps);

    jmp_buf m_place;
};
