// A folder in a tree widget, whose path is made of the texts down to it.
#pragma once

#include <QTreeWidgetItem>

class MyFolderViewItem : public QTreeWidgetItem {
public:
    enum FolderType { Folder, Home };

    MyFolderViewItem(QTreeWidget* parent, const QString& text, FolderType type = Folder);
    MyFolderViewItem(QTreeWidgetItem* parent, const QString& text, FolderType type = Folder);

    QString getFullPathname() const;
    bool operator<(const QTreeWidgetItem& other) const override;

private:
    static QString pathOf(const QTreeWidgetItem* item);

    const QString m_sortName;
    const FolderType m_type;
};
