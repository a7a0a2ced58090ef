// Paints the cells of the thumbnail view: the picture with its overlay icons, and text lines below it.
#pragma once

#include "app/filelist/delegates/nameediting.h"

class ItemAppearance;
class ItemData;

class MyThumbItemDelegate : public NameDelegate {
    Q_OBJECT

public:
    MyThumbItemDelegate(const ItemAppearance& appearance, QObject* parent);

    const ItemAppearance& appearance() const { return m_appearance; }
    void useLabels(bool labels, bool filename);

    void setLeastWidth(int width) { m_leastWidth = width; }  // of a cell

    QSize thumbnailSize() const;     // the minimum size of a cell
    int fromRect(int height) const;  // the cell height minus margins: room for picture and text
    QRect thumbnailRect(const QRect& cell) const;
    QRect rectForFilename(const QRect& cell) const;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;

    bool customSize = false;  // if false, cells are painted as plain list items

public slots:
    void enterItem(int row) { m_hoveredRow = row; }

private:
    int lineCount() const;
    int lineInset() const;
    int lineHeight() const;
    QRect lineRect(const QRect& cell, int line) const;
    QColor groundOf(const QStyleOptionViewItem& option, const ItemData* item) const;
    void paintCard(QPainter* painter, const QStyleOptionViewItem& option, const QColor& ground) const;
    void paintLines(QPainter* painter, const QStyleOptionViewItem& option, const ItemData& item) const;

    const ItemAppearance& m_appearance;
    bool m_showLabels = true, m_showFilename = false;
    int m_hoveredRow = -1, m_leastWidth = 0;
};
