// What the painters of all lists share: small signs over the pictures, the shadow around them, and the
// colours of files. Its icons must go before the application ends.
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
        QColor back, fore;  // invalid for the palette's
    };

    enum ExtraIcon { Rating, ColourLabel };

    MyDelegateSettings();

    // The picture, or the icon of its type, with those signs.
    void drawThumbnail(QPainter* painter, const QRect& area, const QStyleOptionViewItem& option,
                       const ItemData& item, const ItemAppearance& appearance, unsigned signs) const;
    // What the file holds, from the area's lower right corner to the left, as far as there is room. The flags
    // are those of ItemAppearance::overlayIcons, here and below.
    void displayIconInfo(QPainter* painter, const QRect& area, const ItemData& item, unsigned flags) const;
    // What the user says of the file, from the area's upper left corner on. Under the mouse also what is not
    // set yet.
    void displayExtraInfo(QPainter* painter, const QRect& area, const ItemData& item, unsigned flags,
                          bool isHovered) const;
    void displayTagBox(QPainter* painter, const QPoint& corner, const ItemData& item) const;
    // In the middle of the rectangle, when the file has one.
    void drawExtraIcon(QPainter* painter, const QRect& rect, const ItemData& item, ExtraIcon which) const;
    QIcon ratingIcon(int rating) const { return m_ratings.value(rating); }
    static QIcon labelColorIcon(int label);

    void paintEmptyList(QWidget* viewport) const;
    static void DrawBorder(QPainter* painter, const QRect& rect);  // a soft shadow
    // Keeps what many cells share: smooth shapes take long to draw. The name tells it from all others.
    static void drawOnce(QPainter* painter, const QRect& place, const QString& name,
                         const std::function<void(QPainter* painter, QRect area)>& draw);

    // Of a line under the picture, or of a whole row of the table when the line is -1.
    static ItemColor getItemColor(int line, const ItemData& item, const ItemAppearance& appearance);

    // As the palette has it for the state of a cell, also in a window that is not active.
    static QColor colourOf(const QStyleOptionViewItem& option, QPalette::ColorRole role);

    static const int iconSize = 12;

private:
    struct Sign {
        unsigned flag;
        bool (*isSet)(const ItemData& item);
        QIcon icon;
    };

    QVector<Sign> m_signs;
    QVector<QIcon> m_ratings, m_tagBoxes;  // without a tag, with one
    QIcon m_addFiles;
};
