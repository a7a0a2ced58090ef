// What users do in one go: ways to the dialogs and runs that single steps at random hardly find.
#pragma once

#include "fuzz/window/fields.h"
#include "fuzz/window/steps.h"

// One of them, for the main window. Its steps leave to Chooser what depends on the window, as "set ? ?".
QList<Step> habit(const Chance& below);
