// The program's entry in the context menu of folders: a hidden per-user desktop entry, which file managers
// offer under "Open With". Registering and unregistering run helper programs and may block briefly.
#pragma once

#include <QString>

bool ShellVerbExists();
bool RegisterShellVerb(const QString& caption);  // keeps the default application for folders
bool UnregisterShellVerb();
