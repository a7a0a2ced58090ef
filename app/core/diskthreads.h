// Threads that access disks for the window, the lists and the hot folders. A disk may hang, so these threads
// own their data and are never joined. Only program exit waits for them, with a timeout.
#pragma once

#include <chrono>
#include <functional>

// GUI thread only.
void startDiskThread(std::function<void()> work);
bool waitForDiskThreads(std::chrono::milliseconds patience);  // false when some still run

// Must be the first object in main(). If threads are still running when it is destroyed, the process exits at
// once: they would crash on the libraries' static objects, which are destroyed next.
struct DiskThreadGuard {
    ~DiskThreadGuard();
};
