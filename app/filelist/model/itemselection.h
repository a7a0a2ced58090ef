// The files that a command applies to: a list's selected or tagged files.
#pragma once

#include <QModelIndex>
#include <QStringList>
#include <QVector>

#include "app/filelist/model/itemlist.h"

class ItemSelection {
public:
    enum Mode : unsigned {
        SelectionSelected = 0x1,
        SelectionTagged = 0x2,    // if any; asks the user if there is a selection too
        SelectionFolders = 0x10,  // folders count too
    };

    explicit ItemSelection(ItemSelectionModel* selectionModel = nullptr) : m_selectionModel(selectionModel) {}

    ItemSelectionModel* selectionModel() const { return m_selectionModel; }
    ItemModel* model() const;
    bool checkTaggedFiles() const;  // true if files are tagged and their count differs from the selection's
    bool checkSelectedFiles(bool withFolders) const;

    // In row order, without "..". Empty if the user cancels the choice between selected and tagged files.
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
