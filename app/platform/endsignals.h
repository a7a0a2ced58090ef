#pragma once

// Lets the signals that ask the program to end close its windows. Desktops send them at logout, and the
// settings would be lost. A second signal ends the program at once.
void closeWindowsOnEndSignals();
void closeWindowsForGood();  // what such a signal does
// A run may take its time to stop, but holds up no logout.
void closeWindowsOnSessionEnd();

// Whether a window that is being closed must ask nothing, because not the user closes it: a signal has come,
// or the session ends.
bool isProgramEnding();
