// Dragged files of a list. Other programs see their URLs; the list itself takes the rows from the object.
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
