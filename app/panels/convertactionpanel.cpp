/*
 * Shows the actions of a conversion as a scrolling column of items that can be ticked, moved and
 * deleted, and turns them into lists of actions with parameters. m_items and the layout hold the
 * same items in the same order, so an index into one is valid in the other. createItem makes and
 * connects the items; requests to move up or down and a drop both end in moveItem. Changes are
 * announced by settingsChanged, and by itemCountChanged too when items come or go.
 */
#include "app/panels/convertactionpanel.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QVBoxLayout>
#include <algorithm>

#include "app/convert/actions/dlgconvertpanel.h"
#include "app/panels/widgets/releasechildren.h"

namespace {

const char* const itemFormat = "application/qz-convertitem";
const int marginAroundNew = 50;

QString titleOf(const ProcessBase* action)
{
    return QCoreApplication::translate("Convert", action->name());
}

}  // namespace

// Delegates so that createPanel runs once and its widget reaches both the base class and m_panel.
ConvertActionPanelItem::ConvertActionPanelItem(const ProcessBase* action)
    : ConvertActionPanelItem(action, action->createPanel())
{
}

ConvertActionPanelItem::ConvertActionPanelItem(const ProcessBase* action, QWidget* panel)
    : ActionPanelItem(titleOf(action), panel), m_action(action), m_panel(panel)
{
    m_action->setupPanel(m_panel);
}

ConvertActionPanel::ConvertActionPanel(QWidget* parent) : ActionPanel(parent)
{
    setAcceptDrops(true);
    setAccessibleName(tr("Actions"));
    widget()->setAutoFillBackground(false);  // the hint for an empty list is painted behind it
    // paintEvent draws the hint only while the list is empty, so the viewport is repainted when
    // the count changes.
    connect(this, &ConvertActionPanel::itemCountChanged, viewport(), QOverload<>::of(&QWidget::update));
}

ConvertActionPanel::~ConvertActionPanel()
{
    releaseChildren(this);
}

void ConvertActionPanel::addAction(const ProcessBase* action)
{
    ConvertActionPanelItem* const item = createItem(action);
    emit itemCountChanged(count());
    // Reads the new panel's own values and writes them back, so that a new item passes through
    // setParams as a loaded one does.
    item->setParams(item->params());
    showLast();
    emit settingsChanged();
}

void ConvertActionPanel::addActions(const ActionList& actions)
{
    for (const auto& [action, params] : actions) {
        ConvertActionPanelItem* const item = createItem(action);
        item->setParams(params);
        // Without the entry the item is ticked. This matches actions(), which adds the entry only
        // for items without a tick.
        const QVariant* const active = params.find("active");
        item->setChecked(!active || active->toBool());
    }
    showLast();
    emit itemCountChanged(count());
    emit settingsChanged();
}

ActionList ConvertActionPanel::actions() const
{
    ActionList actions;
    for (const ConvertActionPanelItem* const item : m_items) {
        actions.append({item->action(), item->params()});
        if (!item->isChecked())
            actions.last().second["active"] = false;
    }
    return actions;
}

ActionScript ConvertActionPanel::getScript() const
{
    ActionScript script;
    for (const auto& [action, params] : actions())
        script.append({action->scriptName().toLatin1(), params});
    return script;
}

ActionList ConvertActionPanel::getProcessList() const
{
    ActionList actions;
    for (const ConvertActionPanelItem* const item : m_items) {
        if (item->isChecked())
            actions.append({item->action(), item->params()});
    }
    return actions;
}

int ConvertActionPanel::checkedCount() const
{
    return int(
        std::count_if(m_items.begin(), m_items.end(), [](const auto* item) { return item->isChecked(); }));
}

// Items are deleted at once and not deferred as in onDeleteItem, so this must not be called from a
// signal of an item's own widgets.
void ConvertActionPanel::clearAll()
{
    setUpdatesEnabled(false);
    qDeleteAll(std::exchange(m_items, {}));  // an edit that ends now asks for the list
    setUpdatesEnabled(true);
    emit itemCountChanged(0);
    emit settingsChanged();
}

void ConvertActionPanel::paintEvent(QPaintEvent*)
{
    if (!m_items.isEmpty())
        return;
    QPainter painter(viewport());
    QColor quiet = palette().color(QPalette::WindowText);
    quiet.setAlphaF(0.65);
    painter.setPen(quiet);
    const int margin = fontMetrics().height();
    painter.drawText(viewport()->rect().adjusted(margin, 0, -margin, 0), Qt::AlignCenter | Qt::TextWordWrap,
                     tr("Add an action to resize, crop or otherwise change the pictures."));
}

// Pressing an empty part of a header starts dragging the item.
void ConvertActionPanel::mousePressEvent(QMouseEvent* event)
{
    // childAt finds the innermost widget, so a press on a button in the header gives the button,
    // the cast fails and no drag starts.
    const auto* const header = qobject_cast<ActionPanelHeader*>(childAt(mapFromGlobal(event->globalPos())));
    auto* const item = header ? dynamic_cast<ConvertActionPanelItem*>(header->parent()) : nullptr;
    if (event->button() != Qt::LeftButton || !item)
        return;

    QByteArray position;
    // Only the index travels with the drag. dropEvent has to read it back as the same type.
    QDataStream(&position, QIODevice::WriteOnly) << qint32(indexOf(item));
    auto* const data = new QMimeData;
    data->setData(itemFormat, position);  // and no text, which fields would take
    auto* const drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(item->header()->grab());
    drag->setHotSpot(item->mapFromGlobal(event->globalPos()));
    drag->exec(Qt::MoveAction);
}

void ConvertActionPanel::dragEnterEvent(QDragEnterEvent* event)
{
    if (!event->mimeData()->hasFormat(itemFormat)) {
        event->ignore();
        return;
    }
    event->setDropAction(Qt::MoveAction);
    event->accept();
}

void ConvertActionPanel::dragMoveEvent(QDragMoveEvent*) {}  // keeps the decision of dragEnterEvent

void ConvertActionPanel::dropEvent(QDropEvent* event)
{
    if (!event->mimeData()->hasFormat(itemFormat))
        return;
    qint32 from = -1;
    QDataStream(event->mimeData()->data(itemFormat)) >> from;

    const int y = widget()->mapFrom(viewport(), event->pos()).y();
    // With items at y = 0, 40 and 80, a drop at 50 gives 1, the place of the item under the
    // pointer. Above the first item it stays -1 and moveItem does nothing.
    int to = -1;
    while (to + 1 < count() && m_items[to + 1]->y() < y)
        ++to;
    moveItem(from, to);
}

// The callers announce the new item, so that addActions can do it once for the whole list.
ConvertActionPanelItem* ConvertActionPanel::createItem(const ProcessBase* action)
{
    auto* const item = new ConvertActionPanelItem(action);
    if (const auto* const panel = qobject_cast<DlgConvertPanel*>(item->panel()))
        connect(panel, &DlgConvertPanel::settingsChanged, this, &ConvertActionPanel::settingsChanged);
    connect(item, &ActionPanelItem::checkBoxChanged, this, &ConvertActionPanel::settingsChanged);
    connect(item, &ActionPanelItem::deleteRequested, this, &ConvertActionPanel::onDeleteItem);
    connect(item, &ActionPanelItem::upRequested, this, &ConvertActionPanel::onUpItem);
    connect(item, &ActionPanelItem::downRequested, this, &ConvertActionPanel::onDownItem);
    m_items.append(item);
    addItem(item);
    item->show();  // otherwise it would be laid out only later
    return item;
}

void ConvertActionPanel::showLast()
{
    orderFocus();
    if (m_items.isEmpty() || !isVisible())
        return;
    itemLayout()->activate();
    QEvent request(QEvent::LayoutRequest);  // makes room for the new items
    QCoreApplication::sendEvent(this, &request);
    // If the item is taller than the view, keep its title visible.
    const QRect item = m_items.last()->geometry();
    // The later call wins: for an item 600 high in a view of 400, the first scrolls to its end and
    // the second back to its top.
    ensureVisible(0, item.bottom(), 0, marginAroundNew);
    ensureVisible(0, item.top(), 0, 0);
}

// Deletion is deferred, because this is called from the item's own button.
void ConvertActionPanel::onDeleteItem(ActionPanelItem* item)
{
    // The item lives on until the event loop deletes it, so it leaves the list and the layout
    // here, and no index or count includes it any more.
    m_items.removeAll(static_cast<ConvertActionPanelItem*>(item));
    itemLayout()->removeWidget(item);
    item->hide();
    item->deleteLater();
    emit itemCountChanged(count());
    emit settingsChanged();
}

void ConvertActionPanel::onUpItem(const ActionPanelItem* item)
{
    // The first item gives -1, which moveItem ignores, as it does count() for the last item in
    // onDownItem.
    moveItem(indexOf(item), indexOf(item) - 1);
}

void ConvertActionPanel::onDownItem(const ActionPanelItem* item)
{
    moveItem(indexOf(item), indexOf(item) + 1);
}

void ConvertActionPanel::moveItem(int from, int to)
{
    if (from == to || from < 0 || from >= count() || to < 0 || to >= count())
        return;
    // The target is the position after the removal: moving A in A B C D from 0 to 2 gives B C A D
    // in both list and layout.
    m_items.move(from, to);
    itemLayout()->removeWidget(m_items[to]);
    itemLayout()->insertWidget(to, m_items[to]);
    orderFocus();
    // Scrolling needs the item's new position, which the layout would otherwise set only later.
    itemLayout()->activate();
    ensureWidgetVisible(m_items[to]->header());
    emit settingsChanged();
}

// The default tab order is creation order, which would put the items after the rest of the window.
void ConvertActionPanel::orderFocus()
{
    QWidget* last = this;
    for (ConvertActionPanelItem* const item : m_items) {
        // Collected first, because setTabOrder changes the chain that the inner loop walks. The
        // chain is circular, so the walk ends on coming back to the item.
        QList<QWidget*> widgets;
        for (QWidget* next = item->nextInFocusChain(); next != item; next = next->nextInFocusChain()) {
            // Include widgets that lack Tab focus at the moment: radio buttons pass it among themselves.
            if (item->isAncestorOf(next) && next->focusPolicy() != Qt::NoFocus && !next->focusProxy())
                widgets.append(next);
        }
        for (QWidget* const widget : widgets) {
            setTabOrder(last, widget);
            last = widget;
        }
    }
}

int ConvertActionPanel::indexOf(const ActionPanelItem* item) const
{
    const auto found = std::find(m_items.begin(), m_items.end(), item);
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}
