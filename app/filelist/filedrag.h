// Files that are dragged out of a list's view, into it, or to another place in it.
#pragma once

#include <QRect>
#include <QWidget>

class ItemModel;
class QAbstractItemView;
class QDragMoveEvent;
class QDropEvent;

void dragSelectedFiles(QAbstractItemView* view, Qt::DropActions actions);

class FileDrop {
public:
    // Between two cells.
    struct Gap {
        int row;  // the one behind it
        QRect bar;
    };

    explicit FileDrop(QAbstractItemView* view);

    // The gap is where rows of the view itself would go.
    void dragMove(QDragMoveEvent* event, const Gap& gap);
    void drop(QDropEvent* event, const Gap& gap);
    void dragEnd() { m_indicator->hide(); }

private:
    ItemModel* model() const;
    bool canMoveTo(int row) const;
    bool canAdd(const QDropEvent* event) const;

    QAbstractItemView* m_view;
    QWidget* m_indicator;
};
