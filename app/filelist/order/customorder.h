// A user-defined order of a folder's files, stored in a hidden file in that folder.
#pragma once

#include <QString>
#include <QVector>

class ItemData;
class ItemViewSettings;

// Files missing from the stored order come last, sorted by name.
void applyCustomOrder(const QString& folder, const ItemViewSettings& settings, QVector<ItemData*>& items);
void writeCustomOrder(const QString& folder, const QVector<ItemData*>& items);
