// What the columns of a file list are called and show.
#pragma once

#include <QString>

class ItemData;

QString columnTitle(int column);
// Of all columns but the row's number. Empty while a fact is not known.
QString columnText(const ItemData& item, int column);
