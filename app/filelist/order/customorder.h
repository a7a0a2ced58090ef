// The order that a user gave to the files of a folder, kept in a file of the folder.
#pragma once

#include <QString>
#include <QVector>

class ItemData;
class ItemViewSettings;

// Files that the order does not name come last, by name.
void applyCustomOrder(const QString& folder, const ItemViewSettings& settings, QVector<ItemData*>& items);
void writeCustomOrder(const QString& folder, const QVector<ItemData*>& items);
