/*
 * Counts the levels of a bitmap and draws them as bars or filled outlines, with a context menu for
 * style and background. Counting waits until the widget is visible: setPicture clears m_isBuilt,
 * then build fills the counts and their maxima, called from there or from showEvent, and painting
 * draws nothing before that. A drag inside the parent stores the place as percentages from the
 * nearer edges, from which updatePosition can restore it at another parent size. The saved state
 * includes them.
 */
#include "app/panels/widgets/tones/myhistogram.h"

#include <QActionGroup>
#include <QDataStream>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "libtvk/api/histogram.h"

namespace {

// restoreState refuses any other number, so this must change whenever the saved fields or their
// order do.
const qint32 stateVersion = 1;
const QColor grey(128, 128, 128);
const QColor channelColours[] = {grey, Qt::red, Qt::green, Qt::blue};

int barHeight(const QRect& plot, int count, int maximum)
{
    // The product needs 64 bits: a height of 200 times a count of 12 million exceeds an int. A
    // maximum of 0 counts as 1, to avoid dividing by zero.
    return int(qint64(plot.height()) * count / std::max(maximum, 1));
}

}  // namespace

MyHistogram::MyHistogram(QWidget* parent) : QWidget(parent) {}

void MyHistogram::setSpacing(int horizontal, int vertical)
{
    m_spacing = {horizontal, vertical};
    update();
}

void MyHistogram::setBackgroundColor(const QColor& color)
{
    m_backgroundColor = color;
    update();
}

void MyHistogram::setIsRounded(bool isRounded)
{
    m_isRounded = isRounded;
    update();
}

void MyHistogram::setOpacity(int opacity)
{
    m_opacity = qBound(0, opacity, 255);
    update();
}

void MyHistogram::setPicture(const TVK_BITMAP* picture)
{
    // Only the pointer is kept, and a hidden widget reads it as late as its next showEvent. The
    // picture must live until then. After a null one, nothing is painted.
    m_picture = picture;
    m_isBuilt = false;
    if (isVisible()) {
        build();
        update();
    }
}

void MyHistogram::setStyle(int style)
{
    // Setting the current style again emits nothing, so a listener that calls back here cannot
    // cause a loop.
    if (style == m_style)
        return;
    m_style = style;
    update();
    emit styleChanged(style);
}

void MyHistogram::onType(const QAction* action)
{
    setStyle(action->data().toInt());
}

void MyHistogram::onBackground(const QAction* action)
{
    m_background = action->data().toInt();
    setBackgroundColor(m_background == Light ? Qt::white : Qt::black);
}

void MyHistogram::showEvent(QShowEvent*)
{
    build();
}

void MyHistogram::build()
{
    if (m_isBuilt || !m_picture)
        return;
    tvkCreateAllHistogram(m_picture, m_counts.data());
    m_hasColours = m_picture->ComponentsPerPixel > 2;
    for (size_t channel = 0; channel < m_maxima.size(); ++channel) {
        const int* const counts = m_counts.data() + 256 * channel;
        m_maxima[channel] = *std::max_element(counts, counts + 256);
    }
    m_isBuilt = true;
}

QRect MyHistogram::plotArea() const
{
    QRect area = rect();
    if (keepsRatio) {
        // The largest area twice as wide as high: 300 by 200 gives 300 by 150, and 500 by 200
        // gives 400 by 200. It is then aligned to the bottom.
        area.setSize(width() < 2 * height() ? QSize(width(), width() / 2) : QSize(2 * height(), height()));
        area.moveBottom(rect().bottom());
    }
    return area.adjusted(m_spacing.width(), m_spacing.height(), -m_spacing.width(), -m_spacing.height());
}

void MyHistogram::paintEvent(QPaintEvent*)
{
    if (!m_isBuilt)
        return;
    QPainter painter(this);
    drawBackground(painter);

    const QRect plot = plotArea();
    painter.setPen(QPen(grey, 1, Qt::DashLine));
    // Divides the 255 levels into fifths, with lines at 51, 102, 153 and 204.
    for (int level = 51; level < 255; level += 51) {
        const int x = plot.left() + level * plot.width() / 256;
        painter.drawLine(x, plot.top(), x, plot.top() + plot.height());
    }

    const int highest = *std::max_element(m_maxima.begin(), m_maxima.end());
    // drawBars divides by the width less one, so it needs at least two columns.
    if (highest == 0 || plot.width() < 2)
        return;
    // A picture without colours is shown as luminance, but m_style stays, so the chosen style
    // returns with the next colour picture.
    if (!m_hasColours || m_style == Luminance) {
        drawBars(painter, plot, 0, m_maxima[0]);
    } else if (m_style >= Red && m_style <= Blue) {
        const size_t channel = size_t(m_style - Red + 1);
        drawBars(painter, plot, channel, m_maxima[channel]);
    } else {
        // Channels drawn together share the highest maximum, so their heights can be compared. A
        // channel drawn alone is scaled to its own.
        if (m_style == RgbAndLuminance)
            drawBars(painter, plot, 0, highest);
        for (size_t channel = 1; channel < m_maxima.size(); ++channel)
            drawCurve(painter, plot, channel, highest);
    }
}

void MyHistogram::drawBackground(QPainter& painter) const
{
    QColor colour = m_backgroundColor;
    colour.setAlpha(m_opacity);
    if (!m_isRounded) {
        painter.fillRect(rect(), colour);
        return;
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(grey);
    painter.setBrush(colour);
    painter.drawRoundedRect(0, 0, width() - 1, height() - 1, 5, 5);
}

void MyHistogram::drawBars(QPainter& painter, const QRect& plot, size_t channel, int maximum) const
{
    const int left = plot.left() + m_spacing.width() / 2, base = plot.top() + plot.height();
    for (int x = 0; x < plot.width(); ++x) {
        // Spreads the levels over the columns so that the last one shows level 255. With 511
        // columns, column 2 shows level 1.
        const int bar =
            barHeight(plot, m_counts[256 * channel + size_t(x * 255 / (plot.width() - 1))], maximum);
        painter.fillRect(left + x, base - bar, 1, bar, channelColours[channel]);
    }
}

void MyHistogram::drawCurve(QPainter& painter, const QRect& plot, size_t channel, int maximum) const
{
    const int base = plot.top() + plot.height();
    QPolygon outline;
    for (int level = 0; level < 256; ++level)
        outline << QPoint(plot.left() + plot.width() * level / 256,
                          base - barHeight(plot, m_counts[256 * channel + size_t(level)], maximum));
    // Closes the outline along the base line, so that the area under the curve is filled.
    outline << QPoint(plot.left() + plot.width(), base) << QPoint(plot.left(), base);
    QColor colour = channelColours[channel];
    painter.setPen(colour);
    // The pen stays opaque while the fill lets the channels below show through.
    colour.setAlpha(160);
    painter.setBrush(colour);
    painter.drawPolygon(outline);
}

void MyHistogram::contextMenuEvent(QContextMenuEvent* event)
{
    if (!hasMenu)
        return;
    QMenu menu(this);
    // Each action carries its position in the list as data, which onType and onBackground take as
    // the style or background. The order of the texts must therefore match those numbers. The
    // groups belong to the menu and go with it.
    const auto addChoices = [&](const QStringList& texts, int chosen) {
        auto* const group = new QActionGroup(&menu);
        for (int number = 0; number < texts.size(); ++number) {
            QAction* const action = group->addAction(texts[number]);
            action->setData(number);
            action->setCheckable(true);
            action->setChecked(number == chosen);
        }
        menu.addActions(group->actions());
        menu.addSeparator();
        return group;
    };

    const QActionGroup* const styles =
        addChoices({tr("Luminance"), tr("RGB"), tr("RGB+Luminance"), tr("Red"), tr("Green"), tr("Blue")},
                   m_hasColours ? m_style : Luminance);
    for (QAction* const action : styles->actions().mid(Rgb))
        action->setEnabled(m_hasColours);
    connect(styles, &QActionGroup::triggered, this, &MyHistogram::onType);
    connect(addChoices({tr("Dark background"), tr("Light background")}, m_background),
            &QActionGroup::triggered, this, &MyHistogram::onBackground);
    if (isClosable)
        menu.addAction(tr("Close"), this, [this] {
            hide();
            emit closed();
        });
    menu.exec(event->globalPos());
}

void MyHistogram::mousePressEvent(QMouseEvent* event)
{
    m_pressed = event->pos();
}

void MyHistogram::mouseMoveEvent(QMouseEvent* event)
{
    if (!isMovable || !parentWidget())
        return;
    // The parent counts as at least 1 by 1, because its size is a divisor below.
    const QSize frame = parentWidget()->size().expandedTo({1, 1}), room = frame - size();
    // Both mouse positions are relative to this widget, so their difference is how far it must
    // move to put the grabbed spot under the pointer again.
    const QPoint wanted = pos() + event->pos() - m_pressed;
    move(qBound(0, wanted.x(), room.width()), qBound(0, wanted.y(), room.height()));

    // Measured from the nearer side: in a parent 800 wide, a widget 200 wide at x = 500 is 100
    // from the right, stored as 12.5 percent.
    const bool isRight = x() > frame.width() / 2, isLow = y() > frame.height() / 2;
    m_anchors = (isRight ? FromRight : 0) | (isLow ? FromBottom : 0);
    m_percentX = float(isRight ? room.width() - x() : x()) * 100 / float(frame.width());
    m_percentY = float(isLow ? room.height() - y() : y()) * 100 / float(frame.height());
}

void MyHistogram::updatePosition()
{
    if (!parentWidget())
        return;
    const auto place = [](int frame, int length, float percent, bool isFromEnd) {
        const float distance = float(frame) * percent / 100;
        return int(isFromEnd ? float(frame - length) - distance : distance);
    };
    // Continuing that example, a parent grown to 1000 gives 1000 - 200 - 125, so x = 675.
    move(place(parentWidget()->width(), width(), m_percentX, m_anchors & FromRight),
         place(parentWidget()->height(), height(), m_percentY, m_anchors & FromBottom));
}

QByteArray MyHistogram::saveState() const
{
    QByteArray state;
    QDataStream stream(&state, QIODevice::WriteOnly);
    // Not isVisible(): the state may be saved after the window has closed.
    stream << stateVersion << !isHidden() << m_style << m_opacity << m_isRounded << m_backgroundColor
           << m_percentX << m_percentY << m_anchors;
    return state;
}

bool MyHistogram::restoreState(const QByteArray& state)
{
    QDataStream stream(state);
    qint32 version = 0, style, opacity, anchors;
    bool isShown, isRounded;
    QColor background;
    float percentX, percentY;
    // Must read the same types in the same order as saveState writes them.
    stream >> version >> isShown >> style >> opacity >> isRounded >> background >> percentX >> percentY >>
        anchors;
    // Empty or truncated data fails here, before any member has been changed.
    if (version != stateVersion || stream.status() != QDataStream::Ok)
        return false;

    m_style = style;
    m_isRounded = isRounded;
    m_backgroundColor = background;
    m_percentX = qBound(0.f, percentX, 100.f);
    m_percentY = qBound(0.f, percentY, 100.f);
    m_anchors = anchors;
    setOpacity(opacity);
    // Needs the percentages and anchors set above, and comes before showing, so that the widget
    // appears in its place.
    updatePosition();
    setVisible(isShown);
    return true;
}
