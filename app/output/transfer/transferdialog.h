// The progress dialog of sending and uploading. It is busy until it gets a percentage.
#pragma once

#include <QMessageBox>
#include <QProgressDialog>

class TransferDialog : public QProgressDialog {
    Q_OBJECT

public:
    TransferDialog(const QString& title, const QString& abortText, QWidget* parent);

    void setPercent(int percent);  // -1 for unknown
    void reject() override;        // every way to leave the dialog emits canceled

private:
    QProgressBar* const m_bar;
};

// Plain text, whatever a server or a file name has put into it.
void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text);
