/*
 * Decides whether a trigger may open the editor for a file name, prepares the editor once it is
 * open, and keeps typed text from being overwritten.
 */
#include "app/filelist/delegates/nameediting.h"

#include <QApplication>
#include <QLineEdit>
#include <QMouseEvent>

bool NameEditing::allows(const QModelIndex& index, QAbstractItemView::EditTrigger trigger,
                         const QEvent* event, const QRect& nameArea)
{
    const bool isPress = event && event->type() == QEvent::MouseButtonPress;
    const bool isClick = isPress || (event && event->type() == QEvent::MouseButtonRelease);
    // A SelectedClicked on the remembered index is refused and also forgets it, so the one after
    // that can pass again.
    const bool isSecond = trigger == QAbstractItemView::SelectedClicked && index == m_editIndex;
    if (isSecond || (trigger == QAbstractItemView::NoEditTriggers && event && !isPress))
        m_editIndex = QPersistentModelIndex();
    else if (trigger != QAbstractItemView::NoEditTriggers)
        m_editIndex = index;
    // The cast is valid because isClick holds only for mouse events; other triggers, such as a
    // key, skip the test of the area.
    return !isSecond && (!isClick || nameArea.contains(static_cast<const QMouseEvent*>(event)->pos()));
}

QLineEdit* NameEditing::prepareEditor(const QAbstractItemView* view) const
{
    auto* const editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    if (!editor || !view->isAncestorOf(editor))
        return nullptr;
    // For "photo.final.jpg" the last dot is at 11, so "photo.final" gets selected.
    editor->setSelection(0, qMax(0, editor->text().lastIndexOf('.')));
    editor->setValidator(&m_validator);
    return editor;
}

void NameDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const
{
    const auto* const line = qobject_cast<const QLineEdit*>(editor);
    // QLineEdit sets this flag when the user edits and clears it in setText(), so untouched
    // editors still follow the model.
    if (!line || !line->isModified())
        QStyledItemDelegate::setEditorData(editor, index);
}
