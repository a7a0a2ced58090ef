// Looks for faults by many plays at random.
#pragma once

#include "fuzz/window/plays.h"

// Each fault's shortest steps are written to a file in the folder. Returns the exit code. Before any thread
// starts.
int search(const Use& use, int seconds, int processors, unsigned seed, const QString& folder);
