// A scrolling stack of items, each with a title, buttons and a settings widget.
#pragma once

#include <QFrame>
#include <QScrollArea>

#include "app/panels/widgets/mytoolbutton.h"

class QCheckBox;
class QVBoxLayout;

class ActionPanelHeader : public QFrame {
    Q_OBJECT

public:
    explicit ActionPanelHeader(QWidget* parent = nullptr);

private:
    void paintEvent(QPaintEvent* event) override;
};

// An item only requests to be removed or moved; the owner of the list does it.
class ActionPanelItem : public QWidget {
    Q_OBJECT

public:
    ActionPanelItem(const QString& title, QWidget* settings, QWidget* parent = nullptr);
    ~ActionPanelItem() override;

    bool isChecked() const;
    void setChecked(bool isOn);
    bool isExpanded() const { return m_isExpanded; }
    void setExpanded(bool isExpanded);
    ActionPanelHeader* header() const { return m_header; }

signals:
    void checkBoxChanged(bool isOn);
    void deleteRequested(ActionPanelItem* item);
    void upRequested(ActionPanelItem* item);
    void downRequested(ActionPanelItem* item);

private:
    void onArrow() { setExpanded(!m_isExpanded); }
    void onDelete() { emit deleteRequested(this); }
    void onUp() { emit upRequested(this); }
    void onDown() { emit downRequested(this); }
    void paintEvent(QPaintEvent* event) override;
    MyToolButton* addButton(const char* icon, const QString& name);

    ActionPanelHeader* const m_header;
    QWidget* const m_settings;
    MyToolButton* m_arrow;
    QCheckBox* m_check;
    bool m_isExpanded = true;
};

class ActionPanel : public QScrollArea {
    Q_OBJECT

public:
    explicit ActionPanel(QWidget* parent = nullptr);

    virtual void addItem(ActionPanelItem* item);  // appends
    QSize minimumSizeHint() const override;       // as wide as the items, whatever their font

protected:
    bool event(QEvent* event) override;
    QVBoxLayout* itemLayout() const { return m_layout; }

private:
    QVBoxLayout* m_layout;  // ends with a stretch
};
