// The titles and cell texts of a file list's columns.
#pragma once

#include <QString>

class ItemData;

QString columnTitle(int column);
// Handles every column except the row number. Empty while the value is unknown.
QString columnText(const ItemData& item, int column);
