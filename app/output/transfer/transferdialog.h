// The progress dialog for mail and uploads. It shows a busy indicator until it gets a percentage. Without a
// parent nobody is there, and it stays hidden.
#pragma once

#include <QMessageBox>
#include <QPointer>
#include <QProgressDialog>
#include <functional>

class TransferDialog : public QProgressDialog {
    Q_OBJECT

public:
    TransferDialog(const QString& title, const QString& abortText, QWidget* parent);

    void setPercent(int percent);  // -1 for unknown
    void reject() override;        // however the user closes the dialog, canceled() is emitted
    void setVisible(bool isVisible) override;

private:
    void closeEvent(QCloseEvent* event) override;  // asks; only the button aborts at once
    QProgressBar* const m_bar;
    QPointer<QMessageBox> m_question;
};

// A question that may stay without an answer: everything goes on meanwhile, and deleting the box withdraws
// it.
QMessageBox* openQuestion(QWidget* parent, const QString& title, const QString& text, const QString& yes,
                          const QString& no, const std::function<void()>& onYes);

// Does nothing without a parent. A message box that never treats the text as HTML; the text may come from a
// server or a file name.
void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text);
