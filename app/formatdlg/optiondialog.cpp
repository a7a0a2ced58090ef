#include "app/formatdlg/optiondialog.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QVBoxLayout>

#include "app/panels/widgets/scrollpage.h"

namespace {

bool isSkippedByTab(const QWidget* widget)
{
    return widget->focusPolicy() == Qt::NoFocus || widget->focusProxy();
}

}  // namespace

void putLastInTabOrder(const QWidgetList& widgets)
{
    for (QWidget* const widget : widgets) {
        QWidget *last = widget->window()->previousInFocusChain(), *next = widget->nextInFocusChain();
        while (last != widget && isSkippedByTab(last))
            last = last->previousInFocusChain();
        while (next != widget && isSkippedByTab(next))
            next = next->nextInFocusChain();
        if (last == widget)
            continue;
        // The order is a ring, and Qt would leave the first control where it is: it already follows the last.
        QWidget::setTabOrder(next, widget);
        QWidget::setTabOrder(last, widget);
    }
}

OptionDialog::OptionDialog(QWidget* panel, const QString& title, QWidget* parent) : QDialog(parent)
{
    setWindowTitle(title);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    panel->layout()->setContentsMargins({});
    auto* const layout = new QVBoxLayout(this);
    layout->addWidget(panel, 1);
    layout->addSpacing(fontMetrics().height() / 2);
    layout->addWidget(buttons);
}

void OptionDialog::fit()
{
    // Wide enough for the whole title above a small panel, and for sliders, even with a large font.
    const int leastWidth = qMax(483, 24 * fontMetrics().height());
    scrollOnLowScreen(this);
    resize(sizeHint().expandedTo({leastWidth, 0}));
    for (QAbstractButton* const button : findChild<QDialogButtonBox*>()->buttons())
        putLastInTabOrder({button});
}

// Left alone, Qt chooses OK.
void OptionDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    QWidget* first = nextInFocusChain();
    while (isSkippedByTab(first) || !first->isVisibleTo(this) || !first->isEnabled())
        first = first->nextInFocusChain();
    first->setFocus();
}
