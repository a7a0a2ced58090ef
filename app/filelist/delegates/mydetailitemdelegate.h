// Paints the first column of a table as a picture with what is known of it.
#pragma once

#include "app/filelist/delegates/nameediting.h"

class ItemAppearance;
class ItemData;

class MyDetailItemDelegate : public NameDelegate {
    Q_OBJECT

public:
    MyDetailItemDelegate(const ItemAppearance& appearance, QObject* parent);

    QRect rectForFilename(const QRect& cell) const;
    QRect tagBoxRect(const QRect& cell) const;  // empty without tag boxes

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;

    bool thumbnailCells = false;  // without it the cells are those of any table

private:
    QRect thumbnailRect(const QRect& cell) const;
    void paintTexts(QPainter* painter, const QStyleOptionViewItem& option, const ItemData& item) const;

    const ItemAppearance& m_appearance;
};
