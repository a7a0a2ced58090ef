#pragma once

// Lets the signals that ask the program to end close its windows, as the user would. Desktops send them at
// logout, and the settings would be lost. A second signal ends the program at once.
void closeWindowsOnEndSignals();
