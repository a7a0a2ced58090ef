// Keeps the program away from the user: it works in a temporary folder, which is its home too, and can
// neither write elsewhere nor reach the network, the desktop's services or other programs.
#pragma once

#include <functional>

// Does it in a process of its own, whose exit code it returns, in a folder with some pictures. Before any
// thread starts. What the play prints goes to the file descriptor `output`, if there is one.
int inIsolation(const std::function<void()>& play, int output = -1);
