// The header of OpenEXR files. The library allocates memory for whatever size it declares, so it is checked
// here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "libtvk/core/module.h"

struct ExrWindow {
    int64_t left = 0, top = 0, right = -1, bottom = -1;  // right and bottom are inclusive

    int64_t width() const { return right - left + 1; }
    int64_t height() const { return bottom - top + 1; }
    bool contains(const ExrWindow& other) const
    {
        return left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
    }
};

struct ExrChannel {
    std::string_view name;
    const uint8_t* facts;  // type, linearity and sampling
};
const size_t exrChannelFacts = 16;
const uint32_t exrMagic = 20000630;

// A picture of its own; most files have one.
struct ExrPart {
    struct Attribute {
        std::string_view name, whole;  // from its name to the end of its value
    };

    ExrWindow display, data;
    ExrWindow tile = {0, 0, 0, 0};
    std::string_view name, type;
    std::vector<ExrChannel> channels;  // by name, as they follow one another in the pixel data
    std::vector<Attribute> attributes;
    int compression = 0;
    uint32_t chunks = 0;  // given in files with several parts
    int previewWidth = 0, previewHeight = 0;
    const uint8_t* preview = nullptr;  // red, green, blue and alpha
    std::vector<double> chromaticities;
};

struct ExrHeader {
    uint32_t flags = 0;
    std::vector<ExrPart> parts;
    size_t size = 0;

    bool hasSeveralParts() const { return flags & 0x1000; }
    bool isTiled(const ExrPart& part) const
    {
        return hasSeveralParts() ? part.type == "tiledimage" : bool(flags & 0x200);
    }
    // Pixels with any number of samples at different depths.
    bool isDeep(const ExrPart& part) const
    {
        return hasSeveralParts() ? part.type.substr(0, 4) == "deep" : bool(flags & 0x800);
    }
};

// False if this is no OpenEXR file, or a damaged header. The header refers to the bytes of `in`.
bool exrReadHeader(ByteReader& in, ExrHeader* header);
