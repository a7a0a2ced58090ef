/*
 * Keeps one colour and paints it as the button's icon. The setters pass through setCurrentColor(),
 * which drops invalid and unchanged colours, while the dialog's choice goes straight to apply().
 * There the colour is stored and the icon rebuilt before colorChanged is sent, so listeners find
 * the button up to date. The checked state opens the dialog and lasts until it closes.
 */
#include "app/panels/widgets/mycolorbutton.h"

#include <QColorDialog>
#include <QEvent>
#include <QPainter>
#include <QStyle>

namespace {

const int squareSize = 5;  // of the checkerboard behind transparent colours

void drawCheckerboard(QPainter& painter, const QRect& area)
{
    painter.setClipRect(area);
    painter.fillRect(area, Qt::white);
    for (int y = area.top(), row = 0; y <= area.bottom(); y += squareSize, ++row) {
        // Odd rows start one square further right: with the left edge at 1, black squares begin at
        // 1 and 11, then at 6 and 16. The clipping cuts those that stick out.
        for (int x = area.left() + row % 2 * squareSize; x <= area.right(); x += 2 * squareSize)
            painter.fillRect(x, y, squareSize, squareSize, Qt::black);
    }
    painter.setClipping(false);
}

}  // namespace

MyColorButton::MyColorButton(QWidget* parent) : QPushButton(parent)
{
    setAutoDefault(false);
    setCheckable(true);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QPushButton::toggled, this, &MyColorButton::onButtonPressed);
}

void MyColorButton::setCurrentColor(const QColor& color)
{
    // An invalid QColor has the rgba of opaque black, so without the check of m_color a first
    // black would count as unchanged.
    if (color.isValid() && (!m_color.isValid() || color.rgba() != m_color.rgba()))
        apply(color);
}

void MyColorButton::setCurrentRed(int red)
{
    // Until a colour is set, the other two parts are 0. A value outside 0 to 255 makes the colour
    // invalid, so it is ignored.
    setCurrentColor(QColor(red, m_color.green(), m_color.blue()));
}

void MyColorButton::setCurrentGreen(int green)
{
    setCurrentColor(QColor(m_color.red(), green, m_color.blue()));
}

void MyColorButton::setCurrentBlue(int blue)
{
    setCurrentColor(QColor(m_color.red(), m_color.green(), blue));
}

// Rebuilds the swatch, whose border uses the button's background colour.
void MyColorButton::changeEvent(QEvent* event)
{
    QPushButton::changeEvent(event);
    const bool isLook = event->type() == QEvent::PaletteChange || event->type() == QEvent::StyleChange;
    if (isLook && m_color.isValid())
        buildIcon();
}

// The button looks pressed while its dialog is open.
void MyColorButton::onButtonPressed(bool isOn)
{
    if (!isOn)
        return;
    const QColor chosen = QColorDialog::getColor(
        m_color, this, {}, hasAlpha ? QColorDialog::ShowAlphaChannel : QColorDialog::ColorDialogOptions());
    // A cancelled dialog returns an invalid colour.
    if (chosen.isValid())
        apply(chosen);
    // Toggles the button again, which is why the slot returns at once for false.
    setChecked(false);
}

void MyColorButton::apply(const QColor& color)
{
    m_color = color;
    setAccessibleDescription(color.name());
    buildIcon();
    emit colorChanged(m_color);
}

void MyColorButton::buildIcon()
{
    const int size = style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, this);
    // The pixmap has physical pixels, the painter logical ones: a size of 16 at a ratio of 2 gives
    // 32 by 32 pixels, still painted as 16 by 16.
    QPixmap swatch(QSize(size, size) * devicePixelRatioF());
    swatch.setDevicePixelRatio(devicePixelRatioF());
    swatch.fill(palette().color(QPalette::Button));
    QPainter painter(&swatch);
    drawCheckerboard(painter, QRect(1, 1, size - 2, size - 2));
    painter.setPen(QPen(Qt::gray, 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.setBrush(m_color);
    painter.setRenderHint(QPainter::Antialiasing);  // keeps the outline complete on scaled screens
    // The pen is centred on the edge, so the half pixel puts the outline exactly on the outer
    // pixels: for 16, it covers 0 to 1 and 15 to 16.
    painter.drawRect(QRectF(0.5, 0.5, size - 1, size - 1));
    painter.end();
    setIcon(swatch);
}
