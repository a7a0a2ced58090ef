// A selection as drawn on screen: its outline with handles and guides, and its hit zones for the mouse.
#pragma once

#include <QCursor>
#include <QRect>
#include <QTransform>

class QPainter;

// The angle is clockwise, in degrees. Up to 0.1 it gives the identity.
QTransform rotationAbout(const QPoint& centre, double angle);

struct SelectionFrame {
    enum Guides { NoGuides, Thirds, GoldenSection };
    enum Zone {
        Outside,
        Left,
        Right,
        Top,
        Bottom,
        TopLeft,
        TopRight,
        BottomLeft,
        BottomRight,
        Inside,
        Around
    };

    // The part of `darkened` outside the selection is dimmed.
    void draw(QPainter& painter, Guides guides, const QRect& darkened) const;
    Zone zoneAt(const QPoint& point, bool canRotate) const;
    static QCursor cursorFor(Zone zone, const QWidget* view);

    QRect rect;  // the outline runs through its outermost pixels
    QTransform rotation;
};
