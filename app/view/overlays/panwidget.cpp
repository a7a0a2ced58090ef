/*
 * Draws a thumbnail with an outline and converts between thumbnail pixels and those of the zoomed
 * picture. Both setImage() overloads end in setThumbnail(), which sizes the widget around the
 * thumbnail. setSelection() turns the view's position into the outline, and signalSelectionMoved()
 * does the reverse during a drag. Both rely on m_zoomedSize, so the zoomed size must be up to date
 * before either runs.
 */
#include "app/view/overlays/panwidget.h"

#include <QMouseEvent>
#include <QPainter>

#include "app/core/bridge/bitmapdisplay.h"

namespace {

const int margin = 2;
const int border = 2 * margin;  // with the frame
const QSize bothBorders(2 * border, 2 * border);
const int gap = 4;  // to the parent's edges

}  // namespace

PanWidget::PanWidget(QWidget* parent) : QFrame(parent)
{
    setFrameStyle(QFrame::Panel | QFrame::Raised);
    setLineWidth(margin);
    setMouseTracking(true);
    setMinimumSize(defaultSize);
    // eventFilter() needs the parent's resizes to keep the widget in its corner.
    parent->installEventFilter(this);
    hide();
}

QSize PanWidget::thumbnailBox() const
{
    // The default 90 by 90 leaves 82 by 82. At least one pixel remains, so that scaling has a
    // valid target.
    return (m_size - bothBorders).expandedTo({1, 1});
}

void PanWidget::setImage(const Bitmap& picture)
{
    if (picture.isNull())
        return setImage(QImage());
    // The thumbnail covers the box, but its longer side stops at twice the box. For a box of 82 by
    // 82, a picture of 4000 by 1000 gives 328 by 82, cut to 164 by 82.
    const QSize shown = QSizeF(picture.size())
                            .scaled(thumbnailBox(), Qt::KeepAspectRatioByExpanding)
                            .boundedTo(thumbnailBox() * 2)
                            .toSize()
                            .expandedTo({1, 1});
    // Takes enough pixels for a high-density screen, but never more than the picture has.
    const QSize pixels = (shown * devicePixelRatioF()).boundedTo(picture.size());
    const Bitmap thumbnail = BitmapDisplay::smoothScale(picture, 0, 0, pixels.width(), pixels.height(),
                                                        pixels.width(), pixels.height());
    setThumbnail(thumbnail.toQImage(), shown, picture.size());
}

void PanWidget::setImage(const QImage& image)
{
    if (image.isNull()) {
        clear();
        return hide();
    }
    // Here the longer side has no limit, and the thumbnail gets one pixel per logical pixel.
    const QSize shown = image.size().scaled(thumbnailBox(), Qt::KeepAspectRatioByExpanding);
    setThumbnail(image.scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), shown, image.size());
}

void PanWidget::setThumbnail(const QImage& thumbnail, const QSize& shownSize, const QSize& pictureSize)
{
    m_image = thumbnail;
    // Until a zoom is reported, the view is taken to show the picture at its full size.
    m_bitmapSize = m_zoomedSize = pictureSize;
    place(shownSize + bothBorders);
    update();
}

void PanWidget::clear()
{
    m_image = {};
    m_selection = {};
    update();
}

void PanWidget::setSize(const QSize& size)
{
    // The new size counts for the next setImage(). Until then the present thumbnail is stretched
    // to fit.
    m_size = size;
    place(size);
}

void PanWidget::place(const QSize& size)
{
    resize(size);
    move(parentWidget()->width() - gap - width(), parentWidget()->height() - gap - height());
}

bool PanWidget::eventFilter(QObject*, QEvent* event)
{
    // Only the position changes, since it depends on the parent's size.
    if (event->type() == QEvent::Resize)
        place(size());
    return false;
}

QRect PanWidget::imageRect() const
{
    return rect().adjusted(border, border, -border, -border);
}

void PanWidget::setZoomedSize(const QSize& size)
{
    m_zoomedSize = size;
}

void PanWidget::onZoomChanged(int zoom)
{
    const auto zoomed = [zoom](qint64 length) {
        // 10000 stands for full size, so a length of 3000 at 5000 gives 1500. The product is
        // computed in 64 bits because 300000 * 10000 would already overflow an int.
        return int(std::min<qint64>(length * zoom / 10000, INT_MAX));
    };
    setZoomedSize({zoomed(m_bitmapSize.width()), zoomed(m_bitmapSize.height())});
}

void PanWidget::setSelection(const QRect& visible)
{
    // An empty zoomed size hides the widget too, and the return below then keeps zero from
    // becoming a divisor.
    setVisible((visible.x() >= 0 || visible.y() >= 0) && !m_zoomedSize.isEmpty());
    // During a drag the view reports rounded positions, which would make the outline jitter.
    if (isHidden() || m_moving)
        return;
    const QRect area = imageRect();
    // The visible part is in logical pixels and the zoomed size in device pixels, hence the ratio.
    // With a ratio of 1, an area 100 wide and a zoomed width of 800, a part at 200 that is 400
    // wide becomes an outline at 25 that is 50 wide.
    const double across = devicePixelRatioF() * area.width() / m_zoomedSize.width();
    const double down = devicePixelRatioF() * area.height() / m_zoomedSize.height();
    // An axis that does not scroll keeps the full extent of the area.
    m_selection = area;
    if (visible.x() >= 0) {
        // setLeft() also changes the width, so setWidth() has to follow it.
        m_selection.setLeft(area.x() + int(visible.x() * across));
        // At least one pixel, since paintEvent() draws nothing for an empty selection.
        m_selection.setWidth(std::max(int(visible.width() * across), 1));
    }
    if (visible.y() >= 0) {
        m_selection.setTop(area.y() + int(visible.y() * down));
        m_selection.setHeight(std::max(int(visible.height() * down), 1));
    }
    update();
}

void PanWidget::signalSelectionMoved(bool isFinal)
{
    // The inverse of setSelection(): in its example, an outline at 25 is reported as 200. An axis
    // that does not scroll is reported as 0, not as -1.
    const QRect area = imageRect(), part = m_selection.translated(-area.topLeft());
    const double across = m_zoomedSize.width() / devicePixelRatioF() / std::max(area.width(), 1);
    const double down = m_zoomedSize.height() / devicePixelRatioF() / std::max(area.height(), 1);
    emit selectionMoved(
        {int(part.x() * across), int(part.y() * down), int(part.width() * across), int(part.height() * down)},
        isFinal);
}

void PanWidget::mousePressEvent(QMouseEvent* event)
{
    m_moving = event->button() == Qt::LeftButton && m_selection.contains(event->pos());
    // A press outside the thumbnail is on the border.
    m_resizing = !m_moving && !imageRect().contains(event->pos());
    m_pressPos = event->globalPos();
    m_pressSize = m_size;
    m_selectionStart = m_selection;
    if (m_moving || m_resizing)
        setCursor(Qt::SizeAllCursor);
}

void PanWidget::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint travel = event->globalPos() - m_pressPos;
    if (m_moving) {
        const QRect area = imageRect();
        // Starts from the outline at the press rather than the last one, so that after a stop at
        // an edge it meets the mouse again at the same spot.
        m_selection = m_selectionStart.translated(travel);
        // Both moves keep the size: the first holds the outline in at the left and top, the second
        // at the right and bottom.
        m_selection.moveTo(std::max(m_selection.x(), area.x()), std::max(m_selection.y(), area.y()));
        m_selection.moveBottomRight(
            {std::min(m_selection.right(), area.right()), std::min(m_selection.bottom(), area.bottom())});
        update();
        signalSelectionMoved(false);
    } else if (m_resizing) {
        // The lower right corner is fixed, so moving left or up enlarges: a travel of -30 turns 90
        // into 120. The limit of half the parent is applied last and wins over the minimum.
        const QSize box = (m_pressSize - QSize(travel.x(), travel.y()))
                              .expandedTo(minimumSize())
                              .boundedTo({parentWidget()->width() / 2, parentWidget()->height() / 2});
        place(m_bitmapSize.scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1}));
    } else if (m_selection.contains(event->pos())) {
        setCursor(Qt::PointingHandCursor);
    } else {
        setCursor(event->x() < border || event->y() < border ? Qt::SizeFDiagCursor : Qt::ArrowCursor);
    }
}

void PanWidget::mouseReleaseEvent(QMouseEvent*)
{
    setCursor(Qt::ArrowCursor);
    // The flag is cleared before the signal, so that a setSelection() made in reply is not
    // ignored.
    if (std::exchange(m_moving, false))
        signalSelectionMoved(true);
    if (std::exchange(m_resizing, false)) {
        // Stored before the signal, because a setImage() made in reply takes its box from m_size.
        m_size = size();
        emit bitmapAreaResized();
    }
}

void PanWidget::hideEvent(QHideEvent*)
{
    // The release may not arrive once the widget is hidden, and a flag left set would make
    // setSelection() ignore the view.
    m_moving = false;
}

void PanWidget::paintEvent(QPaintEvent*)
{
    if (m_selection.isEmpty())
        return;
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.fillRect(rect().adjusted(margin, margin, -margin, -margin), Qt::black);
    painter.drawImage(imageRect(), m_image);
    // The outline still fits the size before the drag, so it is left out.
    if (m_resizing)
        return;
    // White dots over a red line stand out on light and dark pictures alike.
    for (const QPen& pen : {QPen(Qt::red), QPen(Qt::white, 1, Qt::DotLine)}) {
        painter.setPen(pen);
        painter.drawRect(m_selection);
    }
}
