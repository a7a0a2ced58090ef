// References to files by list row, path or URL, used for selections and drag and drop.
#pragma once

#include <QPersistentModelIndex>
#include <QStringList>
#include <QUrl>
#include <QVector>

class ItemData;
class ItemModel;
class ItemSelection;
class ItemSelectionModel;
class QMimeData;

class Item {
public:
    Item() = default;
    explicit Item(const QString& path, bool excludeFromRows = false)
        : m_path(path), m_excludeFromRows(excludeFromRows)
    {
    }
    explicit Item(ItemData* data, bool excludeFromRows = false);  // data must outlive the Item
    explicit Item(const QUrl& url) : m_url(url) {}
    explicit Item(const QModelIndex& index, bool excludeFromRows = false)
        : m_index(index), m_excludeFromRows(excludeFromRows)
    {
    }
    Item(const ItemModel* model, int row, bool excludeFromRows = false);

    bool isValid() const { return m_index.isValid() || !m_path.isEmpty() || m_url.isValid(); }
    ItemData* data() const;  // null for a mere path or URL
    int row() const { return m_index.isValid() ? m_index.row() : -1; }
    QString filename() const;                                   // the full path
    bool excludeFromRows() const { return m_excludeFromRows; }  // omit from ItemMimeData::rows

private:
    QPersistentModelIndex m_index;
    QString m_path;
    ItemData* m_data = nullptr;
    QUrl m_url;
    bool m_excludeFromRows = false;
};

class ItemList {
public:
    ItemList() = default;
    explicit ItemList(const ItemSelection& selection, bool tagged = false);
    // The dropped files. Rows are used only if the drag started in this model's view (isOwnDrag).
    ItemList(ItemModel* model, const QMimeData* data, bool isOwnDrag);
    explicit ItemList(const QList<QUrl>& urls);
    explicit ItemList(const QString& path);

    bool isEmpty() const { return items.isEmpty(); }
    int count() const { return items.size(); }
    int indexAt(int i) const { return items[i].row(); }
    ItemData* itemAt(int i) const { return items[i].data(); }
    QString filenameAt(int i) const { return items[i].filename(); }
    QStringList filenameList() const;
    bool contains(const QString& path, bool ignoreCase) const;  // ignores plain paths and URLs

    QVector<Item> items;
    ItemModel* model = nullptr;  // of the rows
    ItemSelectionModel* selectionModel = nullptr;
};
