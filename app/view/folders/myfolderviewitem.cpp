/*
 * Builds a folder's path on request by walking up the tree in pathOf(), and orders items by the
 * name each got at construction, so a later change of text doesn't move it.
 */
#include "app/view/folders/myfolderviewitem.h"

#include <QDir>

MyFolderViewItem::MyFolderViewItem(QTreeWidget* parent, const QString& text, FolderType type)
    : MyFolderViewItem(parent->invisibleRootItem(), text, type)
{
}

MyFolderViewItem::MyFolderViewItem(QTreeWidgetItem* parent, const QString& text, FolderType type)
    : QTreeWidgetItem({text}), m_sortName(text), m_type(type)
{
    parent->addChild(this);
}

QString MyFolderViewItem::getFullPathname() const
{
    return pathOf(this);
}

QString MyFolderViewItem::pathOf(const QTreeWidgetItem* item)
{
    const auto* const folder = dynamic_cast<const MyFolderViewItem*>(item);
    // A Home item ends the walk whatever its label, so a child "Music" gives the home path plus
    // /Music.
    if (folder && folder->m_type == Home)
        return QDir::homePath();
    return item->parent() ? QDir(pathOf(item->parent())).filePath(item->text(0)) : item->text(0);
}

bool MyFolderViewItem::operator<(const QTreeWidgetItem& other) const
{
    // Items of another class have no m_sortName and are compared by their text.
    const auto* const folder = dynamic_cast<const MyFolderViewItem*>(&other);
    return m_sortName < (folder ? folder->m_sortName : other.text(0));
}
