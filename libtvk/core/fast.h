// Put TVK_FAST before a function with a hot loop: the compiler adds an AVX2 version, and the loader picks one
// at start-up. That happens before the sanitizers are ready, so it is off in their builds.
#pragma once

#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && \
    !defined(__clang__)
#    define TVK_FAST __attribute__((target_clones("avx2", "default")))
#else
#    define TVK_FAST
#endif
