// MyBitmapView: setting and querying the selection.
#include "app/view/image/mybitmapview.h"

namespace {

// Values of Bitmap::turnCode.
const unsigned quarterTurn = 1, threeQuarterTurn = 16, halfTurn = 17;

}  // namespace

// While a rectangle is dragged this is the live one, since m_selection keeps the old one until the
// release.
QRect MyBitmapView::selection() const
{
    return m_mouseMode == Selecting ? m_drag.rect() : m_selection;
}

// Converts the selection for a picture that is shown turned. For a quarter turn and a picture 400
// wide, a selection at (10, 20) of 50 x 30 has fromRight = 399 - 59 = 340, which gives (20, 340)
// and 30 x 50.
QRect MyBitmapView::selectionEXIF() const
{
    const QRect rect = selection();
    const int fromRight = pictureSize().width() - 1 - rect.right();
    const int fromBottom = pictureSize().height() - 1 - rect.bottom();
    // An empty selection has no meaningful edges, so it is returned as it is.
    switch (rect.isEmpty() ? 0 : bitmap().turnCode()) {
        case quarterTurn:
            return {QPoint(rect.top(), fromRight), rect.size().transposed()};
        case threeQuarterTurn:
            return {QPoint(fromBottom, rect.left()), rect.size().transposed()};
        case halfTurn:
            return {QPoint(fromRight, fromBottom), rect.size()};
        default:
            return rect;
    }
}

// Neither repaints nor emits anything, so callers can use it in the middle of a larger change.
void MyBitmapView::dropSelection()
{
    m_selection = {};
    m_selectionAngle = 0;
    m_hitZone = SelectionFrame::Outside;
}

// Also breaks off a running drag, because the mode becomes Idle and the release then commits
// nothing.
void MyBitmapView::clearSelection()
{
    dropSelection();
    m_mouseMode = Idle;
    unsetCursor();
    update();
    emit selectionChanged(0, 0);
}

void MyBitmapView::selectAll()
{
    if (!hasPicture())
        return;
    m_selection = {QPoint(), pictureSize()};
    update();
    emit selectionChanged(0, 0);
}

// Fits the selection to the constraint again after either has changed. It emits no signal, so
// callers that need one send it themselves.
void MyBitmapView::setSelectionUpdate()
{
    if (hasPicture() && !m_selection.isEmpty())
        m_selection = m_constraint.fit(m_selection, pictureSize(), {bitmap().xDpi(), bitmap().yDpi()});
    update();
}

void MyBitmapView::setSelection(const QRect& rect)
{
    if (rect.isEmpty())
        return clearSelection();
    m_selection = rect;
    // A reduced preview gives only the approximate full size, so the selection is not constrained to it.
    if (m_displayScale == 1)
        setSelectionUpdate();
    update();
    // Sends the stored position, which the fitting may have moved away from the one passed in.
    emit selectionChanged(m_selection.x(), m_selection.y());
}

void MyBitmapView::setSelection(int width, int height, bool asRatio)
{
    // Keeps the top left corner. The size is set first, so that the calls below fit the new
    // rectangle.
    m_selection.setSize({width, height});
    if (asRatio)
        setSelectionRatio(width, height, false);
    else
        setSelectionType(SelectionConstraint::PresetFree);
    emit selectionChanged(m_selection.x(), m_selection.y());
}

void MyBitmapView::setSelectionPosition(int x, int y)
{
    // A selection 100 wide in a picture 400 wide is limited to x from 0 to 300.
    const QSize room = pictureSize() - m_selection.size();
    if (!m_selection.isEmpty())
        m_selection.moveTo(qBound(0, x, room.width()), qBound(0, y, room.height()));
    update();
}

void MyBitmapView::swapSelection()
{
    // The constraint is turned along with the selection, or the fitting below would work against
    // the swap.
    m_constraint.size.transpose();
    m_selection = m_selection.transposed();
    setSelectionUpdate();
}

void MyBitmapView::orientByPicture()
{
    const bool isWide = imageSize().width() > imageSize().height();
    m_constraint.orientation = isWide ? SelectionConstraint::Landscape : SelectionConstraint::Portrait;
}

void MyBitmapView::setSelectionType(SelectionType preset)
{
    m_constraint.setPreset(preset);
    // Tested after setPreset, which may have changed the kind.
    if (m_constraint.kind == SelectionConstraint::Ratio)
        orientByPicture();
    setSelectionUpdate();
}

void MyBitmapView::setSelectionRatio(int width, int height, bool byPicture)
{
    m_constraint.kind = SelectionConstraint::Ratio;
    m_constraint.size = {width, height};
    m_constraint.orientation = SelectionConstraint::Automatic;  // do not transpose a portrait ratio
    // Comes after the reset to Automatic, which would otherwise overwrite the picture's
    // orientation.
    if (byPicture)
        orientByPicture();
    setSelectionUpdate();
}

void MyBitmapView::setSelectionSize(int width, int height, bool create)
{
    m_constraint.kind = SelectionConstraint::Millimetres;
    m_constraint.size = {width, height};
    // setSelectionUpdate skips an empty selection, so it needs a small rectangle to start from.
    if (create && m_selection.isEmpty())
        m_selection = {0, 0, 10, 10};
    setSelectionUpdate();
}

void MyBitmapView::setSelectionOrient(SelectionOrient orientation)
{
    m_constraint.orientation = orientation;
    const bool isLandscape = orientation == SelectionConstraint::Automatic
                                 ? imageSize().width() > imageSize().height()
                                 : orientation == SelectionConstraint::Landscape;
    // Turned before the fitting, so that the constraint meets a rectangle that already lies the
    // right way. A square counts as portrait, and turning it changes nothing.
    if (isLandscape != (m_selection.width() > m_selection.height()))
        m_selection = m_selection.transposed();
    setSelectionUpdate();
    emit selectionChanged(m_selection.x(), m_selection.y());
}

void MyBitmapView::setSelectionGridType(SelectionGridType guides)
{
    m_selectionGridType = guides;
    update();
}

// Gives 0 and 0 unless a ratio is set.
void MyBitmapView::getSelectionType(int& width, int& height) const
{
    const bool isRatio = m_constraint.kind == SelectionConstraint::Ratio;
    width = isRatio ? m_constraint.size.width() : 0;
    height = isRatio ? m_constraint.size.height() : 0;
}

// Returns true if the constraint fixes the values, which are then ratio parts or millimetres.
// Otherwise they are the current selection's size in picture pixels.
bool MyBitmapView::getSelection(int& width, int& height, bool& isRatio) const
{
    isRatio = m_constraint.kind == SelectionConstraint::Ratio;
    const bool isFixed = isRatio || m_constraint.kind == SelectionConstraint::Millimetres;
    const QSize size = isFixed ? m_constraint.size : selection().size();
    width = size.width();
    height = size.height();
    return isFixed;
}

void MyBitmapView::getDefaultRatio(int& width, int& height) const
{
    const QSize ratio = m_constraint.ratio(pictureSize());
    width = ratio.width();
    height = ratio.height();
}

SelectionFrame MyBitmapView::selectionFrame() const
{
    const auto onScreen = [this](const QRect& rect) {
        // bottomRight() is the last pixel inside, so one is added to reach that pixel's far edge.
        return QRect(getScreenPt(rect.topLeft()), getScreenPt(rect.bottomRight() + QPoint(1, 1)));
    };
    // Turns about the centre of m_selection even during a drag, as dragSelection and
    // commitSelection do. With the drag's own centre the frame would drift away from the mouse.
    return {onScreen(selection()), rotationAbout(onScreen(m_selection).center(), m_selectionAngle)};
}

// Sets both the hit zone and the cursor. beginSelecting calls it again on the press, so the zone
// does not depend on an earlier move.
void MyBitmapView::checkMouseWithSelection(const QPoint& widgetPoint)
{
    m_hitZone = SelectionFrame::Outside;
    if (m_selection.isEmpty())
        return;
    m_hitZone = selectionFrame().zoneAt(widgetPoint, m_flags & AllowRotation);
    setCursor(SelectionFrame::cursorFor(m_hitZone, this));
}
