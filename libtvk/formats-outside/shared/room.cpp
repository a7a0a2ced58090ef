#include "libtvk/formats-outside/shared/room.h"

#include <sys/mman.h>

#include <condition_variable>
#include <mutex>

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

bool hasRoomFor(int64_t bytes, int threads)
{
    // For each thread malloc reserves addresses. They take no memory, but count where addresses are limited.
    const int64_t stack = 8 << 20, addresses = 64 << 20;
    const Mapping memory(bytes + stack * threads, PROT_READ | PROT_WRITE);
    const Mapping reserved(addresses * (threads + 1), PROT_NONE);
    return memory.isThere() && reserved.isThere();
}

// What all present uses may take. How much of it they have taken already is not known.
std::mutex lock;
std::condition_variable hasChanged;
int users = 0, usedThreads = 0;
int64_t usedBytes = 0;

}  // namespace

CodecRoom::CodecRoom(int64_t bytes, int threads) : m_bytes(bytes), m_threads(threads)
{
    std::unique_lock<std::mutex> locked(lock);
    while (!(m_isThere = hasRoomFor(usedBytes + bytes, usedThreads + threads)) && users > 0)
        hasChanged.wait(locked);
    if (!m_isThere)
        return;
    ++users;
    usedBytes += bytes;
    usedThreads += threads;
}

CodecRoom::~CodecRoom()
{
    if (!m_isThere)
        return;
    const std::lock_guard<std::mutex> locked(lock);
    --users;
    usedBytes -= m_bytes;
    usedThreads -= m_threads;
    hasChanged.notify_all();
}
