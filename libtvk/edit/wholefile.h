// Files that are read, changed in memory and written as a whole. The functions return result codes.
#pragma once

#include <functional>
#include <string>

// Only ordinary files: reading from a pipe may never end.
short tvkReadWholeFile(const char* path, std::string* content);
// Through a SafeFile. Refuses a file that would get another owner.
short tvkWriteWholeFile(const char* path, const std::string& content);

// Writes what the change makes of the source's content, unless it fails or there is nothing new.
short tvkEditFile(const char* source, const char* destination,
                  const std::function<short(const std::string& content, std::string* changed)>& change);
