// The files that the user means: the selected or the tagged ones of a list.
#pragma once

#include <QModelIndex>
#include <QStringList>
#include <QVector>

#include "app/filelist/model/itemlist.h"

class ItemSelection {
public:
    enum Mode : unsigned {
        SelectionSelected = 0x1,
        SelectionTagged = 0x2,    // when there are any; asks when both could be meant
        SelectionFolders = 0x10,  // folders count too
    };

    explicit ItemSelection(ItemSelectionModel* selectionModel = nullptr) : m_selectionModel(selectionModel) {}

    ItemSelectionModel* selectionModel() const { return m_selectionModel; }
    ItemModel* model() const;
    bool checkTaggedFiles() const;  // whether the tagged files are others than the selected ones
    bool checkSelectedFiles(bool withFolders) const;

    // In the order of the rows, without "..". Empty when the user answers that neither is meant.
    ItemList items(unsigned mode, int* count = nullptr) const;
    QList<QModelIndex> indexes(unsigned mode) const;
    QList<QPersistentModelIndex> persistentItems(unsigned mode) const;
    QList<ItemData*> itemsList(unsigned mode) const;
    QVector<int> itemIndexes(unsigned mode) const;
    QStringList files(unsigned mode) const;

private:
    ItemList createList(unsigned mode) const;

    ItemSelectionModel* m_selectionModel;
};
