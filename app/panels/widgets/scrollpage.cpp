#include "app/panels/widgets/scrollpage.h"

#include <QScrollArea>
#include <QVBoxLayout>

void makeScrollable(QWidget* page)
{
    auto* const content = new QWidget(page);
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
}
