// The headers of coded pictures.
#pragma once

#include <cstdint>
#include <string>

struct HeifSequence {
    int64_t pixels = 0;  // of a coded picture
    bool hasRandomColours = false;
};

// A "sequence parameter set" of H.265.
HeifSequence hevcSequence(std::string unit);
// From the first bytes of an AV1 picture. Empty for anything else.
HeifSequence av1Sequence(std::string_view data);
