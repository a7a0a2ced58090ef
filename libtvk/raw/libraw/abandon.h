// For work that cannot be interrupted soon enough.
#pragma once

#include <functional>

struct _ld_fileio;

// Runs the work on a thread of its own and waits for it. When the load is stopped meanwhile, answers false at
// once and lets the work come to its end alone; so it must own all that it uses.
bool runUnlessStopped(_ld_fileio* context, std::function<void()> work);
