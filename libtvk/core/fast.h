// TVK_FAST before a function with a hot loop: the compiler makes a second version for processors with AVX2,
// and the right one is chosen when the program starts, which is too early for the sanitizers.
#pragma once

#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && \
    !defined(__clang__)
#    define TVK_FAST __attribute__((target_clones("avx2", "default")))
#else
#    define TVK_FAST
#endif
