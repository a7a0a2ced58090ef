#include "app/panels/actionpanel.h"

#include <QCheckBox>
#include <QLabel>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QVBoxLayout>

#include "app/panels/widgets/darkpalette.h"
#include "app/panels/widgets/releasechildren.h"

ActionPanelHeader::ActionPanelHeader(QWidget* parent) : QFrame(parent)
{
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
}

// The tint is light or dark to suit the desktop theme, whose text colour is drawn on it.
void ActionPanelHeader::paintEvent(QPaintEvent* event)
{
    const QColor onLight(204, 217, 230), onDark(58, 74, 92);
    QPainter(this).fillRect(rect(), isDark(palette()) ? onDark : onLight);
    QFrame::paintEvent(event);
}

ActionPanelItem::ActionPanelItem(const QString& title, QWidget* settings, QWidget* parent)
    : QWidget(parent), m_header(new ActionPanelHeader), m_settings(settings)
{
    setAccessibleName(title);  // lets screen readers tell the items apart

    auto* const row = new QHBoxLayout(m_header);
    row->setContentsMargins(0, 3, 0, 3);
    m_arrow = addButton("a_bottom", tr("Settings"));
    connect(m_arrow, &QToolButton::clicked, this, &ActionPanelItem::onArrow);
    auto* const name = new QLabel(title);
    QFont bold = name->font();
    bold.setBold(true);
    name->setFont(bold);
    row->addWidget(name);
    connect(addButton("ToolRemoveItem", tr("Remove")), &QToolButton::clicked, this,
            &ActionPanelItem::onDelete);
    row->addStretch();
    connect(addButton("ToolMoveUp", tr("Move up")), &QToolButton::clicked, this, &ActionPanelItem::onUp);
    connect(addButton("ToolMoveDown", tr("Move down")), &QToolButton::clicked, this,
            &ActionPanelItem::onDown);

    auto* const enabled = new QLabel(tr("Enabled"));
    row->addWidget(enabled);
    m_check = new QCheckBox;
    m_check->setChecked(true);
    enabled->setBuddy(m_check);
    connect(m_check, &QCheckBox::toggled, this, &ActionPanelItem::checkBoxChanged);
    row->addWidget(m_check);
    row->addSpacing(8);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_header);
    column->addWidget(m_settings);
}

ActionPanelItem::~ActionPanelItem()
{
    releaseChildren(m_settings);
}

bool ActionPanelItem::isChecked() const
{
    return m_check->isChecked();
}

void ActionPanelItem::setChecked(bool isOn)
{
    m_check->setChecked(isOn);
}

void ActionPanelItem::setExpanded(bool isExpanded)
{
    m_isExpanded = isExpanded;
    m_arrow->setIcon(QIcon(isExpanded ? "ICONS:a_bottom.svg" : "ICONS:a_right.svg"));
    m_settings->setVisible(isExpanded);
}

// Not on dark themes, where unchecked boxes would be hard to see against the alternate colour.
void ActionPanelItem::paintEvent(QPaintEvent*)
{
    if (!isDark(palette()))
        QPainter(this).fillRect(rect(), palette().alternateBase());
}

// The buttons accept Tab focus, so that actions can be reordered without a mouse.
MyToolButton* ActionPanelItem::addButton(const char* icon, const QString& name)
{
    auto* const button = new MyToolButton;
    button->setIcon(QIcon(QString("ICONS:%1.svg").arg(icon)));
    button->setToolTip(name);
    button->setAccessibleName(name);
    button->setFocusPolicy(Qt::TabFocus);
    m_header->layout()->addWidget(button);
    return button;
}

ActionPanel::ActionPanel(QWidget* parent) : QScrollArea(parent)
{
    auto* const content = new QWidget;
    m_layout = new QVBoxLayout(content);
    m_layout->setContentsMargins(0, 0, 0, 0);
    m_layout->addStretch(1);  // a tall window pulls no panel apart
    setWidget(content);
    setWidgetResizable(true);
}

// On a small screen the rest of the window needs its place too, and the list scrolls sideways.
QSize ActionPanel::minimumSizeHint() const
{
    const int usual = 26 * fontMetrics().height();  // the window rarely has to make room for a new item
    const int needed = widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width();
    return {qMin(qMax(usual, needed) + 2 * frameWidth(), screen()->availableSize().width() / 2),
            QScrollArea::minimumSizeHint().height()};
}

bool ActionPanel::event(QEvent* event)
{
    if (event->type() == QEvent::LayoutRequest)
        updateGeometry();
    return QScrollArea::event(event);
}

void ActionPanel::addItem(ActionPanelItem* item)
{
    m_layout->insertWidget(m_layout->count() - 1, item);
}
