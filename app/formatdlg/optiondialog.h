// A dialog around a panel of format options.
#pragma once

#include <QDialog>

// Needed because the tab order follows creation order, and panels are created after the widgets below them.
void putLastInTabOrder(const QWidgetList& widgets);

class OptionDialog : public QDialog {
protected:
    OptionDialog(QWidget* panel, const QString& title, QWidget* parent);
    void fit();  // adjusts size and tab order; call once the panel is built

    // Runs the dialog. The record is changed only if the user accepts.
    template <class Panel, class Record>
    bool edit(Panel& panel, Record& record)
    {
        panel.set(record);
        if (exec() != Accepted)
            return false;
        panel.get(record);
        return true;
    }

private:
    void showEvent(QShowEvent* event) override;
};
