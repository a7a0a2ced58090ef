// MyBitmapView: zoom, fit modes and scroll position.
#include <QWheelEvent>
#include <cmath>

#include "app/view/image/mybitmapview.h"
#include "app/view/image/mybitmapwidget.h"

namespace {

// setZoomStep can reach this value itself, while setZoomRelative stops just below it.
const int largestStep = 1600;  // percent

// Files may claim any size and resolution; sums of a few lengths still have to fit an int.
const double longest = 1 << 28;

// At least 1, so callers can divide by the result. The tiny addition keeps a product such as
// 149.9999999 from being cut to 149.
int length(double pixels)
{
    return int(std::clamp(pixels + 1e-6, 1.0, longest));
}

// Unlike length(), this allows zero and negative values. It cuts towards zero, so callers round or
// floor first where that matters.
QPoint coordinates(double x, double y)
{
    return {int(std::clamp(x, -longest, longest)), int(std::clamp(y, -longest, longest))};
}

// Zoom is passed around as an int in hundredths of a percent. In floating point 0.29 * 100 is
// slightly below 29, and without the addition it would become 28.
int hundredths(double percent)
{
    return int(std::clamp(percent * 100 + 1e-6, 1.0, longest));
}

// The product is formed as a double because height times width can exceed an int. The shape must
// not have a width of 0.
QSize withWidth(const QSize& shape, int width)
{
    return {length(width), length(double(shape.height()) * width / shape.width())};
}

QSize withHeight(const QSize& shape, int height)
{
    return withWidth(shape.transposed(), height).transposed();
}

// Takes the full width first and falls back to the full height if that is too high. A shape of
// 400x300 in a box of 200x100 would become 200x150, so the result is 133x100.
QSize inside(const QSize& shape, const QSize& box)
{
    const QSize wide = withWidth(shape, box.width());
    return wide.height() <= box.height() ? wide : withHeight(shape, box.height());
}

// A picture that is smaller than the view is centred.
int positionWithin(int wanted, int excess)
{
    // Without excess the position is zero or negative: a picture of 300 in a view of 500 gives
    // -100, so it starts 100 pixels inside the view.
    return excess > 0 ? std::clamp(wanted, 0, excess) : excess / 2;
}

}  // namespace

// The size at 100 % zoom, corrected for non-square pixels.
QSizeF MyBitmapView::drawnSize() const
{
    QSizeF size = pictureSize();
    size.rheight() /= m_aspectRatio;
    const double across = bitmap().xDpi(), down = bitmap().yDpi();
    // Only the direction with the lower resolution is stretched, so no side shrinks. At 200 dpi
    // across and 100 dpi down, the height doubles and the width stays.
    if (m_adjustZoomDpi && across > 0 && down > 0) {
        size.rwidth() *= std::max(down / across, 1.0);
        size.rheight() *= std::max(across / down, 1.0);
    }
    return size;
}

// In device pixels.
QSize MyBitmapView::fittedSize(const QSize& full) const
{
    const QSize room(length(width() * devicePixelRatio()), length(height() * devicePixelRatio()));
    switch (m_fitMode) {
        case FitWindow:
            return inside(full, room);
        case FitWidth:
            return withWidth(full, room.width());
        case FitHeight:
            return withHeight(full, room.height());
        case FitOneSide: {
            // A square picture counts as upright, and a square view fits the height. An upright
            // 300x400 picture in an 800x600 view fits the width, so it becomes 800x1066 and has to
            // be scrolled.
            const bool fitsWidth = full.width() <= full.height() ? width() > height() : width() < height();
            return fitsWidth ? withWidth(full, room.width()) : withHeight(full, room.height());
        }
        default:
            // This mode only shrinks: a picture that already fits keeps its full size.
            return full.boundedTo(room) == full ? full : inside(full, room);
    }
}

// Derives m_zoomedSize in device pixels and m_viewSize in logical pixels. The scroll position is
// left alone and may be out of range afterwards, so callers go on to resetViewport().
void MyBitmapView::computeViewSize()
{
    if (!hasPicture())
        return;
    const int oldWidth = m_zoomedSize.width();
    const double ratio = m_sizedForRatio = devicePixelRatio();
    const QSize full(length(drawnSize().width()), length(drawnSize().height()));
    if (m_tiled) {
        m_zoomedSize = {length(width() * ratio), length(height() * ratio)};
    } else if (m_fitMode == NoFit || m_fitMode == FixedZoom) {
        // Here m_zoom is the input. In the fitting modes below it is a result: a picture 400 wide
        // that is shown 200 wide has a zoom of 50.
        m_zoomedSize = {length(full.width() * m_zoom / 100), length(full.height() * m_zoom / 100)};
    } else {
        m_zoomedSize = fittedSize(full);
        m_zoom = 100.0 * m_zoomedSize.width() / full.width();
    }
    // Rounded up so that the last device pixel can still be scrolled to: 301 device pixels at a
    // ratio of 2 need 151 logical ones.
    m_viewSize = {length(std::ceil(m_zoomedSize.width() / ratio)),
                  length(std::ceil(m_zoomedSize.height() / ratio))};
    updateText();
    if (m_zoomedSize.width() != oldWidth)
        emit zoomChanged(hundredths(m_zoom));
}

// Needs an up-to-date m_viewSize. It brings m_position into the range that belongs to the current
// widget size, then tells the host and the listeners, even if nothing moved.
void MyBitmapView::resetViewport()
{
    if (!hasPicture()) {
        if (host())
            host()->setViewport(0, 0, width(), 0, 0, height());
        return;
    }
    const QSize excess = m_viewSize - size();
    m_maxPosition = {std::max(excess.width(), 0), std::max(excess.height(), 0)};
    m_position = {positionWithin(m_position.x(), excess.width()),
                  positionWithin(m_position.y(), excess.height())};
    // This can show or hide a bar and so resize the view, which runs this method again through
    // resizeEvent(). The signals below read m_position afterwards and thus report the final value.
    if (host())
        host()->setViewport(m_position.x(), m_maxPosition.x(), width(), m_position.y(), m_maxPosition.y(),
                            height());
    emit xPositionChanged(m_position.x());
    emit yPositionChanged(m_position.y());
    updateNavigator();
}

// The order matters: the scroll range depends on the size computed first.
void MyBitmapView::updateView()
{
    computeViewSize();
    resetViewport();
    update();
}

void MyBitmapView::resizeEvent(QResizeEvent*)
{
    if (!hasPicture())
        return;
    updateView();
    moveHisto();
}

void MyBitmapView::setFit(FitFlag fit)
{
    // Stores the new mode and compares the old one in one step. The signal comes last, so slots
    // already find the new zoom and size.
    if (std::exchange(m_fitMode, fit) == fit)
        return;
    updateView();
    emit fitChanged(m_fitMode);
}

// The picture point under the widget point stays there.
void MyBitmapView::zoomAround(double percent, const QPoint& widgetPoint)
{
    // Kept because computeViewSize() overwrites it, and the ratio of new to old size moves the
    // point.
    const QSize old = m_viewSize;
    const QPoint content = m_position + widgetPoint;
    m_zoom = percent;
    m_fitMode = NoFit;
    computeViewSize();
    // With position 100 and widget point 50, the content point is 150. If the width grows from 400
    // to 800 it moves to 300, so the new position is 250. resetViewport() then limits it, so near
    // an edge the point may shift.
    if (!old.isEmpty())
        m_position = coordinates(std::round(double(content.x()) * m_viewSize.width() / old.width()),
                                 std::round(double(content.y()) * m_viewSize.height() / old.height())) -
                     widgetPoint;
    resetViewport();
    update();
}

void MyBitmapView::setZoom(int zoom)
{
    // A control that sends back the zoom it was just told changes nothing. Otherwise a fitted zoom
    // of 33.333, reported as 3333, would come back as 33.33 and end the fit mode.
    if (zoom != hundredths(m_zoom))
        setZoom(zoom, nullptr);
}

void MyBitmapView::setZoom(int zoom, QWheelEvent* event)
{
    // Without a wheel event the centre of the view stays in place.
    zoomAround(std::max(zoom, 1) / 100.0,
               event ? event->position().toPoint() : QPoint(width() / 2, height() / 2));
}

void MyBitmapView::setZoomPerc(double percent)
{
    setZoom(hundredths(percent));
}

// Does nothing beyond the last step, because going to that step would zoom the other way.
void MyBitmapView::zoomIn(QWheelEvent* event)
{
    // The steps must be in ascending order. From 33.3 with steps of 10 this finds 40, and from
    // exactly 40 it finds 50.
    const auto step = std::upper_bound(m_zoomSteps.cbegin(), m_zoomSteps.cend(), int(m_zoom));
    if (hasPicture() && step != m_zoomSteps.cend())
        setZoom(*step * 100, event);
}

void MyBitmapView::zoomOut(QWheelEvent* event)
{
    // Finds the first step that is not below the zoom, so the one before it is the next smaller:
    // from 33.3 with steps of 10 that is 30.
    const auto step = std::lower_bound(m_zoomSteps.cbegin(), m_zoomSteps.cend(), int(m_zoom));
    if (hasPicture() && step != m_zoomSteps.cbegin())
        setZoom(step[-1] * 100, event);
}

void MyBitmapView::setZoomRelative(double factor)
{
    // Written as a negation so that NaN is replaced too. A factor of 1 or less would keep the
    // loops below from ending.
    if (!(factor >= 1.001))
        factor = 1.41;
    m_zoomSteps.clear();
    // Prepending the falling values keeps the list ascending. A factor of 2 gives 2, 4, 7, 13, 25,
    // 50, 100, then 200, 400 and 800. Small factors can repeat a value after rounding, which the
    // searches in zoomIn() and zoomOut() skip.
    for (double step = 100; step > 1; step /= factor)
        m_zoomSteps.prepend(int(std::ceil(step)));
    for (double step = 100 * factor; step < largestStep; step *= factor)
        m_zoomSteps.append(int(std::ceil(step)));
}

void MyBitmapView::setZoomStep(int step)
{
    if (step <= 0)
        step = 10;
    m_zoomSteps.clear();
    // A step above the limit leaves the list empty, and then zoomIn() and zoomOut() do nothing.
    for (int percent = step; percent <= largestStep; percent += step)
        m_zoomSteps.append(percent);
}

void MyBitmapView::realSize()
{
    if (!hasPicture())
        return;
    // A picture 600 pixels wide at 300 dpi is 2 inches wide. On a 96 dpi screen that takes 192
    // pixels, so with all ratios at 1 the zoom is 32.
    const double inches = pictureSize().width() / double(bitmap().xDpi() > 0 ? bitmap().xDpi() : 72);
    m_zoom = 100 * inches * int(logicalDpiX() * devicePixelRatio()) * m_aspectRatio / drawnSize().width();
    // Must precede updateView(), because a fitting mode would replace the zoom just computed.
    m_fitMode = NoFit;
    updateView();
}

void MyBitmapView::setAdjustZoomDpi(bool adjust)
{
    m_adjustZoomDpi = adjust;
    updateView();
}

void MyBitmapView::setAspectRatio(double ratio)
{
    // drawnSize() divides by this, so it has to stay positive.
    m_aspectRatio = ratio > 0 ? ratio : 1;
    updateView();
}

// Takes a point in picture pixels, not a scroll bar position.
void MyBitmapView::setPos(int x, int y)
{
    centreOn(QPointF(x, y));
}

void MyBitmapView::centreOn(const QPointF& point)
{
    // Comes first because pixelSize() is derived from the zoomed size. With pixels 2 wide and a
    // view of 400, picture point 300 gives position 400.
    computeViewSize();
    m_position = coordinates(point.x() * pixelSize().width() - width() / 2,
                             point.y() * pixelSize().height() - height() / 2);
    resetViewport();
    update();
}

void MyBitmapView::setXPosition(int x)
{
    scrollTo({x, m_position.y()});
}

void MyBitmapView::setYPosition(int y)
{
    scrollTo({m_position.x(), y});
}

void MyBitmapView::scrollTo(const QPoint& wanted)
{
    const QPoint old = m_position;
    // A direction without a scroll range keeps its centring offset, which clamping would turn into
    // 0.
    if (m_maxPosition.x() > 0)
        m_position.setX(std::clamp(wanted.x(), 0, m_maxPosition.x()));
    if (m_maxPosition.y() > 0)
        m_position.setY(std::clamp(wanted.y(), 0, m_maxPosition.y()));
    // This also ends the loop with the scroll bars: setPos() below changes a bar, whose signal
    // leads back here with the position already stored.
    if (m_position == old)
        return;
    update();
    updateNavigator();
    if (host())
        host()->setPos(m_position.x(), m_position.y());
    if (m_position.x() != old.x())
        emit xPositionChanged(m_position.x());
    if (m_position.y() != old.y())
        emit yPositionChanged(m_position.y());
}

// The size of one picture pixel, in logical pixels.
QSizeF MyBitmapView::pixelSize() const
{
    const QSizeF picture = pictureSize();
    // Without a usable scale, or when tiled, one picture pixel counts as one device pixel.
    if (picture.isEmpty() || m_zoomedSize.isEmpty() || m_tiled)
        return QSizeF(1, 1) / devicePixelRatio();
    return QSizeF(m_zoomedSize.width() / picture.width(), m_zoomedSize.height() / picture.height()) /
           devicePixelRatio();
}

// Gives the top left corner of the picture pixel in widget coordinates.
QPoint MyBitmapView::getScreenPt(const QPoint& point) const
{
    return coordinates(point.x() * pixelSize().width(), point.y() * pixelSize().height()) - m_position;
}

QPoint MyBitmapView::getBitmapPt(const QPoint& point) const
{
    const QPoint content = point + m_position;
    // Rounds down, not towards zero. Otherwise a point just left of the picture would count as
    // column 0 and not as -1.
    return coordinates(std::floor(content.x() / pixelSize().width()),
                       std::floor(content.y() / pixelSize().height()));
}

// getBitmapPt() can return points outside the picture; this moves them to the nearest pixel
// inside.
QPoint MyBitmapView::getCorrectPt(const QPoint& point) const
{
    return {qBound(0, point.x(), pictureSize().width() - 1),
            qBound(0, point.y(), pictureSize().height() - 1)};
}
