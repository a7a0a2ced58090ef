// Work shared among threads.
#pragma once

#include <cstdint>
#include <functional>

// Into how many parts a job over this many bytes of pixels is worth dividing, at most tvkGetOmpMaxThread().
int tvkPartsFor(int64_t bytes);

// Calls part(0) to part(parts - 1), each on a thread of its own, and returns when all are done. An exception
// reaches the caller.
void tvkInParallel(int parts, const std::function<void(int)>& part);

// Calls rows(first, end) for bands that make up a picture, in as many parts as it is worth.
void tvkRowsInParallel(int height, int rowBytes, const std::function<void(int, int)>& rows);
