// The files of a list as a table, a row for each.
#pragma once

#include <QTreeView>

#include "app/filelist/delegates/nameediting.h"
#include "app/filelist/views/filedrag.h"
#include "app/filelist/views/viewgestures.h"
#include "app/filelist/views/visiblerows.h"

class MyDetailItemDelegate;

class MyThumbTreeView : public QTreeView {
    Q_OBJECT

public:
    explicit MyThumbTreeView(QWidget* parent);

    void setModel(QAbstractItemModel* model) override;
    QModelIndexList selectedIndexes() const override;  // one for each row
    int rowAt(int y) const;                            // rowCount() if y is below the last row

signals:
    void keyPressed();
    void keyReleased();
    void enterKeyPressed(const QModelIndex& index);
    void middleClicked(const QModelIndex& index);
    void middleDoubleClicked(const QModelIndex& index);
    void extraButtonClicked(Qt::MouseButton button);

protected:
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    const MyDetailItemDelegate* thumbnailDelegate() const;  // null unless thumbnail cells are in use
    bool togglesTag(const QMouseEvent* event);
    FileDrop::Gap gapAt(const QPoint& position) const;

    bool m_tagToggled = false;  // by the current mouse press
    VisibleRows m_visibleRows;
    FileDrop m_fileDrop;
    NameEditing m_nameEditing;
};
