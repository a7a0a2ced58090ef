// Draws a text on a picture, with its box, shadow and outline.
#pragma once

#include <QColor>
#include <QFont>
#include <QPoint>

#include "libtvk/api/bitmap.h"

// All lengths are in pixels. A part with an invalid colour is not drawn.
struct TextSettings {
    QFont font;
    Qt::Alignment alignment;
    bool isSmooth;
    QColor textColor;

    int position;  // as in position.h
    QPoint margin;
    int angle;  // clockwise

    QColor fillColor, borderColor;
    int borderSize;   // also widens a box without a border
    bool fillsWidth;  // the box reaches across the picture

    QColor outlineColor;
    double outlineSize;

    QColor shadowColor;
    QPoint shadowOffset;
    int shadowBlur;
};

// The picture becomes true colour. False without memory.
bool paintText(TVK_BITMAP* picture, const QString& text, const TextSettings& settings);
