/*
 * Moves a page's existing layout into a scroll area. makeScrollable does the move, and
 * scrollOnLowScreen uses it for dialogs, holding the button box back so that it stays in view
 * below. foldWhenNarrow watches the area's viewport and lays a grid out again in one or two
 * columns when a resize crosses the width that two need.
 */
#include "app/panels/widgets/scrollpage.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGridLayout>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <utility>
#include <vector>

namespace {

class FoldingColumns : public QObject {
public:
    FoldingColumns(QGridLayout* boxes, QScrollArea* area) : QObject(area), m_boxes(boxes), m_area(area)
    {
        area->viewport()->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Resize)
            arrange();
        return false;
    }

    void arrange()
    {
        const QMargins margins = m_boxes->parentWidget()->layout()->contentsMargins();
        // Two columns can be measured only while they exist. The last width is kept for deciding
        // when to unfold.
        if (m_columns == 2)
            m_widthForTwo = m_boxes->minimumSize().width() + margins.left() + margins.right();
        const int columns = m_area->viewport()->width() < m_widthForTwo ? 1 : 2;
        if (std::exchange(m_columns, columns) == columns)
            return;
        std::vector<QLayoutItem*> items;
        while (QLayoutItem* const item = m_boxes->takeAt(0))
            items.push_back(item);
        // Items keep their order: item 3 goes to row 1, column 1 of two columns, or to row 3 of
        // one.
        for (int i = 0; i < int(items.size()); ++i) {
            if (QLayout* const layout = items[i]->layout())
                m_boxes->addLayout(layout, i / columns, i % columns);
            else
                m_boxes->addItem(items[i], i / columns, i % columns);
        }
        // A single column leaves the second without stretch, so that it claims no width.
        m_boxes->setColumnStretch(1, columns - 1);
    }

    QGridLayout* const m_boxes;
    QScrollArea* const m_area;
    int m_columns = 2, m_widthForTwo = 0;
};

}  // namespace

QScrollArea* makeScrollable(QWidget* page)
{
    auto* const content = new QWidget(page);
    // Takes the layout and its widgets away from the page, which can then get a new layout.
    content->setLayout(page->layout());
    auto* const area = new QScrollArea;
    auto* const layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->addWidget(area);  // added before its content, to preserve the tab order
    area->setFocusPolicy(Qt::NoFocus);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setWidget(content);
    content->setAutoFillBackground(false);
    area->viewport()->setAutoFillBackground(false);
    return area;
}

void foldWhenNarrow(QGridLayout* boxes, QScrollArea* area)
{
    new FoldingColumns(boxes, area);
}

void scrollOnLowScreen(QDialog* dialog)
{
    const int titleBar = 2 * dialog->fontMetrics().height();
    const int room = dialog->screen()->availableSize().height() - titleBar;
    if (dialog->testAttribute(Qt::WA_Resized) && dialog->height() > room)  // as on an earlier, larger screen
        dialog->resize(dialog->width(), room);
    const QSize needed = dialog->minimumSizeHint();
    if (needed.height() <= room)
        return;
    auto* const buttons = dialog->findChild<QDialogButtonBox*>();
    const QMargins margins = dialog->layout()->contentsMargins();
    // Must precede makeScrollable, or the buttons would move into the scrolling content with the
    // layout.
    dialog->layout()->removeWidget(buttons);
    QScrollArea* const area = makeScrollable(dialog);
    // Leaves room for the vertical bar, which would otherwise cover part of the needed width.
    area->setMinimumWidth(needed.width() + area->verticalScrollBar()->sizeHint().width());
    auto* const row = new QHBoxLayout;
    row->setContentsMargins(margins);
    row->addWidget(buttons);
    static_cast<QVBoxLayout*>(dialog->layout())->addLayout(row);
    dialog->setMaximumHeight(room);
}
