// Combo boxes that choose an item anywhere in a tree.
#pragma once

#include <QComboBox>
#include <QTreeView>

// Stores and displays the chosen item.
class ModelBasedComboBox : public QComboBox {
    Q_OBJECT

public:
    using QComboBox::QComboBox;

    QModelIndex currentIndex() const { return m_chosen; }
    void setCurrentIndex(const QModelIndex& index);
    void showPopup() override;
    void hidePopup() override;  // chooses the popup's current item

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QPersistentModelIndex m_chosen;
};

// Keeps its popup open while the user expands branches or toggles check boxes.
class MyViewComboBox : public ModelBasedComboBox {
    Q_OBJECT

public:
    using ModelBasedComboBox::ModelBasedComboBox;

    void installView(QAbstractItemView* view);  // after the model is set

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    virtual void sendViewportEvent(QEvent* event) = 0;  // bypasses the event filters
};

class TreeView4ComboBox : public QTreeView {
public:
    using QTreeView::QTreeView;
    using QTreeView::viewportEvent;
};

class MyTreeViewComboBox : public MyViewComboBox {
    Q_OBJECT

public:
    using MyViewComboBox::MyViewComboBox;

    void installView();
    QTreeView* view() const { return m_tree; }
    void hidePopup() override;  // selects nothing; only a click or Enter does

signals:
    void closed();

private:
    void sendViewportEvent(QEvent* event) override;

    TreeView4ComboBox* m_tree = nullptr;
};
