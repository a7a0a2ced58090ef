// Where Ghostscript's interpreter library is.
#pragma once

#include <string>

// Finds the first of: our own copy in the plug-in folder, the library that the environment names, the newest
// installed one. `folder` gets the folder of its PostScript files, or is empty when the library finds them
// itself. Returns true for our own copy.
bool GSLocateDll(std::string* library, std::string* folder);
