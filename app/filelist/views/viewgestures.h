// Mouse and keyboard handling shared by all views of a file list.
#pragma once

#include <QAbstractItemView>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScrollBar>
#include <QWheelEvent>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"

// Returns null for an invalid index, whose data is an empty variant. The cast is unchecked, so
// ItemRole has to hold the address of an ItemData.
inline const ItemData* itemOf(const QModelIndex& index)
{
    return static_cast<const ItemData*>(index.data(ItemModel::ItemRole).value<void*>());
}

// Return or the keypad's Enter, without modifiers.
inline bool isEnterKey(const QKeyEvent* event)
{
    // Qt sets KeypadModifier by itself for keys on the keypad, so it does not count as a modifier
    // held by the user.
    return (event->key() == Qt::Key_Return && event->modifiers() == Qt::NoModifier) ||
           (event->key() == Qt::Key_Enter && event->modifiers() == Qt::KeypadModifier);
}

inline void scrollSideways(QAbstractItemView* view, const QWheelEvent* event)
{
    // The event is rebuilt without modifiers because a scroll bar takes Control or Shift as a
    // request to move by whole pages.
    QWheelEvent sideways(event->position(), event->globalPosition(), event->pixelDelta(), event->angleDelta(),
                         event->buttons(), Qt::NoModifier, event->phase(), event->inverted(),
                         event->source());
    QCoreApplication::sendEvent(view->horizontalScrollBar(), &sideways);
}

// For mousePressEvent: handles Control + right button, and returns true if it consumed the event.
inline bool takesControlRightPress(QAbstractItemView* view, const QMouseEvent* event)
{
    if (event->button() != Qt::RightButton || event->modifiers() != Qt::ControlModifier)
        return false;
    const QModelIndex index = view->indexAt(event->pos());
    // Clear without Select asks for an empty selection with this row as the current one. A press
    // on the row that is already current leaves the selection as it is.
    if (index.isValid() && index.row() != view->currentIndex().row())
        view->selectionModel()->setCurrentIndex(index, QItemSelectionModel::Clear);
    // A press on empty space is consumed too, so that the caller does not pass it on.
    return true;
}

// A template, because QAbstractItemView has no such signal; the view class must declare
// middleDoubleClicked(). False means that nothing was emitted.
template <class View>
bool takesDoubleClick(View* view, const QMouseEvent* event)
{
    const QModelIndex index = view->indexAt(event->pos());
    if (event->button() != Qt::MiddleButton || !index.isValid())
        return false;
    emit view->middleDoubleClicked(index);
    return true;
}

// Returns nothing, so the caller still has to handle the event as usual.
template <class View>
void tellOfExtraButton(View* view, const QMouseEvent* event)
{
    if (event->button() == Qt::ExtraButton1 || event->button() == Qt::ExtraButton2)
        emit view->extraButtonClicked(event->button());
}
