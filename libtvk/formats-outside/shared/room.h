// Some libraries end the whole program when they get no memory.
#pragma once

#include <cstdint>

// Whether the system would now give so many bytes. They are not taken.
bool tvkHasRoomFor(int64_t bytes);
