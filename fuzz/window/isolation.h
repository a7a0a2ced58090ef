// Keeps the program away from the user: it works in a temporary folder, which is its home too, and can
// neither write elsewhere nor reach the network, the desktop's services or other programs.
#pragma once

#include "tests/app/support/picturefolder.h"

class Isolation {
public:
    Isolation();  // before any thread starts

private:
    PictureFolder m_folder;  // with some pictures; the current folder
};
