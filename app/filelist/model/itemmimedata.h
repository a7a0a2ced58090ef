// Drag data of a file list. Other programs see URLs; the list itself reads the rows from this object.
#pragma once

#include <QMimeData>

#include "app/filelist/model/itemlist.h"

class ItemMimeData : public QMimeData {
    Q_OBJECT

public:
    static constexpr const char* itemListType = "pexolt/item-list";
    static constexpr const char* indexListType = "pexolt/index-list";

    bool hasFormat(const QString& type) const override;

    QVector<Item> items;
    QVector<int> rows;
};
