// Threads that read from disks for the lists. A disk may never answer, so no list waits for its threads: they
// own what they work with, and only the program's end waits for them, for a while.
#pragma once

#include <chrono>
#include <functional>

// Both for the interface thread.
void startDiskThread(std::function<void()> work);
bool waitForDiskThreads(std::chrono::milliseconds patience);  // false when some still run
