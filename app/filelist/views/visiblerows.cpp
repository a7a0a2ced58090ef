/*
 * Passes the range of rows on the screen, with the current row, to the model. Scrolling, showing
 * the view and changes in the model each restart a single 150 ms timer, so a burst of events leads
 * to one send() after the last of them. report(false) skips that wait. Until follow() has supplied
 * a model, send() does nothing.
 */
#include "app/filelist/views/visiblerows.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QScrollBar>

#include "app/filelist/model/itemmodel.h"
#include "app/filelist/settings/mythumbsettings.h"

VisibleRows::VisibleRows(QAbstractItemView* view, const RowAt& rowAt) : m_view(view), m_rowAt(rowAt)
{
    m_visualTimer.setSingleShot(true);
    m_visualTimer.setInterval(150);
    connect(&m_visualTimer, &QTimer::timeout, this, &VisibleRows::send);
    view->installEventFilter(this);
    for (const QScrollBar* const bar : {view->verticalScrollBar(), view->horizontalScrollBar()}) {
        connect(bar, &QScrollBar::valueChanged, this, [this] { report(true); });
        connect(bar, &QScrollBar::rangeChanged, this, [this] { report(true); });
    }
}

void VisibleRows::follow(ItemModel* model)
{
    m_model = model;
    if (!model)
        return;
    connect(model, &ItemModel::folderChanged, this, [this] { report(true); });
    connect(model, &ItemModel::modelReset, this, [this] { report(true); });  // a filter may show more rows
    connect(model, &ItemModel::rowsInserted, this, [this] { report(true); });
}

bool VisibleRows::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Show)
        report(true);
    return false;
}

void VisibleRows::report(bool waits)
{
    if (waits)
        m_visualTimer.start();
    else
        send();
}

void VisibleRows::send()
{
    const int count = m_model ? m_model->count() : 0;
    // A hidden view is treated like an empty list: first becomes count, and nothing is sent.
    const int first = count && m_view->isVisible() ? m_rowAt(0) : count;
    if (first >= count)
        return;
    int last = -1;
    if (MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly) {
        // Preload the next screenful.
        const int end = m_rowAt(m_view->viewport()->height()), shown = qMax(end - first, 1);
        last = qMin(end + shown, count) - 1;
    }
    m_model->setFirstVisualItem(first, last, m_view->currentIndex().row());
}
