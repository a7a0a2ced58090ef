// The settings and callbacks that the metadata and template code needs. Filled in at start-up, before any
// worker runs, and read-only afterwards.
#pragma once

#include <QStringList>

struct MetaOptions {
    int iptcCodePage = 0;  // for IPTC texts that do not declare UTF-8
    int commentCodePage = 0;
    // Names of the ratings and colour labels, indexed by number. A missing name is shown as the number.
    QStringList ratingNames, colourLabelNames;
    // Maps an XMP label text to the colour label's number, or to 0 if there is none.
    int (*colourLabel)(const QString& xmpLabel) = nullptr;
};

inline MetaOptions metaOptions;
