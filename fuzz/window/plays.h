// A play: somebody uses the program for a while, in isolation.
#pragma once

#include <functional>
#include <optional>

#include "fuzz/window/steps.h"

// Starts the program and does these steps until none is left.
typedef std::function<void(const std::function<std::optional<Step>()>&)> Use;

// They return the exit code, and take a file descriptor for what the program prints. The random steps are
// noted in the file as lines of text.
int playAtRandom(const Use& use, unsigned seed, int count, const QString& path, int output = -1);
int repeatSteps(const Use& use, const QString& path, int output = -1);
