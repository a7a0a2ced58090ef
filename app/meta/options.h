// What metadata and templates take from the settings and from other parts of the program. Start-up fills the
// record before any worker runs; afterwards it is only read.
#pragma once

#include <QStringList>

struct MetaOptions {
    int iptcCodePage = 0;  // of IPTC texts that do not say that they are UTF-8
    int commentCodePage = 0;
    // Names of the ratings and colour labels from 0 on. Without them the numbers show.
    QStringList ratingNames, colourLabelNames;
    // The number of the colour label that a file's XMP names so, 0 for none.
    int (*colourLabel)(const QString& xmpLabel) = nullptr;
};

inline MetaOptions metaOptions;
