// Drag and drop of files out of, into and within a list's view.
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

// Offers only a copy: a file manager would otherwise move the originals away.
void dragSelectedFiles(QAbstractItemView* view);

// For every event of an incoming file drag. The list stores only paths, and after a move the source program
// would delete the files. So this accepts only as a copy, and returns false if no copy is offered.
bool acceptAsCopy(QDropEvent* event);

QStringList localPaths(const QMimeData* data);  // skips non-local URLs

class FileDrop {
public:
    // An insertion point between two cells.
    struct Gap {
        int row;  // the row after the gap
        QRect bar;
    };

    explicit FileDrop(QAbstractItemView* view);

    void dragEnter(QDragEnterEvent* event) const;
    // gap is where the view's own rows would be moved to.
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
