// Files that are dragged out of a list's view, into it, or to another place in it.
#pragma once

#include <QRect>
#include <QStringList>
#include <QWidget>

class ItemModel;
class QAbstractItemView;
class QDragEnterEvent;
class QDragMoveEvent;
class QDropEvent;
class QMimeData;

void dragSelectedFiles(QAbstractItemView* view, Qt::DropActions actions);

// For all events of a drag that brings files. A list only names them: after a move, the program that they
// come from would delete them. So the answer is a copy, and a refusal (false) where no copy is on offer.
bool acceptAsCopy(QDropEvent* event);

QStringList localPaths(const QMimeData* data);  // without addresses on the web

class FileDrop {
public:
    // Between two cells.
    struct Gap {
        int row;  // the one behind it
        QRect bar;
    };

    explicit FileDrop(QAbstractItemView* view);

    void dragEnter(QDragEnterEvent* event) const;
    // The gap is where rows of the view itself would go.
    void dragMove(QDragMoveEvent* event, const Gap& gap);
    void drop(QDropEvent* event, const Gap& gap);
    void dragEnd() { m_dropIndicator->hide(); }

private:
    ItemModel* model() const;
    bool canMoveTo(int row) const;
    bool acceptsNewFiles(QDropEvent* event) const;

    QAbstractItemView* m_view;
    QWidget* m_dropIndicator;
};
