// The editable list of actions that a run applies. Parameter values are stored only in the panels' widgets.
#pragma once

#include <QList>
#include <QPair>

#include "app/convert/actions/processbase.h"
#include "app/panels/actionpanel.h"

class ConvertActionPanelItem : public ActionPanelItem {
public:
    explicit ConvertActionPanelItem(const ProcessBase* action);

    const ProcessBase* action() const { return m_action; }
    ParamList params() const { return m_action->getParams(m_panel); }
    void setParams(const ParamList& params) { m_action->setParams(m_panel, params); }
    QWidget* panel() const { return m_panel; }

private:
    ConvertActionPanelItem(const ProcessBase* action, QWidget* panel);

    const ProcessBase* const m_action;  // owned by the registry; may be shared by several items
    QWidget* const m_panel;
};

typedef QList<QPair<QByteArray, ParamList>> ActionScript;  // each action's script name and parameters

class ConvertActionPanel : public ActionPanel {
    Q_OBJECT

public:
    explicit ConvertActionPanel(QWidget* parent = nullptr);
    ~ConvertActionPanel() override;

    void addAction(const ProcessBase* action);
    void addActions(const ActionList& actions);  // appends; "active" = false unticks an item

    ActionList actions() const;         // all of them; "active" = false for those without a tick
    ActionScript getScript() const;     // the same by name
    ActionList getProcessList() const;  // the ticked ones
    int count() const { return m_items.size(); }
    int checkedCount() const;

public slots:
    void clearAll();

signals:
    void settingsChanged();
    void itemCountChanged(int count);

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

    ConvertActionPanelItem* createItem(const ProcessBase* action);
    void showLast();
    void onDeleteItem(ActionPanelItem* item);
    void onUpItem(const ActionPanelItem* item);
    void onDownItem(const ActionPanelItem* item);
    void moveItem(int from, int to);
    void orderFocus();
    int indexOf(const ActionPanelItem* item) const;

    QList<ConvertActionPanelItem*> m_items;  // in layout order
};
