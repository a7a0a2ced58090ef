/*
 * Draws tone curves, lets the mouse add, drag and remove their control points, and samples them
 * into tables of 256 levels. Points lie in a unit square with y pointing up; pointAt and
 * positionOf convert from and to widget pixels. A press chooses the active curve and point, moves
 * replace that point and sort again, and a release clears both. The master and colour curves are
 * all kept, so changing the mode only changes which are drawn, edited and exported.
 */
#include "app/panels/widgets/tones/curvesview.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "app/panels/widgets/darkpalette.h"

namespace {

const QColor coloursOnLight[] = {{64, 64, 64}, {192, 0, 0}, {0, 192, 0}, {0, 0, 192}};
const QColor coloursOnDark[] = {{210, 210, 210}, {255, 100, 90}, {80, 210, 90}, {110, 160, 255}};

QColor colourOf(int curve, const QPalette& palette)
{
    return isDark(palette) ? coloursOnDark[curve] : coloursOnLight[curve];
}

// The index of the first point within `reach` of `place` in both x and y, or -1.
int findPoint(const ToneCurve& curve, const MyPoint& place, double reach)
{
    for (int i = 0; i < curve.size(); ++i)
        if (std::abs(curve[i].x - place.x) <= reach && std::abs(curve[i].y - place.y) <= reach)
            return i;
    return -1;
}

}  // namespace

CurvesView::CurvesView(QWidget* parent) : QWidget(parent)
{
    setMouseTracking(true);
    reset();
}

void CurvesView::reset()
{
    m_curves.fill({{0, 0}, {1, 1}}, Blue + 1);
    onUpdate();
}

void CurvesView::onUpdate()
{
    emit updated();
    update();
}

void CurvesView::setRGBMode(bool rgb, bool red, bool green, bool blue)
{
    m_isRgb = rgb;
    // Indexed by Curve, so the order must match the enum. In RGB mode with only green set,
    // m_edited becomes {Green}.
    const bool isEdited[] = {!rgb, rgb && red, rgb && green, rgb && blue};
    m_edited.clear();
    for (const Curve curve : {Master, Red, Green, Blue})
        if (isEdited[curve])
            m_edited += curve;
    onUpdate();
}

void CurvesView::setCtrlPoints(int number, const ToneCurve& points)
{
    if (points.isEmpty())
        return;
    // Numbers count from the first curve in use: 0 is Red in RGB mode and Master otherwise.
    m_curves[firstCurve() + number] = points;
    onUpdate();
}

void CurvesView::getLut(const ToneCurve& curve, uint8_t table[256])
{
    const ToneSpline spline(curve);
    const double trifle = 1e-6;  // keeps rounding errors from truncating a whole level down
    for (int level = 0; level < 256; ++level)
        table[level] = uint8_t(spline.at(level / 255.0) * 255 + trifle);
}

void CurvesView::getLut(uint8_t tables[768], const QVector<ToneCurve>& curves)
{
    if (curves.size() != 1 && curves.size() != 3)
        return;
    // With a single curve, channels 1 and 2 are out of range and fall back to curves[0], so all
    // three tables are equal.
    for (int channel = 0; channel < 3; ++channel)
        getLut(curves.value(channel, curves[0]), tables + 256 * channel);
}

void CurvesView::getLut(uint8_t tables[768]) const
{
    getLut(tables, m_curves.mid(firstCurve(), getNumberOfCurves()));
}

MyPoint CurvesView::pointAt(const QPoint& position) const
{
    // Clamping keeps a point on the border when the mouse is dragged outside. In a widget of 256
    // by 256, position (64, 64) becomes (0.25, 0.75).
    return {qBound(0.0, double(position.x()) / width(), 1.0),
            qBound(0.0, 1 - double(position.y()) / height(), 1.0)};
}

QPointF CurvesView::positionOf(const MyPoint& point) const
{
    return {width() * point.x, height() - height() * point.y};
}

bool CurvesView::hasSelection() const
{
    // None is -1, so it must be ruled out before indexing m_curves. The upper bound matters
    // because setCtrlPoints can shorten a curve during a drag.
    return m_active != None && m_selected >= 0 && m_selected < m_curves[m_active].size();
}

// Selects the point that was hit, or with the right button removes it.
bool CurvesView::checkCtrlPt(ToneCurve& curve, const MyPoint& point, Qt::MouseButtons buttons)
{
    // Twelve pixels across, as a share of the width. The same share applies to y: at 256 by 128 it
    // is 6 pixels down.
    const double reach = 12.0 / width();
    const int hit = findPoint(curve, point, reach);
    if (hit < 0)
        return false;
    // After a removal nothing is selected, so moving on with the button held changes no point.
    m_selected = buttons == Qt::RightButton ? -1 : hit;
    if (buttons == Qt::RightButton)
        curve.remove(hit);
    return true;
}

// Does nothing unless the new point is left of the last one.
void CurvesView::insertCtrlPt(ToneCurve& curve, const MyPoint& point)
{
    if (std::none_of(curve.begin(), curve.end(), [&](const MyPoint& other) { return other.x > point.x; }))
        return;
    curve += point;
    sortAndSelect(curve, point);
}

void CurvesView::sortAndSelect(ToneCurve& curve, const MyPoint& point)
{
    // Dragging a point past its neighbour changes its index, so the selection is looked up again
    // after sorting.
    std::stable_sort(curve.begin(), curve.end(),
                     [](const MyPoint& a, const MyPoint& b) { return a.x < b.x; });
    m_selected = findPoint(curve, point, 0.001);
}

void CurvesView::mousePressEvent(QMouseEvent* event)
{
    const MyPoint point = pointAt(event->pos());
    // The search stops at the first curve that is hit. Where points of several curves overlap, the
    // earliest in m_edited wins, and a right click removes one point only.
    const auto hit = std::find_if(m_edited.cbegin(), m_edited.cend(), [&](Curve curve) {
        return checkCtrlPt(m_curves[curve], point, event->buttons());
    });
    if (hit != m_edited.cend()) {
        m_active = *hit;
    } else if (event->buttons() == Qt::LeftButton) {
        // In RGB mode a new point goes into each edited curve, so no single one becomes active and
        // the point does not follow the mouse until it is pressed again. The master curve's new
        // point can be dragged at once.
        m_active = m_isRgb ? None : Master;
        for (const Curve curve : qAsConst(m_edited))
            insertCtrlPt(m_curves[curve], point);
    }
    onUpdate();
}

void CurvesView::mouseMoveEvent(QMouseEvent* event)
{
    // Mouse tracking also delivers moves without a button; these must not emit updated().
    if (m_active == None)
        return;
    if (hasSelection()) {
        const MyPoint point = pointAt(event->pos());
        m_curves[m_active][m_selected] = point;
        sortAndSelect(m_curves[m_active], point);
    }
    onUpdate();
}

void CurvesView::mouseReleaseEvent(QMouseEvent*)
{
    // Only the highlight changes here, so a repaint is enough and updated() is not emitted.
    m_active = None;
    m_selected = -1;
    update();
}

void CurvesView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    drawGrid(painter);
    for (int curve = firstCurve(); curve < firstCurve() + getNumberOfCurves(); ++curve)
        drawCurve(painter, m_curves[curve], colourOf(curve, palette()));
}

void CurvesView::drawGrid(QPainter& painter) const
{
    const auto drawCross = [&](int x, int y) {
        painter.drawLine(x, 0, x, height());
        painter.drawLine(0, y, width(), y);
    };
    const QColor lines = palette().color(QPalette::Text);
    painter.fillRect(rect(), palette().base());
    painter.setPen(lines);
    painter.drawRect(0, 0, width() - 1, height() - 1);
    painter.setPen(QPen(lines, 1, Qt::DashLine));
    for (int quarter = 1; quarter < 4; ++quarter)
        drawCross(quarter * width() / 4, quarter * height() / 4);

    const QColor guide(150, 150, 150);
    if (hasSelection()) {
        const QPointF position = positionOf(m_curves[m_active][m_selected]);
        painter.setPen(guide);
        drawCross(int(position.x()), int(position.y()));
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(guide, 1, Qt::DashLine));
    painter.drawLine(0, height(), width(), 0);
}

// Also draws the control points, including the end points, which can be moved like the others.
void CurvesView::drawCurve(QPainter& painter, const ToneCurve& curve, const QColor& colour) const
{
    const ToneSpline spline(curve);
    QPolygonF line;
    // Runs one past the last column, so that the line reaches x = 1.
    for (int column = 0; column <= width(); ++column) {
        const double x = double(column) / width();
        line << positionOf({x, spline.at(x)});
    }
    painter.setPen(QPen(colour, 2));
    painter.drawPolyline(line);
    for (int i = 0; i < curve.size(); ++i) {
        painter.setBrush(i == m_selected ? palette().color(QPalette::Base) : colourOf(Master, palette()));
        painter.drawEllipse(positionOf(curve[i]), 2.5, 2.5);
    }
    painter.setBrush(Qt::NoBrush);
}
