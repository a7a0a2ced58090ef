// Threads that access disks for the window, the lists and the hot folders. A disk may hang, so these threads
// own their data and are never joined. Only program exit waits for them, with a timeout.
#pragma once

#include <chrono>
#include <functional>

enum class DiskWork { Reads, Changes };

// GUI thread only.
void startDiskThread(std::function<void()> work, DiskWork kind = DiskWork::Reads);
bool waitForDiskThreads(std::chrono::milliseconds patience);  // false when some still run
// The same at program exit: what is being read is given up after a moment, such as a large picture whose
// decoder cannot be interrupted.
bool endDiskThreads();

// Must be the first object in main(). If threads are still running when it is destroyed, the process exits at
// once: they would crash on the libraries' static objects, which are destroyed next.
struct DiskThreadGuard {
    ~DiskThreadGuard();
};
