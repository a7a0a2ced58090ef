// What the plug-in folder adds to the format table, apart from the rows of the format modules.
#pragma once

#include "libtvk/core/module.h"

// Adds a row for each Susie filter and each writer plug-in.
void tvkAddPluginRows(FormatRows& table);
// Hooks in external libraries and programs that read some of the built-in formats better. Each is tried
// before or after the built-in reader.
void tvkAddOutsideReaders(FormatRows& table);
