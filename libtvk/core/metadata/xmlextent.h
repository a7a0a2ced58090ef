// How much an XML text in UTF-8 asks of its reader. Some call themselves for each level of elements, or
// compare each attribute with all others.
#pragma once

#include <string_view>

struct XmlExtent {
    int depth = 0;       // of the innermost element
    int attributes = 0;  // the most that one element has
    int names = 0;       // of all elements and attributes, without the items of XMP's lists
    int namespaces = 0;
    int references = 0;  // to characters
    int parts = 0;       // all elements and attributes
    // The most names that belong together: those of one element, or of all descriptions of the outermost
    // level, which XMP takes as one.
    int siblings = 0;
};

XmlExtent extentOfXml(std::string_view text);
