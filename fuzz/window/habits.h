// What users do in one go: ways to the dialogs and runs that single steps at random hardly find.
#pragma once

#include <functional>

#include "fuzz/window/steps.h"

// One of them, for the main window. `below` gives numbers from 0 to less than its argument.
QList<Step> habit(const std::function<int(int)>& below);
