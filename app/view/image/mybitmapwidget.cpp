/*
 * Lays out an image view beside two scroll bars and passes scrolling between them. The view
 * reports its range through setViewport(), which updates the bars silently and then rearranges the
 * widgets. In the other direction, a bar moved by the user or by a key emits valueChanged, which
 * scrolls the view. Resizing the view makes it report again, so the layout can call itself, and
 * m_viewportDepth limits that.
 */
#include "app/view/image/mybitmapwidget.h"

#include <QKeyEvent>
#include <QScrollBar>

#include "app/view/image/mybitmapview.h"

namespace {

const int singleStep = 20, largeStep = 64;

// Updates the bar without signals, so that the view does not move.
void mirror(QScrollBar* bar, int position, int maximum, int page)
{
    const QSignalBlocker quiet(bar);
    // The range goes first because setValue() limits the value to the current range.
    bar->setRange(0, maximum);
    bar->setPageStep(page);
    bar->setValue(position);
}

}  // namespace

MyBitmapWidget::MyBitmapWidget(QWidget* parent)
    : QWidget(parent),
      m_vBar(new QScrollBar(Qt::Vertical, this)),
      m_hBar(new QScrollBar(Qt::Horizontal, this)),
      m_view(new MyBitmapView(this))
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (QScrollBar* const bar : {m_vBar, m_hBar}) {
        bar->setRange(0, 0);
        bar->setSingleStep(singleStep);
        bar->hide();
    }
    connect(m_vBar, &QScrollBar::valueChanged, m_view, &MyBitmapView::setYPosition);
    connect(m_hBar, &QScrollBar::valueChanged, m_view, &MyBitmapView::setXPosition);
    setFocusProxy(m_view);
}

QScrollBar* MyBitmapWidget::scrollBar(Qt::Orientation orientation) const
{
    return orientation == Qt::Vertical ? m_vBar : m_hBar;
}

void MyBitmapWidget::setViewport(int xPos, int xMax, int xPage, int yPos, int yMax, int yPage)
{
    mirror(m_hBar, xPos, xMax, xPage);
    mirror(m_vBar, yPos, yMax, yPage);
    // Showing or hiding a bar resizes the view, which calls this again and could toggle the bar forever.
    if (m_viewportDepth > 1)
        return;
    // The resize below may report a new range from inside this call. That second level may still
    // lay out once more, for instance when one bar takes the room that makes the other necessary.
    // Deeper calls only update the bars.
    ++m_viewportDepth;
    updateWidgetPosition();
    --m_viewportDepth;
}

// Unlike setViewport(), this lets the bars emit their signals. The view gets its own position back
// and ignores it.
void MyBitmapWidget::setPos(int x, int y)
{
    m_hBar->setValue(x);
    m_vBar->setValue(y);
}

void MyBitmapWidget::setHideScrollbar(bool hide)
{
    // The ranges stay as they are, so the keys can still move a hidden bar.
    m_hideScrollbar = hide;
    updateWidgetPosition();
}

void MyBitmapWidget::setKeyModes(KeyMode leftRight, KeyMode upDown)
{
    m_keyModeLR = leftRight;
    m_keyModeUD = upDown;
}

void MyBitmapWidget::updateWidgetPosition()
{
    for (QScrollBar* const bar : {m_vBar, m_hBar})
        bar->setVisible(bar->maximum() > 0 && !m_hideScrollbar);
    const QSize bars(m_vBar->sizeHint().width(), m_hBar->sizeHint().height());
    // isHidden() is used because isVisible() would also be false while the parent is not shown
    // yet, and then no room would be kept for the bars.
    const QSize rest =
        size() - QSize(m_vBar->isHidden() ? 0 : bars.width(), m_hBar->isHidden() ? 0 : bars.height());
    m_vBar->setGeometry(rest.width(), 0, bars.width(), rest.height());
    m_hBar->setGeometry(0, rest.height(), rest.width(), bars.height());
    // Comes last, since it can start a new round of setViewport() calls, which should find the
    // bars already placed.
    m_view->resize(rest);
}

void MyBitmapWidget::resizeEvent(QResizeEvent*)
{
    updateWidgetPosition();
}

void MyBitmapWidget::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const bool isHorizontal = key == Qt::Key_Left || key == Qt::Key_Right;
    if (!isHorizontal && key != Qt::Key_Up && key != Qt::Key_Down)
        return event->ignore();

    QScrollBar* const bar = isHorizontal ? m_hBar : m_vBar;
    const KeyMode mode = isHorizontal ? m_keyModeLR : m_keyModeUD;
    const int direction = key == Qt::Key_Left || key == Qt::Key_Up ? -1 : 1;
    // In a right-to-left layout the arrow keys move the horizontal bar the other way in single
    // steps.
    const int mirroring = isHorizontal && isRightToLeft() ? -1 : 1;
    const Qt::KeyboardModifiers both = Qt::ControlModifier | Qt::ShiftModifier;
    // Tested before the key mode, so Ctrl+Shift with an arrow scrolls even where the plain arrow
    // only emits a signal.
    if ((event->modifiers() & both) == both)
        bar->setValue(bar->value() + direction * largeStep);
    else if (mode == KeysScroll || (mode == KeysScrollOrSignal && bar->maximum() > 0))
        bar->setValue(bar->value() + mirroring * direction * bar->singleStep());
    else if (isHorizontal)
        emit(direction < 0 ? leftKeyPressed() : rightKeyPressed());
    else
        emit(direction < 0 ? upKeyPressed() : downKeyPressed());
}
