// Parses the document structuring comments (DSC) of a PostScript file.
#pragma once

#include <string>

#include "libtvk/core/module.h"

struct PostscriptBox {
    double left, bottom, right, top;  // in points

    double width() const { return right - left; }
    double height() const { return top - bottom; }
};

struct PostscriptComments {
    bool IsEncapsulated = false;
    int Pages = 1;
    PostscriptBox Box = {}, PreciseBox = {};
    bool HasBox = false, HasPreciseBox = false;
    int PictureWidth = 0, PictureHeight = 0;  // from "%ImageData:", which paint programs write
    // Decoded from hexadecimal; empty when there are none.
    std::string Profile, PhotoshopResources;
};

PostscriptComments tvkReadPostscriptComments(const char* text, size_t size);

// Whether the line has the form "%!PS-Adobe-3.0 EPSF-3.0", with both version numbers.
bool tvkIsEncapsulated(const std::string& firstLine);

// Parses numbers separated by blanks, independently of the locale. False when one is missing.
bool tvkReadReals(const char* text, std::initializer_list<double*> values);
