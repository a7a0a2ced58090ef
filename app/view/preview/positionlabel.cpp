/*
 * Replaces QLabel's painting and chooses at each paint between the whole text and the part before
 * its first space, so text() itself stays complete.
 */
#include "app/view/preview/positionlabel.h"

#include <QPainter>
#include <QStyle>

void PositionLabel::paintEvent(QPaintEvent*)
{
    const bool isWide = fontMetrics().horizontalAdvance(text()) <= contentsRect().width();
    const QString shown = isWide ? text() : text().section(' ', 0, 0);
    QPainter painter(this);
    style()->drawItemText(&painter, contentsRect(), int(alignment()), palette(), isEnabled(), shown,
                          foregroundRole());
}
