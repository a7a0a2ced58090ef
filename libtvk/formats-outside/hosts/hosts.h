// What the plug-in folder adds to the format table besides the rows of modules.
#pragma once

#include "libtvk/core/module.h"

// A row for each Susie filter and each plug-in that writes.
void tvkAddPluginRows(FormatRows& table);
// Outside libraries and programs that read some of our own formats better. Each is tried before or behind the
// row's own reader.
void tvkAddOutsideReaders(FormatRows& table);
