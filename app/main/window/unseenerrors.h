// What has gone wrong stays in sight until somebody has seen it, however many batches of hot folders come
// after it. What a run owes is remembered even by the next start.
//
// Somebody has seen it who leaves the status page, uses its log, or begins a new run there.
#pragma once

#include <QCoreApplication>
#include <QObject>
#include <QStringList>

class BatchRun;
class StatusForm;

namespace Ui {
class DlgConvertClass;
}

class UnseenErrors : public QObject {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    struct Missing {
        QStringList undelivered;  // the folders that hold finished pictures
        QStringList unwritten;    // the files whose outputs could not be written

        int count() const { return undelivered.size() + unwritten.size(); }
        QString text(int most) const;  // names so many of each, the latest first
    };

    UnseenErrors(const Ui::DlgConvertClass& form, StatusForm& status);

    bool exist() const { return !m_areSeen; }
    void onConvert();  // before the window turns to the status page
    void beginRun();
    void show(int count);  // of the current run, and with it those of earlier ones

    void endRun(const BatchRun& run);
    // Of all windows, without what has gone or was converted since.
    Missing missing() const;
    void forget(const Missing& seen);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void onPageChanged();
    void markSeen();

    const Ui::DlgConvertClass* const ui;
    StatusForm& m_status;
    int m_count = 0, m_earlierCount = 0;
    bool m_areSeen = true, m_isPageOpen = false;
    Missing m_told;  // by this window
};
