// The progress dialog for mail and uploads. It shows a busy indicator until it gets a percentage. Without a
// parent nobody is there, and it stays hidden.
#pragma once

#include <QMessageBox>
#include <QProgressDialog>

class TransferDialog : public QProgressDialog {
    Q_OBJECT

public:
    TransferDialog(const QString& title, const QString& abortText, QWidget* parent);

    void setPercent(int percent);  // -1 for unknown
    void reject() override;        // however the user closes the dialog, canceled() is emitted
    void setVisible(bool isVisible) override;

private:
    QProgressBar* const m_bar;
};

// Does nothing without a parent. A message box that never treats the text as HTML; the text may come from a
// server or a file name.
void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text);
