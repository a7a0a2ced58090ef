// Sorts the entries of a file list.
#pragma once

#include <QVector>

#include "app/filelist/settings/itemviewsettings.h"

class ItemData;

class ItemSort {
public:
    enum NameMethod { ByNumbers = 0, ByLocale = 1, WithoutCase = 2 };

    // Natural order, ignoring blanks and case. Negative if a comes first.
    static int compareFilename(const QString& a, const QString& b);

    // ".." comes first, then usually the folders. Files that lack the sort value come last, by name. Ties are
    // broken by name, then by the previous order.
    static void sort(QVector<ItemData*>& items, const ItemViewSettings& settings);
};
