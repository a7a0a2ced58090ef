// Threads that read from disks for the window, its lists and hot folders. A disk may never answer, so nobody
// waits for them: they own what they work with, and only the program's end waits for them, for a while.
#pragma once

#include <chrono>
#include <functional>

// Both for the GUI thread.
void startDiskThread(std::function<void()> work);
bool waitForDiskThreads(std::chrono::milliseconds patience);  // false when some still run

// The first object of main(). When threads still run at its end, the process ends at once: they would crash
// on the libraries' static objects, which are destroyed next.
struct DiskThreadGuard {
    ~DiskThreadGuard();
};
