// Shows a file list as a grid of thumbnails, below a column header for sorting.
#pragma once

#include <QHeaderView>
#include <QListView>

#include "app/filelist/delegates/nameediting.h"
#include "app/filelist/views/filedrag.h"
#include "app/filelist/views/viewgestures.h"
#include "app/filelist/views/visiblerows.h"

class ItemSelectionModel;
class MyThumbItemDelegate;

// A list view with a header that it creates and places itself, since QListView has none. The
// header supplies columns, sort indicator and saved state, while the cells come from the item
// delegate. Setting a model resets the visible columns, so restore them after setModel().
class MyThumbListView : public QListView {
    Q_OBJECT

public:
    explicit MyThumbListView(QWidget* parent);

    void setModel(QAbstractItemModel* model) override;
    // Null when the model is of another class.
    ItemModel* itemModel() const { return qobject_cast<ItemModel*>(model()); }
    // Null when the selection model is of another class; selectedIndexes() then uses the base
    // class's answer.
    ItemSelectionModel* itemSelection() const;
    QModelIndexList selectedIndexes() const override;  // one for each row
    int rowAt(int y) const;                            // the first row that extends to y or below
    void updateThumbnails(bool restartTimer) { m_visibleRows.report(restartTimer); }

    QHeaderView* header() const { return m_header; }
    void setHeader(QHeaderView* header);  // takes ownership
    void setHeaderVisible(bool visible);
    // Also sets all column widths anew, unlike setHeaderSectionVisibility().
    void setSectionHidden(int section, bool hidden);
    QVector<bool> headerSectionVisibility() const;
    void setHeaderSectionVisibility(const QVector<bool>& isVisible);
    QByteArray saveHeaderState() const;
    bool restoreHeaderState(const QByteArray& state);
    bool _restoreHeaderState(const QByteArray& bareState);  // QHeaderView::saveState() data
    bool restoreHeaderState(const QHeaderView* other);      // false when it belongs to another model

public slots:
    void onHeaderAll();
    void onHeaderNone();  // hides all columns but the first

signals:
    void keyPressed();
    void keyReleased();
    void enterKeyPressed(const QModelIndex& index);
    void middleClicked(const QModelIndex& index);
    void middleDoubleClicked(const QModelIndex& index);
    // Sent by onHeaderAll() and onHeaderNone(), but not by the setters above.
    void headerSectionVisibleChanged();
    void extraButtonClicked(Qt::MouseButton button);

protected:
    MyThumbItemDelegate* thumbnailDelegate() const;  // null unless thumbnail cells are in use
    int lineHeight() const;
    void updateGeometries() override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void createHeader();
    void resizeHeader();
    void showFirstSections();
    void emitEntered(int row);
    FileDrop::Gap gapAt(const QPoint& position) const;

    // Set by the constructor and not null after it. The view owns it, and setHeader() replaces it,
    // so don't keep the pointer.
    QHeaderView* m_header = nullptr;
    // True while updateGeometries() runs, to stop it from entering itself.
    bool m_inGeometryUpdate = false;
    // The row last given to the delegate as hovered, or -1 for none.
    int m_hoverRow = -1;
    // Finds rows through rowAt() and is told of a new model in setModel().
    VisibleRows m_visibleRows;
    // Gets each drag event, with the gap from gapAt() for moves and drops.
    FileDrop m_fileDrop;
    // Asked by edit() before an editor opens, then used to prepare that editor.
    NameEditing m_nameEditing;
};
