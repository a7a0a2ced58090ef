// The nine places in a picture: 0 top left, 1 top, 2 top right ... 8 bottom right. Other numbers mean 0.
#pragma once

#include <QPoint>
#include <QSize>

// Column and row, each from 0 to 2.
QPoint positionCell(int position);
// The top left corner of an object placed at that position.
QPoint positionIn(const QSize& picture, const QSize& thing, int position);
// Its name on command lines.
const char* positionName(int position);
