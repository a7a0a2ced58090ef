// Running out of memory on purpose.
#pragma once

#include <functional>

// Repeats the call, letting one more allocation succeed each time, until none fails. Each call must return
// tvkOk, or tvkNoMemory if an allocation failed.
void starve(const std::function<short()>& call);
