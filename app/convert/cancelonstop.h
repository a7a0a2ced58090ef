#pragma once

#include <atomic>

// Makes a load or a save cancellable: an external program may take minutes for one picture.
template <class Params>
void cancelOnStop(const std::atomic<bool>& stop, Params& params)
{
    params.Progress = [](int, int, void* flag) -> int {
        return *static_cast<const std::atomic<bool>*>(flag);
    };
    params.ProgressData = const_cast<std::atomic<bool>*>(&stop);
}
