/*
 * Shows one shared tooltip window and takes it down when the user does something else. showText()
 * creates the window or reuses the one in instance, then sets its text, its rectangle and its
 * place before showing it. While it lives, the window filters the events of the whole application,
 * and both this filter and its own mouse handler end in hideTip().
 */
#include "app/view/overlays/mytooltip.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QStyleOption>
#include <QStylePainter>
#include <QToolTip>

QPointer<MyTooltip> MyTooltip::instance;

void MyTooltip::showText(const QPoint& screenPoint, const QString& text, QWidget* widget, const QRect& rect)
{
    if (text.isEmpty()) {
        if (instance)
            instance->hideTip();
        return;
    }
    if (!instance)
        instance = new MyTooltip(widget);
    // The text comes before the place, because placeTip() needs the final width and height.
    instance->reuseTip(text);
    instance->setTipRect(widget, rect);
    instance->placeTip(screenPoint);
    instance->show();
}

MyTooltip::MyTooltip(QWidget* widget) : QLabel(widget, Qt::ToolTip)
{
    setObjectName("mytooltip_label");
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setPalette(QToolTip::palette());
    ensurePolished();
    setMargin(1 + style()->pixelMetric(QStyle::PM_ToolTipLabelFrameWidth, nullptr, this));
    setFrameStyle(QFrame::NoFrame);
    setAlignment(Qt::AlignLeft);
    setIndent(1);
    // The style gives the opacity as 0 to 255, while the window takes 0.0 to 1.0.
    setWindowOpacity(style()->styleHint(QStyle::SH_ToolTipLabel_Opacity, nullptr, this) / 255.0);
    setMouseTracking(true);
    // Lets eventFilter() see the events of all widgets, not just those of the tip.
    qApp->installEventFilter(this);
}

void MyTooltip::reuseTip(const QString& text)
{
    setText(text);
    // Fonts with these metrics get one more row of pixels.
    const bool isTight = fontMetrics().descent() == 2 && fontMetrics().ascent() > 10;
    resize(sizeHint() + QSize(1, isTight ? 1 : 0));
}

// Below the mouse cursor and to its right, or on the other side where the screen ends.
void MyTooltip::placeTip(const QPoint& point)
{
    // A point on no screen leaves the tip where it was.
    const QScreen* const screen = QGuiApplication::screenAt(point);
    if (!screen)
        return;
    const QRect area = screen->availableGeometry();
    // The furthest top left corner at which the tip still fits. On an area 1920 wide from 0, a tip
    // of 100 may start at 1820. A mouse at 1850 would put it at 1852, so it goes to the left side,
    // at 1748.
    const QPoint last = area.topLeft() + QPoint(area.width() - width(), area.height() - height());
    QPoint place = point + QPoint(2, 21);
    if (place.x() > last.x())
        place.setX(point.x() - width() - 2);
    if (place.y() > last.y())
        place.setY(point.y() - height() - 3);
    move(qBound(area.x(), place.x(), last.x()), qBound(area.y(), place.y(), last.y()));
}

// Clears instance, so that the next text gets a new window rather than this one, which is being deleted.
void MyTooltip::hideTip()
{
    // Goes before close(), whose own events could otherwise lead back here through eventFilter().
    qApp->removeEventFilter(this);
    instance = nullptr;
    close();
    // Deletion is deferred because callers are still running in this object: mouseMoveEvent() goes
    // on to QLabel after the call.
    deleteLater();
}

void MyTooltip::setTipRect(QWidget* widget, const QRect& rect)
{
    // After the warning the former widget and rectangle stay in force.
    if (!rect.isEmpty() && !widget)
        return qWarning("QToolTip::setTipRect: Cannot pass null widget if rect is set");
    m_tipWidget = widget;
    m_tipRect = rect;
}

void MyTooltip::paintEvent(QPaintEvent* event)
{
    QStyleOptionFrame option;
    option.initFrom(this);
    // The style draws the panel first, and QLabel then puts the text on top.
    QStylePainter(this).drawPrimitive(QStyle::PE_PanelTipLabel, option);
    QLabel::paintEvent(event);
}

void MyTooltip::resizeEvent(QResizeEvent* event)
{
    QStyleOption option;
    option.initFrom(this);
    QStyleHintReturnMask mask;
    // A style may give tips a shape other than a rectangle. The shape depends on the size, so it
    // is fetched again at each resize.
    if (style()->styleHint(QStyle::SH_ToolTip_Mask, &option, this, &mask))
        setMask(mask.region);
    QLabel::resizeEvent(event);
}

void MyTooltip::mouseMoveEvent(QMouseEvent* event)
{
    if (m_tipRect.isEmpty())
        return event->ignore();
    // This move happened over the tip itself, so the position is first mapped to the widget that
    // the rectangle belongs to.
    if (!m_tipRect.contains(m_tipWidget ? m_tipWidget->mapFromGlobal(event->globalPos())
                                        : event->globalPos()))
        hideTip();
    QLabel::mouseMoveEvent(event);
}

bool MyTooltip::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
        // These end the tip whichever object receives them. Key presses are not among them, so the
        // tip outlasts them.
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::FocusIn:
        case QEvent::FocusOut:
        case QEvent::Leave:
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate:
        case QEvent::Wheel:
            hideTip();
            break;
        case QEvent::MouseMove:
            // pos() is relative to the watched object, so it can be compared with the rectangle
            // only when that object is the tip's widget.
            if (watched == m_tipWidget && !m_tipRect.isEmpty() &&
                !m_tipRect.contains(static_cast<QMouseEvent*>(event)->pos()))
                hideTip();
            break;
        default:
            break;
    }
    // The tip only listens, and the event still reaches its receiver.
    return false;
}
