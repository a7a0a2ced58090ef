// Splitting work across threads.
#pragma once

#include <cstdint>
#include <functional>

// The number of threads worth using for this many bytes of pixels, at most tvkGetOmpMaxThread().
int tvkPartsFor(int64_t bytes);

// Calls part(0) to part(parts - 1), each on its own thread, and returns when all are done. Exceptions are
// rethrown in the caller.
void tvkInParallel(int parts, const std::function<void(int)>& part);

// Splits a picture into bands of rows and calls rows(first, end) for them, in parallel if that pays off.
void tvkRowsInParallel(int height, int rowBytes, const std::function<void(int, int)>& rows);
