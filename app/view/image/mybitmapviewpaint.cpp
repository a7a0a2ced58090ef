// MyBitmapView: painting.
#include <QPaintEvent>
#include <QPainter>

#include "app/view/image/mybitmapview.h"

// Draws the view in layers from back to front: background, picture, border line, selection and
// grid. The setters only store a value and ask for a repaint, so several changes can share one
// paintEvent. Without a picture, just the background and the placeholder are drawn. drawPicture
// works in device pixels, the other layers in logical ones.
void MyBitmapView::setBackgroundColor(const QColor& color)
{
    // rgb() drops the alpha value, so the background is opaque.
    m_backgroundColor = color.isValid() ? QColor(color.rgb()) : Qt::black;
    update();
}

void MyBitmapView::setPlaceholder(const QString& text)
{
    m_placeholder = text;
    setAccessibleDescription(text);
    update();
}

void MyBitmapView::setBorderLine(const QColor& color)
{
    m_borderLineColor = color;
    update();
}

void MyBitmapView::setUseCheckerBoard(bool use)
{
    m_useCheckerBoard = use;
    update();
}

void MyBitmapView::setCheckerBoard(const QColor& first, const QColor& second, int size)
{
    // A size of 0 would give an empty pixmap, and drawPicture would divide by its width.
    size = std::max(size, 1);
    m_checkerPixmap = QPixmap(2 * size, 2 * size);
    m_checkerPixmap.fill(first);
    QPainter painter(&m_checkerPixmap);
    // Two diagonal squares make one period: size 8 gives a pixmap of 16 x 16.
    painter.fillRect(0, 0, size, size, second);
    painter.fillRect(size, size, size, size, second);
    update();
}

bool MyBitmapView::isSmooth() const
{
    const bool isReduced =
        m_zoomedSize.width() < pictureSize().width() || m_zoomedSize.height() < pictureSize().height();
    return m_flags & (isReduced ? SmoothReduced : SmoothEnlarged);
}

void MyBitmapView::paintEvent(QPaintEvent* event)
{
    // The window has moved to a screen with another device pixel ratio.
    if (hasPicture() && m_sizedForRatio != devicePixelRatio())
        QMetaObject::invokeMethod(this, &MyBitmapView::updateView, Qt::QueuedConnection);

    QPainter painter(this);
    // The picture's last row and column may cover only a part of a logical pixel.
    const QRect covered = m_painter.isTransparent() ? QRect() : pictureRect().adjusted(1, 1, -1, -1);
    // Fills only what the picture does not surely cover, or everything if it is transparent. A
    // picture up to two pixels wide or high leaves no valid inner rectangle and is treated as
    // covering nothing.
    for (const QRect& around : QRegion(event->rect()) - (covered.isValid() ? covered & rect() : QRect()))
        painter.fillRect(around, m_backgroundColor);
    if (!hasPicture()) {
        const int margin = 16;
        painter.setPen(qGray(m_backgroundColor.rgb()) < 128 ? QColor(190, 190, 190) : QColor(50, 50, 50));
        painter.drawText(rect().adjusted(margin, 0, -margin, 0), Qt::AlignCenter | Qt::TextWordWrap,
                         m_placeholder);
        return;
    }

    drawPicture(painter, event->rect() & pictureRect());
    if (m_borderLineColor.isValid()) {
        painter.setPen(m_borderLineColor);
        // drawRect reaches one pixel past the rectangle's size, so the line runs just outside the
        // picture: for columns 10 to 109 it is drawn at 9 and 110.
        painter.drawRect(pictureRect().adjusted(-1, -1, 0, 0));
    }
    // A press that has not moved yet shows no frame.
    if (m_mouseMode == Selecting ? m_drag.fixed != m_drag.moving : !m_selection.isEmpty())
        selectionFrame().draw(painter, m_selectionGridType, m_flags & DarkenOutside ? rect() : QRect());
    if (m_showGrid)
        drawGrid(painter, m_grid, pictureRect(), rect(), pixelSize());
}

void MyBitmapView::drawPicture(QPainter& painter, const QRect& area)
{
    const double ratio = devicePixelRatio();
    if (m_useCheckerBoard && m_painter.isTransparent()) {
        const int period = m_checkerPixmap.width();
        // Ties the pattern to the picture while scrolling: position 50 with period 16 gives an
        // origin of -2.
        painter.setBrushOrigin(-m_position.x() % period, -m_position.y() % period);
        painter.fillRect(area, m_checkerPixmap);
    }
    // Rounded outwards, so that a fractional ratio leaves no gaps: at 1.5, an area from 3 to 6
    // covers device pixels 4 to 9.
    const QRect onDevice =
        QRectF(QPointF(area.topLeft()) * ratio, QSizeF(area.size()) * ratio).toAlignedRect();
    if (m_tiled) {
        const QSize tile = bitmap().size().boundedTo(m_zoomedSize);
        QBrush tiles(m_painter.display().qCopy(bitmap(), 0, 0, tile.width(), tile.height()));
        // Undoes the painter's scaling, so one bitmap pixel fills one device pixel.
        tiles.setTransform(QTransform::fromScale(1 / ratio, 1 / ratio));
        painter.setBrushOrigin(0, 0);
        painter.fillRect(area, tiles);
        return;
    }
    const QPoint corner = -m_position * ratio;
    // The area is passed relative to the picture's corner: at position 100 and ratio 2 the view's
    // left edge is picture column 200.
    m_painter.draw(painter, corner, onDevice.translated(-corner) & QRect(QPoint(), m_zoomedSize),
                   m_zoomedSize, isSmooth());
}
