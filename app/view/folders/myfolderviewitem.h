// A folder in a tree widget. Its path is built from its own text and those of its ancestors.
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
