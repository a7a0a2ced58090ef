#pragma once

#include <string>

#include "tests/support/memoryfile.h"

// Reads a file cut short and with changed bytes, about so many times each. Every load must end with a
// documented result.
void damage(const std::string& whole, int format, size_t trials);
// The same for formats to which the file's name matters: path is a link to file.
void damage(const std::string& whole, int format, size_t trials, MemoryFile& file, const std::string& path);

// Sound files of every format are what scripts/fuzz needs to start from. Only the name's extension counts.
void keepAsSeed(const std::string& content, int format, const std::string& name = {});
