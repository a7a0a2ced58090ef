/*
 * Draws grid lines and cell labels over the visible part of a picture. For each direction, Lines
 * turns the settings into a cell size in pixels and then reports the lines near the visible range,
 * each with its cell number. drawGrid() paints a main or a faint line for each and adds labels at
 * the top and left edges of the picture. The painter's state is restored at the end.
 */
#include "app/view/overlays/grid.h"

#include <QPainter>
#include <cmath>

namespace {

// The lines of one direction.
struct Lines {
    Lines(const GridSettings& grid, const GridSettings::Axis& axis, int start, int length, double pixelSize)
        : first(qint64(start) + axis.offset),
          last(start + length - 1),
          isClosed(axis.mode == GridSettings::ByCount)
    {
        // By count, the cell size may be fractional so that the cells fill the length exactly.
        // Otherwise it is a whole number of pixels.
        const double spacing = isClosed ? double(length) / std::max(axis.count, 1)
                                        : std::floor(axis.spacing * (grid.zoomWithImage ? pixelSize : 1));
        // A cell of at least one pixel avoids a division by zero and keeps the loop in each()
        // moving on.
        cell = std::max(spacing, 1.0);
        // There are no more parts than pixels in a cell.
        parts = grid.subdivide ? int(std::clamp<double>(grid.subdivisions, 1, cell)) : 1;
        cells = int(std::ceil(length / cell));
    }

    // Calls draw(position, cell number) for each line in the range. The number is -1 for subdivision lines.
    template <class Draw>
    void each(int from, int to, const Draw& draw) const
    {
        // Skips the cells far before the range instead of counting through them. Starting early
        // keeps a line whose label reaches into the range.
        for (auto i = qint64(std::max(0.0, (from - first) / cell - 1)) * parts;; ++i) {
            // Computed afresh from the index, so rounding errors do not add up. Three cells over
            // 100 pixels give lines at 0, 33 and 66; the addition guards against results just
            // below a whole number.
            const qint64 place = first + qint64(double(i) * cell / parts + 1e-9);
            if (place > std::min(to, last))
                break;
            if (place >= from - cell - 1)
                draw(int(place), i % parts ? -1 : int(i / parts));
        }
    }

    qint64 first;
    int last;
    bool isClosed;
    double cell;
    int parts, cells;
};

// The number in base 26, with the digits A to Z.
QString letters(int number, int width)
{
    QString text;
    for (; number > 0 || text.size() < width; number /= 26)
        text.prepend(QChar('A' + number % 26));
    return text;
}

}  // namespace

void drawGrid(QPainter& painter, const GridSettings& grid, const QRect& picture, const QRect& visible,
              const QSizeF& pixelSize)
{
    const QRect area = picture & visible;
    const QPen mainPen(grid.color, grid.penWidth);
    QColor faint = grid.color.darker(200);
    faint.setAlpha(128);
    const auto drawLine = [&](const QLine& line, bool isMain) {
        // Set for each line because drawLabel() switches the mode back in between.
        if (grid.xorDraw)
            painter.setCompositionMode(QPainter::RasterOp_SourceXorDestination);
        painter.setPen(isMain ? mainPen : QPen(faint));
        painter.drawLine(line);
    };
    // Antialiased text is unreadable in XOR mode.
    const auto drawLabel = [&](const QPoint& corner, const QString& text) {
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.drawText(corner + QPoint(3, painter.fontMetrics().height() - 3), text);
    };
    const bool isNumbered = grid.labels == GridSettings::NumberedColumns;

    painter.save();
    if (grid.x.mode != GridSettings::NoLines) {
        const Lines lines(grid, grid.x, picture.x(), picture.width(), pixelSize.width());
        lines.each(area.left(), area.right(), [&](int x, int cell) {
            drawLine({x, area.top(), x, area.bottom()}, cell >= 0);
            // Cell 0 gets no column label, as the label of the first row belongs in that corner.
            if (grid.labels != GridSettings::NoLabels && cell > 0)
                drawLabel({x, picture.y()}, isNumbered ? QString::number(cell) : letters(cell, 1) + '1');
        });
        // The line after the last cell would lie one pixel outside the picture, so each() leaves
        // it out and it is drawn on the last pixel here.
        if (lines.isClosed)
            drawLine({lines.last, area.top(), lines.last, area.bottom()}, true);
    }
    if (grid.y.mode != GridSettings::NoLines) {
        const Lines lines(grid, grid.y, picture.y(), picture.height(), pixelSize.height());
        // Gives all row labels the same length: with 30 cells the number 30 is BE, so the first
        // row is AA.
        const int labelWidth = letters(lines.cells, 1).size();
        lines.each(area.top(), area.bottom(), [&](int y, int cell) {
            drawLine({area.left(), y, area.right(), y}, cell >= 0);
            if (grid.labels != GridSettings::NoLabels && cell >= 0)
                drawLabel({picture.x(), y},
                          isNumbered ? letters(cell, labelWidth) : 'A' + QString::number(cell + 1));
        });
        if (lines.isClosed)
            drawLine({area.left(), lines.last, area.right(), lines.last}, true);
    }
    painter.restore();
}
