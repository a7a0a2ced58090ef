// How much an XML text in UTF-8 asks of its reader. Some call themselves for each level of elements, or
// compare each attribute with all others.
#pragma once

#include <QByteArray>

struct XmlExtent {
    int depth = 0;       // of the innermost element
    int attributes = 0;  // the most that one element has
    int names = 0;       // of all elements and attributes, without the items of XMP's lists
    int namespaces = 0;
};

XmlExtent extentOfXml(const QByteArray& text);
