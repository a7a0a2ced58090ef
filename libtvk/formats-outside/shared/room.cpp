#include "libtvk/formats-outside/shared/room.h"

#include <sys/mman.h>

bool tvkHasRoomFor(int64_t bytes)
{
    void* const room =
        mmap(nullptr, size_t(bytes), PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return room != MAP_FAILED && !munmap(room, size_t(bytes));
}
