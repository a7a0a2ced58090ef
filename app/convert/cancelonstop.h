#pragma once

#include <atomic>

#include "app/core/settings/loadsettings.h"

// Makes a load or a save cancellable: an external program may take minutes for one picture.
inline int isStopRequested(int, int, void* flag)
{
    return *static_cast<const std::atomic<bool>*>(flag);
}

template <class Params>
void cancelOnStop(const std::atomic<bool>& stop, Params& params)
{
    params.Progress = isStopRequested;
    params.ProgressData = const_cast<std::atomic<bool>*>(&stop);
}

inline void cancelOnStop(const std::atomic<bool>& stop, TVKLoadSettings& settings)
{
    settings.progress = isStopRequested;
    settings.progressData = const_cast<std::atomic<bool>*>(&stop);
}
