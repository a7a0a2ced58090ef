// Where Ghostscript's interpreter library is.
#pragma once

#include <string>

// The first of: our own copy in the plug-in folder, what the environment names, the newest installed one.
// The folder is that of its PostScript files, and empty when the library knows it. True for our own copy.
bool GSLocateDll(std::string* library, std::string* folder);
