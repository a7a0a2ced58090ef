// What has gone wrong stays in sight until somebody has seen it, however many batches of hot folders come
// after it. Undelivered pictures are remembered even by the next start.
//
// Somebody has seen it who leaves the status page, uses its log, or begins a new run there.
#pragma once

#include <QCoreApplication>
#include <QObject>
#include <QStringList>

class StatusForm;

namespace Ui {
class DlgConvertClass;
}

class UnseenErrors : public QObject {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    UnseenErrors(const Ui::DlgConvertClass& form, StatusForm& status);

    bool exist() const { return !m_areSeen && (m_count > 0 || !m_undelivered.isEmpty()); }
    void onConvert();  // before the window turns to the status page
    void beginRun();
    void show(int count);  // of the current run, and with it those of earlier ones

    void addUndelivered(const QString& folder);
    const QStringList& undelivered() const { return m_undelivered; }
    static QString undeliveredText(const QStringList& folders);
    void markSeen() { markSeen(m_undelivered); }
    void markSeen(const QStringList& undelivered);  // more may have come since these were shown

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void onPageChanged();

    const Ui::DlgConvertClass* const ui;
    StatusForm& m_status;
    int m_count = 0, m_earlierCount = 0;
    bool m_areSeen = false, m_isPageOpen = false;
    QStringList m_undelivered;  // the folders that hold them
};
