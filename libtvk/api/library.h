// Initialisation and shutdown of the library, its threads and its plug-in folder.
#pragma once

#include <string>
#include <vector>

void tvkSetExeArg(const char* programPath);
// Without allFormats the specialist formats are left out. Calls nest: later ones only raise a reference
// count.
void tvkInitLibraryEx(bool allFormats, const char* const* plugins = nullptr, int pluginCount = 0);
void tvkExitLibrary();

// The number of threads that one library call may use.
void tvkSetOmpMaxThread(int count);
int tvkGetOmpMaxThread();

const char* tvkPluginsGetPathname(char* buffer = nullptr);  // ends with "/"
void tvkSetPluginsPathname(const char* path);
// Those that the library was built to use, but that are no longer installed. Their formats are not offered.
std::vector<std::string> tvkMissingLibraries();
