#include "app/output/transfer/transferdialog.h"

#include <QLabel>
#include <QProgressBar>

TransferDialog::TransferDialog(const QString& title, const QString& abortText, QWidget* parent)
    : QProgressDialog({}, abortText, 0, 0, parent), m_bar(new QProgressBar(this))
{
    auto* const label = new QLabel(this);
    label->setTextFormat(Qt::PlainText);
    setLabel(label);
    setBar(m_bar);
    setPercent(-1);
    setWindowTitle(title);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowModality(Qt::WindowModal);
    setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    setMinimumDuration(500);
    setAutoClose(false);
}

// Not setValue(), which runs the event loop and can reopen a dialog that has just been closed.
void TransferDialog::setPercent(int percent)
{
    m_bar->setRange(0, percent < 0 ? 0 : 100);
    m_bar->setValue(percent);
}

void TransferDialog::reject()
{
    if (!wasCanceled())
        emit canceled();
    QProgressDialog::reject();
}

void TransferDialog::setVisible(bool isVisible)
{
    if (!isVisible || parentWidget())
        QProgressDialog::setVisible(isVisible);
}

void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text)
{
    if (!parent)
        return;
    QMessageBox box(icon, title, text, QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}
