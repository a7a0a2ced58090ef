#include "libtvk/formats-outside/shared/room.h"

#include <sys/mman.h>

namespace {

class Mapping {
public:
    Mapping(int64_t bytes, int access)
        : m_size(size_t(bytes)), m_start(mmap(nullptr, m_size, access, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0))
    {
    }
    ~Mapping()
    {
        if (isThere())
            munmap(m_start, m_size);
    }
    Mapping(const Mapping&) = delete;
    Mapping& operator=(const Mapping&) = delete;

    bool isThere() const { return m_start != MAP_FAILED; }

private:
    const size_t m_size;
    void* const m_start;
};

}  // namespace

bool tvkHasRoomFor(int64_t bytes, int threads)
{
    // For each thread malloc reserves addresses. They take no memory, but count where addresses are limited.
    const int64_t stack = 8 << 20, addresses = 64 << 20;
    const Mapping memory(bytes + stack * threads, PROT_READ | PROT_WRITE);
    const Mapping reserved(addresses * (threads + 1), PROT_NONE);
    return memory.isThere() && reserved.isThere();
}
