// For work that cannot be interrupted soon enough.
#pragma once

#include <functional>

struct _ld_fileio;

// Runs the work on its own thread and waits for it. If the load is cancelled meanwhile, returns false at once
// and lets the work finish in the background, so the work must own everything it uses.
bool runUnlessStopped(_ld_fileio* context, std::function<void()> work);
