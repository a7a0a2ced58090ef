/*
 * Shows the progress of a transfer and guards against aborting it by accident. Closing the window
 * or pressing Escape leads to closeEvent(), which opens a question; a yes calls reject(), which
 * emits canceled() unless that has happened already. The question does not block, so the transfer
 * goes on behind it, and hiding the dialog withdraws it.
 */
#include "app/output/transfer/transferdialog.h"

#include <QCloseEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>

#include "app/platform/endsignals.h"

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
    // The Escape key would abort without a question.
    for (QShortcut* const escape : findChildren<QShortcut*>()) {
        // The shortcut's own connection cancels directly. close() goes through closeEvent()
        // instead.
        escape->disconnect();
        connect(escape, &QShortcut::activated, this, &QWidget::close);
    }
}

// Not setValue(), which runs the event loop and can reopen a dialog that has just been closed.
void TransferDialog::setPercent(int percent)
{
    // A range from 0 to 0 makes the bar a busy indicator, as for -1. With 40 the range is 0 to 100
    // and the bar stands at 40.
    m_bar->setRange(0, percent < 0 ? 0 : 100);
    m_bar->setValue(percent);
}

void TransferDialog::reject()
{
    if (!wasCanceled())
        emit canceled();
    QProgressDialog::reject();
}

void TransferDialog::closeEvent(QCloseEvent* event)
{
    // Nothing is left to ask once the dialog is cancelled, and a question must not hold up the end
    // of the program.
    if (wasCanceled() || isProgramEnding())
        return QProgressDialog::closeEvent(event);
    event->ignore();
    // The pointer becomes null when the box is deleted, so closing again asks anew, but never
    // opens a second box over the first.
    if (!m_question)
        m_question =
            openQuestion(this, windowTitle(), tr("This has not finished yet. Do you want to abort it?"),
                         tr("&Abort"), tr("&Keep running"), [this] { reject(); });
}

void TransferDialog::setVisible(bool isVisible)
{
    if (!isVisible && m_question) {
        m_question->hide();
        m_question->deleteLater();  // it may be what closes this dialog
    }
    // Without a parent, requests to show the dialog are dropped, while hiding still works.
    if (!isVisible || parentWidget())
        QProgressDialog::setVisible(isVisible);
}

QMessageBox* openQuestion(QWidget* parent, const QString& title, const QString& text, const QString& yes,
                          const QString& no, const std::function<void()>& onYes)
{
    auto* const box =
        new QMessageBox(QMessageBox::Question, title, text, QMessageBox::Yes | QMessageBox::No, parent);
    for (const auto& [button, caption] : {std::pair(QMessageBox::Yes, yes), std::pair(QMessageBox::No, no)}) {
        box->button(button)->setText(caption);
        box->button(button)->setIcon({});  // it means another word
    }
    box->setDefaultButton(QMessageBox::No);
    // The box deletes itself after the answer, so a caller that keeps the pointer needs a
    // QPointer.
    box->setAttribute(Qt::WA_DeleteOnClose);
    // With the parent as context, onYes is not called after the parent is destroyed. Any answer
    // but Yes does nothing.
    QObject::connect(box, &QDialog::finished, parent, [onYes](int answer) {
        if (answer == QMessageBox::Yes)
            onYes();
    });
    box->open();
    return box;
}

void showPlainMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text)
{
    if (!parent)
        return;
    QMessageBox box(icon, title, text, QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}
