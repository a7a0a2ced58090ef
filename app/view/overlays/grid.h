// A grid drawn over a picture, with optional cell labels.
#pragma once

#include <QColor>
#include <QRect>

class QPainter;

struct GridSettings {
    enum Mode { NoLines, BySpacing, ByCount };
    enum Labels { NoLabels, CellLabels, NumberedColumns };  // "B1" and "A2"; "1" and "B"

    // x is for the vertical lines, y for the horizontal ones.
    struct Axis {
        Mode mode = BySpacing;
        int spacing = 40, count = 10;
        int offset = 0;  // of the first line
    } x, y;
    bool zoomWithImage = false;  // spacings are pixels of the picture, not of the view
    bool xorDraw = false;
    bool subdivide = false;
    int subdivisions = 5;
    int penWidth = 1;
    QColor color = Qt::red;
    Labels labels = NoLabels;
};

// pixelSize is the on-screen size of one picture pixel.
void drawGrid(QPainter& painter, const GridSettings& grid, const QRect& picture, const QRect& visible,
              const QSizeF& pixelSize);
