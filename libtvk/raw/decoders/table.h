// Looks up our decoders by name.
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
// Whether the decoder can fill this buffer. A damaged file can pair a decoder with the wrong kind.
bool decoderFills(RAW::Decoder decoder, DecoderOutput output);
