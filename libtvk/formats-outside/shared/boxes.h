// The boxes of HEIF, AVIF, JPEG 2000 and JPEG XL files.
#pragma once

#include <functional>

#include "libtvk/core/beside/beside.h"

struct Box {
    uint32_t type = 0;
    int64_t start = 0, end = 0;  // of its content
};

// Calls visit(box) for each box between two offsets. Returns the offset behind the last one.
int64_t tvkEachBox(FileBytes& file, int64_t from, int64_t end, const std::function<void(const Box&)>& visit);

// The answer for a file of boxes; `judge` has one for each box that is not `harmless`, as tvkIsListed takes
// it.
uint32_t tvkBesideInBoxes(FileBytes& file, std::string_view harmless,
                          const std::function<uint32_t(const Box&)>& judge);
// For an unknown box: short ones are notes of programs.
uint32_t tvkUnknownBox(const Box& box);
