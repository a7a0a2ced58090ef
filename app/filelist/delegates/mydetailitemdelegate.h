// Paints the first column of the table as a thumbnail with the file's details beside it.
#pragma once

#include "app/filelist/delegates/nameediting.h"

class ItemAppearance;
class ItemData;

class MyDetailItemDelegate : public NameDelegate {
    Q_OBJECT

public:
    MyDetailItemDelegate(const ItemAppearance& appearance, QObject* parent);

    QRect rectForFilename(const QRect& cell) const;
    QRect tagBoxRect(const QRect& cell) const;  // empty if tag boxes are turned off

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;

    bool thumbnailCells = false;  // if false, cells are painted as plain table cells

private:
    QRect thumbnailRect(const QRect& cell) const;
    void paintTexts(QPainter* painter, const QStyleOptionViewItem& option, const ItemData& item) const;

    const ItemAppearance& m_appearance;
};
