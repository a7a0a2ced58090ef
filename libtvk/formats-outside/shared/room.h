// Some libraries end the whole program, or wait for ever, when they get no memory.
#pragma once

#include <cstdint>

#include "libtvk/api/library.h"

// Whether the system would now give so many bytes, and start the threads. Nothing is taken.
bool tvkHasRoomFor(int64_t bytes, int threads = tvkGetOmpMaxThread());
