// Puts the files of a list into order.
#pragma once

#include <QVector>

#include "app/filelist/settings/itemviewsettings.h"

class ItemData;

class ItemSort {
public:
    enum NameMethod { ByNumbers = 0, ByLocale = 1, WithoutCase = 2 };

    // Below 0 when the first name comes first: numbers count by their value, blanks and case do not count.
    static int compareFilename(const QString& a, const QString& b);

    // ".." comes first, then as a rule the folders. Files without the fact that is asked for come last, by
    // name. What is equal is ordered by name, and then stays as it was.
    static void sort(QVector<ItemData*>& items, const ItemViewSettings& settings);
};
