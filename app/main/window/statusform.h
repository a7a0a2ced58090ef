// The main window's status page, which alone touches its widgets: the log of the runs and their progress.
#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>

#include "app/run/batchrun.h"

namespace Ui {
class DlgConvertClass;
}

class StatusForm : public QObject {
    Q_OBJECT

public:
    StatusForm(const Ui::DlgConvertClass& form, QWidget* window);

    void clear();
    void log(const QString& text);
    void showErrors(int count);
    void showProgress(const BatchRun::Progress& progress);
    void showDelivery(int percent);
    void showEnd(const BatchRun::Progress& progress);
    QString logText() const;  // all of it, also what its hidden view has yet to get

signals:
    void logSaveRequested();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void flushLog();
    bool isAtEnd() const;
    void showEstimates(bool areShown);
    void onLogContextMenu(const QPoint& point);

    const Ui::DlgConvertClass* const ui;
    QStringList m_unshownLog;
    QTimer m_logTimer;
    bool m_followsEnd = false;  // at the next flush, although the view has changed
};
