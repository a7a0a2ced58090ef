// Start and end of the library, its threads and its plug-in folder.
#pragma once

void tvkSetExeArg(const char* programPath);
// Without allFormats the specialist formats stay out. Later calls only count.
void tvkInitLibraryEx(bool allFormats, const char* const* plugins = nullptr, int pluginCount = 0);
void tvkExitLibrary();

// Threads that one call of the library may use.
void tvkSetOmpMaxThread(int count);
int tvkGetOmpMaxThread();

const char* tvkPluginsGetPathname(char* buffer = nullptr);  // ends with "/"
void tvkSetPluginsPathname(const char* path);
