// Closing the main window during a run. Only a click of the user is met with a question.
#include <QTimer>

#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/window/dlgconvert.h"
#include "app/output/transfer/transferdialog.h"

bool DlgConvert::isHeldOpen() const
{
    const BatchRun* const run = m_queue->run();
    return isRunning() && !(run && run->wish() == BatchRun::NotEvenItsEnd);
}

bool DlgConvert::requestClose()
{
    if (!isHeldOpen())
        return true;
    m_isClosing = false;
    m_queue->stop(BatchRun::Nothing);
    return false;
}

// The next start takes files that wait in the hot folders for old ones.
bool DlgConvert::mayClose()
{
    const bool hasNewFiles = m_queue->holdsBack() || m_hotFolders->haveNewFiles();
    if (isRunning() ? !isHeldOpen() : !hasNewFiles)
        return true;
    const BatchRun* const run = m_queue->run();
    if (run && run->state() != BatchRun::Ended && run->wish() == BatchRun::Nothing)
        offerToLeaveRun();
    else
        askToStopRun();
    return false;
}

void DlgConvert::onClose()
{
    if (mayClose())
        emit rejected();
}

void DlgConvert::askToStopRun()
{
    const QString text =
        m_queue->isListRunning()
            ? tr("The conversion has not finished yet. Do you want to stop it and close Ravinex?")
        : !isRunning()
            ? tr("New files in the hot folders have not been converted yet. If you close Ravinex now, they "
                 "will stay as they are.")
            : tr("Files from the hot folders are still being converted. If you close Ravinex now, the rest "
                 "will stay as they are.");
    m_stopQuestion = askToClose(text, tr("&Stop and close"), tr("&Keep running"), [this] {
        m_isClosing = true;
        m_queue->stop(BatchRun::Nothing);
    });
    if (!isRunning()) {
        m_sinceRun.start();
        m_nextLook.start();
    }
}

// After "Exit after conversion", or when nobody has answered the question. Files that wait in the hot folders
// are converted first, but some never become whole.
void DlgConvert::closeWhenDone()
{
    const qint64 patience = 5 * 60 * 1000;
    const BatchRun* const run = m_queue->run();
    if (isRunning() || !(m_stopQuestion || (run && exitsAfterRun())))
        return;
    // Whoever has pressed "Convert" expects the end, but batches come at any time.
    const bool isInUse = !m_stopQuestion && !run->isAttended() && m_setup->isInUse();
    if (isInUse || m_queue->holdsBack() ||
        (m_hotFolders->haveNewFiles() && m_sinceRun.elapsed() < patience)) {
        m_nextLook.start();
        return;
    }
    delete m_stopQuestion;
    emit rejected();
}

// A run in a hanging folder never ends. Abandoning it is safe, because outputs get their names only when
// complete.
void DlgConvert::offerToLeaveRun()
{
    const QString text =
        tr("The conversion has not stopped yet, do you want to close without waiting for it?");
    askToClose(text, tr("&Close now"), tr("&Wait"), [this] {
        m_queue->run()->abandon();
        emit rejected();
    });
}

QMessageBox* DlgConvert::askToClose(const QString& text, const QString& yes, const QString& no,
                                    const std::function<void()>& close)
{
    QMessageBox* const box = openQuestion(this, tr("Close"), text, yes, no, [this, close] {
        if (isRunning())
            close();
        else
            emit rejected();
    });
    connect(this, &DlgConvert::rejected, box, &QWidget::hide);
    return box;
}

void DlgConvert::showUndelivered(const QString& folder)
{
    const QString text = tr("The finished pictures were not delivered. They are kept here:\n%1");
    const QMessageBox* const box =
        openBox(QMessageBox::Information, tr("Close"), text.arg(folder), QMessageBox::Ok);
    connect(box, &QDialog::finished, this, &DlgConvert::rejected);
}
