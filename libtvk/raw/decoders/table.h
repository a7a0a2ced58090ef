// Our decoders by their names.
#pragma once

#include <string_view>

#include "libtvk/raw/raw.h"

enum DecoderOutput {
    FillsMosaic = 1,     // raw_image
    FillsPixels = 2,     // image
    FillsEvenSides = 4,  // image, in blocks of 2 x 2 pixels
};

// Null when we have none of that name.
RAW::Decoder decoderNamed(std::string_view name);
// A damaged file can ask a decoder for a buffer that it knows nothing of.
bool decoderFills(RAW::Decoder decoder, DecoderOutput output);
