// Files that are read, changed in memory and written as a whole. The functions return result codes.
#pragma once

#include <functional>
#include <string>

// Only ordinary files: reading from a pipe may never end.
short tvkReadWholeFile(const char* path, std::string* content);
// Writes through a SafeFile. Fails if the file's owner cannot be preserved.
short tvkWriteWholeFile(const char* path, const std::string& content);

// Reads the source, applies `change` and writes the result. Nothing is written if `change` fails, or if the
// content is unchanged and the destination is the source.
short tvkEditFile(const char* source, const char* destination,
                  const std::function<short(const std::string& content, std::string* changed)>& change);
