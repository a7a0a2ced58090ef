// The program's entry in the context menu of folders: a hidden desktop entry of the user's, which file
// managers offer under "Open With". The two changes run helper programs, and take a moment.
#pragma once

#include <QString>

bool ShellVerbExists();
bool RegisterShellVerb(const QString& caption);  // what opens folders by default stays the same
bool UnregisterShellVerb();
