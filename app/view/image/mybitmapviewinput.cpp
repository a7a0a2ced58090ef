// MyBitmapView: mouse, wheel and keyboard input.
#include <QApplication>
#include <QGesture>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <cmath>

#include "app/view/image/mybitmapview.h"
#include "app/view/image/mybitmapwidget.h"
#include "app/view/overlays/infolabel.h"
#include "app/view/overlays/mytooltip.h"
#include "app/view/overlays/panwidget.h"
#include "app/view/overlays/pixeltext.h"

// Turns mouse, wheel, key and gesture events into selecting, rotating, panning or zooming, or into
// signals. A press chooses a mode in m_mouseMode, moves act on that mode, and the release finishes
// the drag before endGesture returns the mode to Idle. m_pressAnchor is the point that drags are
// measured from. A dragged rectangle lives in m_drag and replaces m_selection only on release, or
// is zoomed to if m_dragZooms is set.
void MyBitmapView::setFeature(MouseButton button, ButtonFlags features)
{
    // An index outside the range would fall off the array, so such a value changes the left
    // button's entry.
    m_buttonFeatures[button >= LeftButton && button <= ControlRightButton ? button : LeftButton] = features;
}

void MyBitmapView::setWheelFeature(WheelFlags feature, bool withControl)
{
    (withControl ? m_controlWheelFeature : m_wheelFeature) = feature;
}

MyBitmapView::ButtonFlags MyBitmapView::featuresOf(const QMouseEvent* event) const
{
    // Control must be the only modifier: Control+Shift gets the plain button's features.
    const bool withControl = event->modifiers() == Qt::ControlModifier;
    switch (event->button()) {
        case Qt::LeftButton:
            return m_buttonFeatures[withControl ? ControlLeftButton : LeftButton];
        case Qt::MiddleButton:
            return m_buttonFeatures[MiddleButton];
        case Qt::RightButton:
            return m_buttonFeatures[withControl ? ControlRightButton : RightButton];
        default:
            return 0;
    }
}

void MyBitmapView::mousePressEvent(QMouseEvent* event)
{
    // Set before the picture is tested, so the menu can also be requested while the view is empty.
    if (event->button() == Qt::RightButton && m_buttonFeatures[RightButton] != ButtonReports)
        m_rightPress = event->pos();
    if (hasPicture() && m_mouseMode == Idle) {
        // The anchor includes the scroll position. A press at 50 in a view scrolled to 200 gives
        // 250, and moving the mouse to 30 then pans to 220.
        m_pressAnchor = event->pos() + m_position;
        const ButtonFlags features = featuresOf(event);
        // If a button both selects and zooms, selecting wins.
        m_dragZooms = !(features & ButtonSelects);
        if (features & (ButtonSelects | ButtonZooms) && m_flags & (AllowSelection | AllowDrag))
            beginSelecting(event->pos());
        else if (features & ButtonPans)
            beginPanning(event);
    }
    // Some desktops move the window when no widget accepts a drag.
    event->setAccepted(m_mouseMode != Idle);
}

// Chooses the corner that stays (fixed) and the one that follows the mouse (moving), according to
// the part of the selection that was pressed.
void MyBitmapView::beginSelecting(const QPoint& widgetPoint)
{
    // A zoom drag skips the hit test, so it starts a new rectangle even on top of the selection.
    m_hitZone = SelectionFrame::Outside;
    if (!m_dragZooms)
        checkMouseWithSelection(widgetPoint);
    const QRect& rect = m_selection;
    switch (m_hitZone) {
        // Rotation leaves m_drag alone and returns before selectionChangedBegin, just as the
        // release emits selectionChangedEnd only for Selecting.
        case SelectionFrame::Around:
            m_mouseMode = Rotating;
            m_startAngle = m_selectionAngle;
            return;
        case SelectionFrame::Outside:
            emit selectionStarted();
            m_drag.fixed = m_drag.moving = getCorrectPt(getBitmapPt(widgetPoint));
            m_selectionAngle = 0;
            break;
        // An edge borrows a whole corner here. dragSelection then changes only the coordinate that
        // the edge can move.
        case SelectionFrame::Left:
        case SelectionFrame::Top:
        case SelectionFrame::TopLeft:
            m_drag = {rect.bottomRight(), rect.topLeft()};
            break;
        case SelectionFrame::TopRight:
            m_drag = {rect.bottomLeft(), rect.topRight()};
            break;
        case SelectionFrame::BottomLeft:
            m_drag = {rect.topRight(), rect.bottomLeft()};
            break;
        // Right, Bottom and Inside also come here. For Inside, moveSelection replaces both
        // corners.
        default:
            m_drag = {rect.topLeft(), rect.bottomRight()};
    }
    m_mouseMode = Selecting;
    emit selectionChangedBegin();
}

void MyBitmapView::beginPanning(const QMouseEvent* event)
{
    // With nothing to scroll, a press can instead show the picture at 100 percent until the
    // release. A selection rules this out.
    if (m_maxPosition.isNull()) {
        const bool asksForFullSize =
            event->button() == Qt::LeftButton || event->modifiers() == Qt::ShiftModifier;
        if (!m_selection.isEmpty() || !(m_flags & PressForFullSize) || !asksForFullSize)
            return;
        // Must be saved before zoomAround changes the zoom. mouseReleaseEvent restores it.
        m_savedZoom = {m_zoom, m_fitMode};
        zoomAround(100, event->pos());
        // Zooming can change m_position, and with the old anchor the first move would make the
        // picture jump.
        m_pressAnchor = event->pos() + m_position;
    }
    m_mouseMode = Panning;
    setCursor(Qt::ClosedHandCursor);
}

void MyBitmapView::mouseMoveEvent(QMouseEvent* event)
{
    if (m_cursorTimer && m_mouseMode != Panning) {
        m_cursorTimer->start();
        // Only a hidden cursor is reset, so that the shapes set by checkMouseWithSelection
        // survive.
        if (cursor().shape() == Qt::BlankCursor)
            unsetCursor();
    }
    // From this distance on the press counts as a drag, and its release requests no menu.
    if (m_rightPress && (event->pos() - *m_rightPress).manhattanLength() >= QApplication::startDragDistance())
        m_rightPress.reset();
    if (!hasPicture())
        return;

    if (m_mouseMode == Panning)
        scrollTo(m_pressAnchor - event->pos());
    else if (m_mouseMode == Rotating)
        rotateSelection(event->pos());
    else if (m_mouseMode == Selecting)
        dragSelection(event);
    else if (!m_selection.isEmpty())
        checkMouseWithSelection(event->pos());
    else
        emit cursorChanged(getCorrectPt(getBitmapPt(event->pos())));

    if (m_flags & ShowColourInfo) {
        const QPoint point = getBitmapPt(event->pos());
        MyTooltip::showText(event->globalPos(),
                            m_mouseMode == Selecting ? QString() : createTooltipText(point.x(), point.y()),
                            this);
    }
}

// Adds the turn since the press to the angle at the press, so rounding does not build up over many
// moves. With a start angle of 300, a press right of the centre and the mouse now straight below
// it, the turn is 90 and the result 390 - 360 = 30.
void MyBitmapView::rotateSelection(const QPoint& widgetPoint)
{
    const QLineF from(m_selection.center(), getBitmapPt(m_pressAnchor - m_position));
    const QLineF to(m_selection.center(), getBitmapPt(widgetPoint));
    // A point on the centre has no direction, so the angle stays as it is.
    if (from.isNull() || to.isNull())
        return;
    m_selectionAngle = std::fmod(m_startAngle + to.angleTo(from), 360);
    update();
}

void MyBitmapView::dragSelection(const QMouseEvent* event)
{
    if (m_pan)
        m_pan->hide();
    // m_drag holds the rectangle unrotated, so the mouse point is turned back about the centre of
    // the selection as it was before the drag.
    const QPoint point = rotationAbout(m_selection.center(), m_selectionAngle)
                             .inverted()
                             .map(getCorrectPt(getBitmapPt(event->pos())));
    const bool isTopOrBottom = m_hitZone == SelectionFrame::Top || m_hitZone == SelectionFrame::Bottom;
    if (m_hitZone == SelectionFrame::Inside) {
        moveSelection(event->pos());
    } else if (m_hitZone == SelectionFrame::Left || m_hitZone == SelectionFrame::Right) {
        m_drag.moving.setX(point.x());
    } else if (isTopOrBottom) {
        m_drag.moving.setY(point.y());
    } else if (event->modifiers() == Qt::ShiftModifier) {
        // Shift makes a square from the shorter reach, so the corner never passes the mouse. From
        // (10, 10) to (50, -20) the reach is (40, -30), the side 30 and the corner (40, -20).
        const QPoint reach = point - m_drag.fixed;
        const int side = std::min(std::abs(reach.x()), std::abs(reach.y()));
        m_drag.moving = m_drag.fixed + QPoint(reach.x() < 0 ? -side : side, reach.y() < 0 ? -side : side);
    } else {
        m_drag.moving = point;
    }
    // A move keeps its size and a zoom rectangle may have any shape, so neither is constrained.
    if (m_hitZone != SelectionFrame::Inside && m_constraint.kind != SelectionConstraint::Free && !m_dragZooms)
        m_constraint.checkSelection(m_drag, pictureSize(), !isTopOrBottom);

    // Scrolling comes before showDragSize, which places the label by screen coordinates.
    scrollAlong(event->pos());
    update();
    // The signals carry the mouse point, not the rectangle. Receivers can get that from
    // selection().
    if (m_hitZone == SelectionFrame::Inside)
        emit selectionMoved(point.x(), point.y());
    else
        emit selectionChanged(point.x(), point.y());
    showDragSize();
}

// Works from m_selection, which stays unchanged during the drag, so each call computes the whole
// move afresh.
void MyBitmapView::moveSelection(const QPoint& widgetPoint)
{
    // Includes any scrolling since the press: 30 pixels of mouse travel plus 10 scrolled, at a
    // pixel size of 2, shift the selection by 20 picture pixels.
    const QPoint travel = widgetPoint + m_position - m_pressAnchor;
    const QPoint shift(int(travel.x() / pixelSize().width()), int(travel.y() / pixelSize().height()));
    const QTransform rotation = rotationAbout(m_selection.center(), m_selectionAngle);
    // The shift is applied to the corner as seen on screen, then turned back, so a rotated
    // selection still follows the mouse.
    QPoint corner = rotation.inverted().map(rotation.map(m_selection.topLeft()) + shift);
    // Only an upright selection is kept inside the picture: one 100 wide in a picture 400 wide can
    // start at 0 to 300.
    if (rotation.isIdentity()) {
        const QSize room = pictureSize() - m_selection.size();
        corner = {qBound(0, corner.x(), room.width()), qBound(0, corner.y(), room.height())};
    }
    m_drag = {corner, QRect(corner, m_selection.size()).bottomRight()};
}

// Scrolls by the distance that the dragged point lies outside the view.
void MyBitmapView::scrollAlong(const QPoint& mouse)
{
    const QPoint dragged = m_hitZone == SelectionFrame::Inside ? mouse : getScreenPt(m_drag.moving);
    // Signed overshoot: for a size of 800, 830 gives 30, -20 gives -20 and 400 gives 0.
    const auto beyond = [](int place, int size) { return place - std::clamp(place, 0, size); };
    QPoint step;
    // An edge scrolls only along the axis it moves on, so leaving the view sideways while dragging
    // the top edge does nothing.
    if (beyond(mouse.x(), width()) && m_hitZone != SelectionFrame::Top && m_hitZone != SelectionFrame::Bottom)
        step.setX(beyond(dragged.x(), width()));
    if (beyond(mouse.y(), height()) && m_hitZone != SelectionFrame::Left &&
        m_hitZone != SelectionFrame::Right)
        step.setY(beyond(dragged.y(), height()));
    scrollTo(m_position + step);
}

// Shows the drag's size beside the moving corner, outside the rectangle.
void MyBitmapView::showDragSize()
{
    const int gap = 8;
    m_sizeLabel->setText(QString("%1 x %2").arg(m_drag.rect().width()).arg(m_drag.rect().height()));
    // Read after setText, so that the place is worked out for the new text.
    const QSize label = m_sizeLabel->size();
    const QPoint place = getScreenPt(m_drag.moving) +
                         QPoint(m_drag.moving.x() > m_drag.fixed.x() ? gap : -label.width() - gap,
                                m_drag.moving.y() > m_drag.fixed.y() ? gap : -label.height() - gap);
    m_sizeLabel->move(qBound(0, place.x(), width() - label.width()),
                      qBound(0, place.y(), height() - label.height()));
    m_sizeLabel->show();
}

// The order matters: the click signals and commitSelection need the drag's mode, which endGesture
// resets, while the zoom and the later signals come once the mode is Idle.
void MyBitmapView::mouseReleaseEvent(QMouseEvent* event)
{
    const Qt::MouseButton button = event->button();
    // On a release, buttons() holds only the buttons that are still down.
    if (button == Qt::MiddleButton && event->buttons() & (Qt::LeftButton | Qt::RightButton))
        emit lockZoomRequested();
    else if (button == Qt::MiddleButton && m_mouseMode == Idle)
        emit middleClicked();
    else if (button == Qt::XButton1 || button == Qt::XButton2)
        emit extraButtonClicked(button);
    if (featuresOf(event) & ButtonReports)
        emit buttonClicked(int(button));

    // Ends the temporary 100 percent view. endGesture discards the saved values, so this comes
    // first.
    if (m_savedZoom) {
        m_zoom = m_savedZoom->zoom;
        m_fitMode = m_savedZoom->fit;
        updateView();
    }
    const bool wasSelecting = m_mouseMode == Selecting;
    const bool isCleared = wasSelecting && !m_dragZooms && !commitSelection();
    endGesture();
    // endGesture leaves m_drag untouched, so the rectangle can still be read.
    if (wasSelecting && m_dragZooms)
        zoomToDrag(button);
    if (wasSelecting)
        emit selectionChangedEnd();
    if (isCleared)
        emit selectionChanged(0, 0);
    // An ignored release is passed on to the parent widget.
    event->ignore();

    // The exchange uses up the press, so it yields one menu at most.
    if (button == Qt::RightButton && std::exchange(m_rightPress, std::nullopt))
        emit contextMenuRequested(event->globalPos());
}

// Also called by zoomByWheel to abandon a drag, in which case m_selection stays as it was.
void MyBitmapView::endGesture()
{
    m_mouseMode = Idle;
    m_hitZone = SelectionFrame::Outside;
    m_savedZoom.reset();
    m_sizeLabel->hide();
    unsetCursor();
    if (m_cursorTimer)
        m_cursorTimer->start();
    // Needs the mode to be Idle already, since updateNavigator returns early while Selecting.
    updateNavigator();
    update();
}

// Returns false if the drag was only a click, which clears the selection.
bool MyBitmapView::commitSelection()
{
    QRect rect = m_drag.rect();
    // Both corners count as inside, so a click without movement gives 1 x 1, not an empty
    // rectangle.
    if (rect.size() == QSize(1, 1)) {
        dropSelection();
        return false;
    }
    // It was drawn rotated about the old centre, and from now on is rotated about its own.
    rect.moveCenter(rotationAbout(m_selection.center(), m_selectionAngle).map(rect.center()));
    m_selection = rect;
    return true;
}

void MyBitmapView::zoomToDrag(Qt::MouseButton button)
{
    const int leastSide = 3;
    const QRect rect = m_drag.rect();
    // A rectangle of 2 x 50 is taken for a click. mouseReleaseEvent reported no middle click, as
    // the mode was not Idle, so it is done here.
    if (rect.width() < leastSide || rect.height() < leastSide) {
        if (button == Qt::MiddleButton)
            emit middleClicked();
        return;
    }
    dropSelection();
    // The smaller factor lets the whole rectangle fit. At zoom 100 and pixel size 1, 200 x 100 in
    // a view of 800 x 600 gives min(4, 6), so 400 percent.
    const double percent = m_zoom * std::min(width() / (rect.width() * pixelSize().width()),
                                             height() / (rect.height() * pixelSize().height()));
    m_zoom = percent > 2000 ? 1600 : percent;
    m_fitMode = NoFit;
    centreOn(QRectF(rect).center());
}

// A mouse-triggered event arrives on the press, before it is known whether a drag follows, so
// mouseReleaseEvent requests the menu instead.
void MyBitmapView::contextMenuEvent(QContextMenuEvent* event)
{
    if (event->reason() == QContextMenuEvent::Keyboard)
        emit contextMenuRequested(event->globalPos());
}

void MyBitmapView::mouseDoubleClickEvent(QMouseEvent* event)
{
    emit doubleClicked(event->buttons());
}

void MyBitmapView::wheelEvent(QWheelEvent* event)
{
    const QPoint angle = event->angleDelta();
    const WheelFlags feature =
        event->modifiers() == Qt::ControlModifier ? m_controlWheelFeature : m_wheelFeature;
    if (!hasPicture()) {
        // Without a picture only the plain wheel setting counts, even with Control held.
        if (m_wheelFeature == WheelReports)
            emit mouseWheel(angle.y());
    } else if (feature == WheelZooms || event->buttons() & (Qt::LeftButton | Qt::RightButton)) {
        zoomByWheel(event);
    } else if (feature == WheelReports) {
        emit mouseWheel(angle.y());
    } else if (host()) {
        // The larger movement picks the scroll bar, and a tie goes to the vertical one.
        const bool isVertical = std::abs(angle.y()) >= std::abs(angle.x());
        host()->scrollBar(isVertical ? Qt::Vertical : Qt::Horizontal)->event(event);
    }
}

void MyBitmapView::zoomByWheel(QWheelEvent* event)
{
    // The scale is about to change under a running drag, so the drag is dropped without being
    // committed.
    endGesture();
    // Otherwise letting go of the right button after zooming with it held would request the menu.
    m_rightPress.reset();
    const int step = m_notches.add(event->angleDelta().y());
    if (step > 0)
        zoomIn(event);
    else if (step < 0)
        zoomOut(event);
}

void MyBitmapView::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Enter on the keypad carries KeypadModifier, so that one is allowed. With Shift or Control
    // the key goes to the base class.
    if (isEnter && m_handleEnterKey && !(event->modifiers() & ~Qt::KeypadModifier))
        emit enterKeyPressed();
    else
        QWidget::keyPressEvent(event);
}

bool MyBitmapView::event(QEvent* event)
{
    if (event->type() != QEvent::Gesture)
        return QWidget::event(event);
    gestureEvent(static_cast<QGestureEvent*>(event));
    return true;
}

void MyBitmapView::gestureEvent(QGestureEvent* event)
{
    const auto* const swipe = static_cast<QSwipeGesture*>(event->gesture(Qt::SwipeGesture));
    if (swipe && swipe->state() == Qt::GestureFinished)
        swipeTriggered(swipe);
}

void MyBitmapView::swipeTriggered(const QSwipeGesture* swipe)
{
    // Adding 45 centres each sector on its direction: 80 gives 125 / 90 = 1, up, and 350 gives 395
    // / 90 = 4, which wraps to 0, right.
    const int sector = int(swipe->swipeAngle() + 45) / 90 % 4;  // anticlockwise from the right
    if (sector == 0)
        emit rightSwipeTriggered();
    else if (sector == 1)
        emit upSwipeTriggered();
    else if (sector == 2)
        emit leftSwipeTriggered();
    else
        emit downSwipeTriggered();
}

void MyBitmapView::setAutoHideCursor(bool hide, int milliseconds)
{
    // A null timer means that hiding is off, which the other methods test before restarting it.
    delete std::exchange(m_cursorTimer, nullptr);
    unsetCursor();
    if (!hide)
        return;
    m_cursorTimer = new QTimer(this);
    m_cursorTimer->setSingleShot(true);
    connect(m_cursorTimer, &QTimer::timeout, this, &MyBitmapView::onCursorTimer);
    // The timer keeps this interval for the later calls of start() without an argument.
    m_cursorTimer->start(milliseconds);
}

void MyBitmapView::onCursorTimer()
{
    // If the time runs out during a drag nothing is hidden, and endGesture starts the timer again.
    if (m_mouseMode == Idle)
        setCursor(Qt::BlankCursor);
}

void MyBitmapView::setShowColourInfo(bool show)
{
    setFlag(ShowColourInfo, show);
    if (!show)
        MyTooltip::showText({}, {}, nullptr);
}

QString MyBitmapView::createTooltipText(int x, int y) const
{
    // x and y are full-size coordinates. The bitmap may be a reduced preview, so they are divided
    // by the scale below: 300 at scale 4 reads column 75.
    if (!QRect(QPoint(), pictureSize()).contains(x, y) || !hasPicture())
        return {};
    return QString("X: %1, Y: %2").arg(x).arg(y) +
           describePixel(bitmap(), x / m_displayScale, y / m_displayScale);
}
