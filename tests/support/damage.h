#pragma once

#include <string>

#include "tests/support/memoryfile.h"

// Loads truncated and corrupted copies of a file, about `trials` of each kind. Every load must return a
// documented result.
void damage(const std::string& whole, int format, size_t trials);
// The same for formats that depend on the file name: `path` is a link to `file`.
void damage(const std::string& whole, int format, size_t trials, MemoryFile& file, const std::string& path);

// Saves a valid file as a seed for scripts/fuzz, if RAVINEX_SEEDS names a folder. Only the name's extension
// is used.
void keepAsSeed(const std::string& content, int format, const std::string& name = {});
