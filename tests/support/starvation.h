// Running out of memory on purpose.
#pragma once

#include <functional>

// Runs the call with ever more allocations until it has enough of them. Each time it must answer tvkOk, or
// tvkNoMemory when an allocation has failed.
void starve(const std::function<short()>& call);
