// A dialog around a panel of format options.
#pragma once

#include <QDialog>

// Panels are built later than what stands below them, and the tab key goes by the order of creation.
void putLastInTabOrder(const QWidgetList& widgets);

class OptionDialog : public QDialog {
protected:
    OptionDialog(QWidget* panel, const QString& title, QWidget* parent);
    void fit();  // size and tab order to the panel, once that is built

    // The record stays as it is unless the user accepts.
    template <class Panel, class Record>
    bool edit(Panel& panel, Record& record)
    {
        panel.set(record);
        if (exec() != Accepted)
            return false;
        panel.get(record);
        return true;
    }
};
