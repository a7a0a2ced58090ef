// The selection of a list and its current file, shared by all views of the list.
#pragma once

#include <QItemSelectionModel>

class ItemData;
class ItemModel;

class ItemSelectionModel : public QItemSelectionModel {
    Q_OBJECT

public:
    enum Direction { Current, First, Last, Previous, Next, Random };

    explicit ItemSelectionModel(ItemModel* model, QObject* parent = nullptr);
    using QItemSelectionModel::setCurrentIndex;

    ItemModel* itemModel() const { return m_model; }
    int currentIndex() const { return QItemSelectionModel::currentIndex().row(); }  // -1 for none
    ItemData* currentItem() const;
    QString currentFilename() const;
    ItemData* get(const QString& path) const;
    void setCurrentIndex(int row);
    bool setCurrentFilename(const QString& path);
    void selectFirstItem();                      // the first that is neither a folder nor ".."
    QList<QModelIndex> selectedIndexes() const;  // the first cell of each selected row, from top to bottom
    // The next file in a direction that passes the filter; null when there is none.
    ItemData* getNext(Direction direction, unsigned filter, bool wrap) const;

    // Always selects whole rows, because the views of a list show different columns.
    using QItemSelectionModel::select;
    void select(const QItemSelection& selection, SelectionFlags command) override;

public slots:
    void previousFile();
    void nextFile();
    void firstFile();
    void lastFile();
    void selectAll(bool toggles);  // toggles: deselect all if all are already selected
    void selectAll() { selectAll(false); }
    void selectNone() { clear(); }
    void invertSelection();
    void selectAllImages();
    void selectAllFiles();  // no folders
    void selectTagged();
    void selectFilename(const QString& path) { setCurrentFilename(path); }

signals:
    void currentChanged(int row, unsigned state);  // ItemModel::checkState of the row

private:
    template <class Wanted>
    void selectRows(const Wanted& wanted);

    ItemModel* m_model;
};
