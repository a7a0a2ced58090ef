// Names that are edited in their place in a view.
#pragma once

#include <QAbstractItemView>
#include <QStyledItemDelegate>

#include "app/core/files/filenamevalidator.h"

class QLineEdit;

class NameEditing {
public:
    // For edit(): a second click on the same name opens no second editor, and clicks elsewhere open none.
    bool allows(const QModelIndex& index, QAbstractItemView::EditTrigger trigger, const QEvent* event,
                const QRect& nameArea);
    // The editor that has just opened, with the name selected up to its extension. Null when there is none.
    QLineEdit* prepareEditor(const QAbstractItemView* view) const;

private:
    FilenameValidator m_validator;
    QPersistentModelIndex m_editIndex;
};

// Files change in the background while a name is being typed: what is typed stays.
class NameDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
};
