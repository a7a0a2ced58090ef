// Files named by their row in a list, by a path or by a URL: what is dragged, dropped and selected.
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
    explicit Item(ItemData* data, bool excludeFromRows = false);  // which must outlive it
    explicit Item(const QUrl& url) : m_url(url) {}
    explicit Item(const QModelIndex& index, bool excludeFromRows = false)
        : m_index(index), m_excludeFromRows(excludeFromRows)
    {
    }
    Item(const ItemModel* model, int row, bool excludeFromRows = false);

    bool isValid() const { return m_index.isValid() || !m_path.isEmpty() || m_url.isValid(); }
    ItemData* data() const;  // null for a mere path or URL
    int row() const { return m_index.isValid() ? m_index.row() : -1; }
    QString filename() const;                                   // with its folder
    bool excludeFromRows() const { return m_excludeFromRows; }  // of a drag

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
    // What was dropped. Rows count only when the drag comes from the view that shows the model.
    ItemList(ItemModel* model, const QMimeData* data, bool isOwnDrag);
    explicit ItemList(const QList<QUrl>& urls);
    explicit ItemList(const QString& path);

    bool isEmpty() const { return items.isEmpty(); }
    int count() const { return items.size(); }
    int indexAt(int i) const { return items[i].row(); }
    ItemData* itemAt(int i) const { return items[i].data(); }
    QString filenameAt(int i) const { return items[i].filename(); }
    QStringList filenameList() const;
    bool contains(const QString& path, bool ignoreCase) const;  // among the rows

    QVector<Item> items;
    ItemModel* model = nullptr;  // of the rows
    ItemSelectionModel* selectionModel = nullptr;
};
