/*
 * Draws a gradient bar with handles along the lower edge and turns drags on them into levels.
 * m_levels holds the values and m_gammaLevel the gamma handle's place; setGamma derives the place
 * from the gamma, dragGamma the gamma from the place. Changing the low or high level runs setGamma
 * again, so the gamma handle keeps its relative place between them.
 */
#include "app/panels/widgets/tones/levelslider.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

const int handleSize = 10;

}  // namespace

LevelSlider::LevelSlider(QWidget* parent) : QWidget(parent) {}

void LevelSlider::setHasGamma(bool hasGamma)
{
    m_hasGamma = hasGamma;
    update();
}

void LevelSlider::setColor(const QColor& color)
{
    m_color = color;
    update();
}

void LevelSlider::setLowLevel(int level)
{
    m_levels.inLow = level;
    setGamma(m_levels.gamma);
}

void LevelSlider::setHighLevel(int level)
{
    m_levels.inHigh = level;
    setGamma(m_levels.gamma);
}

// The gamma handle is at the low level for gamma 10, midway for 1, and at the high level for 0.1.
void LevelSlider::setGamma(double gamma)
{
    m_levels.gamma = gamma;
    // For the range 0 to 255, gamma 2 gives 127.5 * (1 - 0.301), so the handle is at 89.
    m_gammaLevel = int(qBound(0.0, m_levels.inLow + halfRange() * (1 + std::log10(1 / gamma)), 255.0));
    update();
}

void LevelSlider::dragGamma(int level)
{
    // The handle stays where it was dragged; deriving it from the rounded gamma would make it
    // jump.
    m_gammaLevel = level;
    // Equal levels would divide by zero, so the gamma is then left as it is.
    if (halfRange() >= 0.5) {
        // Clamped: far outside a narrow range the power would overflow.
        const double exponent = qBound(-2.0, (level - m_levels.inLow) / halfRange() - 1, 2.0);
        // For the range 0 to 255, level 191 gives the exponent 0.498 and so gamma 0.32.
        m_levels.gamma = std::round(100 / std::pow(10, exponent)) / 100;
    }
    update();
}

int LevelSlider::barWidth() const
{
    // The minimum keeps the divisions by this width, and by one less in paintEvent, from dividing
    // by zero.
    return std::max(width() - handleSize, 2);
}

QPolygon LevelSlider::outline(Handle handle) const
{
    static const QPolygon shape(
        QVector<QPoint>{{0, -5}, {5, -10}, {10, -5}, {10, -2}, {9, -1}, {1, -1}, {0, -2}});
    const int levels[] = {m_levels.inLow, m_gammaLevel, m_levels.inHigh};
    // The tip is 5 pixels into the shape, which matches the bar's left margin of half a handle.
    return shape.translated(levels[handle] * barWidth() / 256, height());
}

void LevelSlider::mousePressEvent(QMouseEvent* event)
{
    m_dragged = None;
    for (const Handle handle : {High, Gamma, Low})  // where handles overlap, the last one wins
        if ((handle != Gamma || m_hasGamma) && outline(handle).boundingRect().contains(event->pos()))
            m_dragged = handle;
}

void LevelSlider::mouseMoveEvent(QMouseEvent* event)
{
    const int level = qBound(0, event->x() * 256 / barWidth(), 255);
    if (m_dragged == Low) {
        // A drag stops one level short of the other handle: with the high level at 100, at 99.
        setLowLevel(qBound(0, level, m_levels.inHigh - 1));
        emit lowLevelChanged(m_levels.inLow);
    } else if (m_dragged == High) {
        setHighLevel(std::min(std::max(level, m_levels.inLow + 1), 255));
        emit highLevelChanged(m_levels.inHigh);
    } else if (m_dragged == Gamma) {
        dragGamma(level);
        emit gammaChanged(m_levels.gamma);
    }
}

void LevelSlider::mouseReleaseEvent(QMouseEvent*)
{
    m_dragged = None;
}

void LevelSlider::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QColor fills[] = {Qt::black, QColor(128, 128, 128), Qt::white};
    painter.setPen(QColor(116, 116, 116));
    for (const Handle handle : {Low, Gamma, High}) {
        painter.setBrush(fills[handle]);
        if (handle != Gamma || m_hasGamma)
            painter.drawPolygon(outline(handle));
    }

    // With gamma, the mapped ramp is drawn above the plain one.
    QRect bar(handleSize / 2, 0, barWidth(), (height() - handleSize - 1) / (m_hasGamma ? 2 : 1));
    if (m_hasGamma) {
        for (int x = 0; x < bar.width(); ++x) {
            const int level = m_levels.map(x * 255 / (bar.width() - 1));
            const QColor shade(m_color.red() * level / 255, m_color.green() * level / 255,
                               m_color.blue() * level / 255);
            painter.fillRect(bar.left() + x, 0, 1, bar.height(), shade);
        }
        bar.moveTop(bar.height());
    }
    QLinearGradient ramp(bar.topLeft(), bar.topRight());
    ramp.setColorAt(0, Qt::black);
    ramp.setColorAt(1, m_color);
    painter.fillRect(bar, ramp);
}
