/*
 * Works out which files a command applies to, the selected or the tagged ones, and asks the user
 * when both come into question. createList makes that decision, items wraps it, and the other
 * getters convert its result to rows, indexes, item pointers or names. Nothing is cached, so two
 * getters called in a row decide twice and can ask twice; take one list and reuse it.
 */
#include "app/filelist/model/itemselection.h"

#include <QApplication>
#include <QMessageBox>
#include <QPushButton>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselectionmodel.h"

namespace {

enum class Group { Selected, Tagged, Neither };

Group askForGroup()
{
    QMessageBox question(QMessageBox::Question, {},
                         QCoreApplication::translate("ItemSelection", "Please select which group to use"),
                         QMessageBox::Cancel, QApplication::activeWindow());
    const QPushButton* const selected = question.addButton(
        QCoreApplication::translate("ItemSelection", "&Selected files"), QMessageBox::AcceptRole);
    const QPushButton* const tagged = question.addButton(
        QCoreApplication::translate("ItemSelection", "&Tagged files"), QMessageBox::AcceptRole);
    question.exec();
    // Both buttons have the same role, so the clicked button itself is compared. Cancel gives
    // Neither.
    return question.clickedButton() == selected ? Group::Selected
           : question.clickedButton() == tagged ? Group::Tagged
                                                : Group::Neither;
}

}  // namespace

ItemModel* ItemSelection::model() const
{
    return m_selectionModel ? m_selectionModel->itemModel() : nullptr;
}

bool ItemSelection::checkTaggedFiles() const
{
    int tagged = 0;
    for (const ItemData* const item : model() ? model()->visibleItems() : QVector<ItemData*>())
        tagged += item->isTagged();
    // Without a selection model tagged is 0, so && stops before the null pointer is used.
    return tagged && tagged != m_selectionModel->selectedIndexes().size();
}

// SelectionTagged is left out of the mode, so createList neither asks nor calls back here, which
// ends the recursion.
bool ItemSelection::checkSelectedFiles(bool withFolders) const
{
    return !items(SelectionSelected | (withFolders ? SelectionFolders : 0u)).isEmpty();
}

ItemList ItemSelection::items(unsigned mode, int* count) const
{
    const ItemList list = createList(mode);
    if (count)
        *count = list.count();
    return list;
}

ItemList ItemSelection::createList(unsigned mode) const
{
    ItemList list;
    list.model = model();
    list.selectionModel = m_selectionModel;
    // Without a model the list is empty, which indexes relies on: its loop does not run, so
    // model() is not dereferenced there.
    if (!list.model)
        return list;

    Group group = mode & SelectionTagged && checkTaggedFiles() ? Group::Tagged : Group::Selected;
    // If the mode has both flags, 2 tagged and 3 selected files lead to the question, while 2
    // tagged files and no selection are taken without asking.
    if (group == Group::Tagged && mode & SelectionSelected && checkSelectedFiles(mode & SelectionFolders))
        group = askForGroup();
    if (group == Group::Tagged)
        for (const ItemData* const item : list.model->visibleItems())
            if (item->isTagged() && !item->isDotDot())
                list.items.append(Item(list.model, item->row));
    // Returns the tagged files, or an empty list after Cancel.
    if (group != Group::Selected)
        return list;
    for (const QModelIndex& index : m_selectionModel->selectedIndexes()) {
        const ItemData* const item = list.model->itemAt(index.row());
        if (!item->isDotDot() && (mode & SelectionFolders || !item->isFolder()))
            list.items.append(Item(index));
    }
    return list;
}

QList<QModelIndex> ItemSelection::indexes(unsigned mode) const
{
    QList<QModelIndex> indexes;
    for (const int row : itemIndexes(mode))
        indexes.append(model()->index(row, 0));
    return indexes;
}

QList<QPersistentModelIndex> ItemSelection::persistentItems(unsigned mode) const
{
    QList<QPersistentModelIndex> indexes;
    // Persistent indexes follow their rows when the model inserts or removes others.
    for (const QModelIndex& index : this->indexes(mode))
        indexes.append(index);
    return indexes;
}

QList<ItemData*> ItemSelection::itemsList(unsigned mode) const
{
    QList<ItemData*> list;
    for (const Item& item : items(mode).items)
        list.append(item.data());
    return list;
}

QVector<int> ItemSelection::itemIndexes(unsigned mode) const
{
    QVector<int> rows;
    for (const Item& item : items(mode).items)
        rows.append(item.row());
    return rows;
}

QStringList ItemSelection::files(unsigned mode) const
{
    return items(mode).filenameList();
}
