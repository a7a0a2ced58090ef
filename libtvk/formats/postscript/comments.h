// What the comments of a PostScript file say about its pages.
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
    int PictureWidth = 0, PictureHeight = 0;  // of the only picture on the page, when a paint program says so
    // As they stand in the file; empty when there are none.
    std::string Profile, PhotoshopResources;
};

PostscriptComments tvkReadPostscriptComments(const char* text, size_t size);

// Both numbers of "%!PS-Adobe-3.0 EPSF-3.0" are there.
bool tvkIsEncapsulated(const std::string& firstLine);

// Numbers with blanks between them, in every locale. False when one is missing.
bool tvkReadReals(const char* text, std::initializer_list<double*> values);
