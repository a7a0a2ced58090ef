// Painting code shared by all list delegates: overlay icons ("signs"), picture shadows and file colours. It
// holds icons, so it must be destroyed before the application object.
#pragma once

#include <QColor>
#include <QIcon>
#include <QPalette>
#include <QRect>
#include <QVector>
#include <functional>

#include "app/core/singleton.h"

class ItemAppearance;
class ItemData;
class QPainter;
class QStyleOptionViewItem;
class QWidget;

class MyDelegateSettings {
public:
    struct ItemColor {
        QColor back, fore;  // invalid means: use the palette
    };

    enum ExtraIcon { Rating, ColourLabel };

    MyDelegateSettings();

    // Draws the thumbnail, or else the file type's icon, with the overlay icons selected by signs.
    void drawThumbnail(QPainter* painter, const QRect& area, const QStyleOptionViewItem& option,
                       const ItemData& item, const ItemAppearance& appearance, unsigned signs) const;
    // Draws the metadata icons leftwards from the area's lower right corner, as many as fit. Here and below,
    // flags are ItemAppearance::OverlayIcon bits.
    void displayIconInfo(QPainter* painter, const QRect& area, const ItemData& item, unsigned flags) const;
    // Draws tag box, rating and colour label from the area's upper left corner. On hover, an unset rating or
    // label is drawn too.
    void displayExtraInfo(QPainter* painter, const QRect& area, const ItemData& item, unsigned flags,
                          bool isHovered) const;
    void displayTagBox(QPainter* painter, const QPoint& corner, const ItemData& item) const;
    // Draws the rating or colour label centred in the rectangle, if the file has one.
    void drawExtraIcon(QPainter* painter, const QRect& rect, const ItemData& item, ExtraIcon which) const;
    QIcon ratingIcon(int rating) const { return m_ratings.value(rating); }
    static QIcon labelColorIcon(int label);

    void paintEmptyList(QWidget* viewport) const;
    static void DrawBorder(QPainter* painter, const QRect& rect);  // a soft shadow
    // Draws through a pixmap cache, because antialiased shapes are slow to draw. The name is the cache key
    // and must identify the drawing.
    static void drawOnce(QPainter* painter, const QRect& place, const QString& name,
                         const std::function<void(QPainter* painter, QRect area)>& draw);

    // The colours of a text line under the picture, or of a whole table row if line is -1.
    static ItemColor getItemColor(int line, const ItemData& item, const ItemAppearance& appearance);

    // The palette colour for the cell's active or inactive state.
    static QColor colourOf(const QStyleOptionViewItem& option, QPalette::ColorRole role);

    static const int iconSize = 12;

private:
    struct Sign {
        unsigned flag;
        bool (*isSet)(const ItemData& item);
        QIcon icon;
    };

    QVector<Sign> m_signs;
    QVector<QIcon> m_ratings, m_tagBoxes;  // m_tagBoxes: untagged, tagged
    QIcon m_addFiles;
};
