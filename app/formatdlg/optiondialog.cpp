#include "app/formatdlg/optiondialog.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QVBoxLayout>

#include "app/panels/widgets/scrollpage.h"

void putLastInTabOrder(const QWidgetList& widgets)
{
    for (QWidget* const widget : widgets) {
        QWidget* last = widget->window()->previousInFocusChain();
        while (last != widget && (last->focusPolicy() == Qt::NoFocus || last->focusProxy()))
            last = last->previousInFocusChain();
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
