// Some libraries end the whole program, or wait for ever, when they get no memory.
#pragma once

#include <cstdint>

#include "libtvk/api/library.h"

// Keeps room for one use of such a library, on all threads of this program. As long as the system would not
// give so many bytes and start the threads, it waits for the other uses to end. Nothing is taken.
class CodecRoom {
public:
    explicit CodecRoom(int64_t bytes, int threads = tvkGetOmpMaxThread());
    ~CodecRoom();
    CodecRoom(const CodecRoom&) = delete;
    CodecRoom& operator=(const CodecRoom&) = delete;

    // False when there is too little even without the others.
    bool isThere() const { return m_isThere; }

private:
    const int64_t m_bytes;
    const int m_threads;
    bool m_isThere;
};
