// In-place editing of file names in a view.
#pragma once

#include <QAbstractItemView>
#include <QStyledItemDelegate>

#include "app/core/files/filenamevalidator.h"

class QLineEdit;

class NameEditing {
public:
    // For the view's edit(): rejects a second click on the same name, and clicks outside the name.
    bool allows(const QModelIndex& index, QAbstractItemView::EditTrigger trigger, const QEvent* event,
                const QRect& nameArea);
    // Selects the name up to its extension in the editor that has just opened. Returns the editor, or null.
    QLineEdit* prepareEditor(const QAbstractItemView* view) const;

private:
    FilenameValidator m_validator;
    QPersistentModelIndex m_editIndex;
};

// Keeps what the user has typed when the item is updated in the background during editing.
class NameDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
};
