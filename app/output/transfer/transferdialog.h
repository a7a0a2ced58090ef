// The progress dialog for mail and uploads. It shows a busy indicator until it gets a percentage.
#pragma once

#include <QMessageBox>
#include <QProgressDialog>

class TransferDialog : public QProgressDialog {
    Q_OBJECT

public:
    TransferDialog(const QString& title, const QString& abortText, QWidget* parent);

    void setPercent(int percent);  // -1 for unknown
    void reject() override;        // however the user closes the dialog, canceled() is emitted

private:
    QProgressBar* const m_bar;
};

// A message box that never treats the text as HTML; the text may come from a server or a file name.
void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text);
