/*
 * Decides when the main window may close, and closes it by emitting its rejected() signal. A click
 * leads to mayClose(), which agrees at once or opens a box and refuses; the answer, or the end of
 * the run, then emits the signal. The surrounding dialog answers that signal by calling request(),
 * which has the last word while a run holds the window open. Closing unasked goes through
 * closeWhenDone(), called after a run and by a timer for as long as work is left.
 */
#include "app/main/window/closing.h"

#include <algorithm>

#include "app/filelist/model/itemmodel.h"
#include "app/filelist/views/filelistviewex.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/leftquestions.h"
#include "app/main/window/unseenerrors.h"
#include "app/output/transfer/transferdialog.h"
#include "app/platform/endsignals.h"
#include "ui_dlgconvert.h"

namespace {

ItemModel& listOf(const DlgConvert& window)
{
    return *window.form().wFilelist->view()->itemModel();
}

}  // namespace

Closing::Closing(DlgConvert& window, RunQueue& queue, HotFolders& hotFolders, SetupWatch& setup,
                 UnseenErrors& errors)
    : m_window(window), m_queue(queue), m_hotFolders(hotFolders), m_setup(setup), m_errors(errors)
{
    // One shot only: closeWhenDone() starts it again if it has to look once more.
    m_nextLook.setSingleShot(true);
    m_nextLook.setInterval(200);
    connect(&m_nextLook, &QTimer::timeout, this, &Closing::closeWhenDone);
    connect(window.form().cbClose, &QCheckBox::toggled, this, [this] { m_isNeeded = false; });
    // Panels changed during a batch of the hot folders then differ from this state, which
    // isNeeded() takes as a sign that somebody is working here.
    connect(&queue, &RunQueue::began, this, [this] { m_left.setup = m_setup.settings(); });
}

bool Closing::isHeldOpen() const
{
    // An abandoned run still counts as running in the queue, but must not keep the window open.
    const BatchRun* const run = m_queue.run();
    return m_queue.isRunning() && !(run && run->wish() == BatchRun::NotEvenItsEnd);
}

bool Closing::isUnderWay() const
{
    return m_isAgreed || m_window.window()->isHidden();
}

QStringList Closing::leftFiles() const
{
    if (m_isAgreed)
        return {};
    const BatchRun* const run = m_queue.run();
    // Outputs may land in a hot folder. They are marked before look(), so that they do not count
    // as new files.
    if (run && run->state() != BatchRun::Ended)
        m_hotFolders.markKnown(run->result().outputs);
    m_hotFolders.look();
    // A stopped batch also leaves the sources it did not get to. Those of an attended run come
    // from the list, not from a hot folder, and are left out.
    const bool isStopped = run && !run->isAttended() && run->wish() == BatchRun::Nothing;
    return m_queue.waitingFiles() + m_hotFolders.newFiles() +
           (isStopped ? run->result().unconverted : QStringList());
}

bool Closing::request()
{
    if (!isHeldOpen())
        return true;
    // Nobody has agreed to leave the waiting files, so leftFiles() must report them again.
    m_isAgreed = false;
    m_queue.stop(BatchRun::Nothing);
    return false;
}

bool Closing::mayClose()
{
    m_hotFolders.look();
    const bool hasNewFiles = m_queue.holdsBack() || m_hotFolders.haveNewFiles();
    // While the queue runs, only the run matters; when it is idle, new files in the hot folders
    // are reason enough to ask. If there are errors to show, the answer is no, and their box
    // closes the window afterwards.
    if (m_queue.isRunning() ? !isHeldOpen() : !hasNewFiles)
        return !tellWhatIsMissing();
    const BatchRun* const run = m_queue.run();
    if (run && run->state() != BatchRun::Ended && run->wish() == BatchRun::Nothing)
        offerToLeaveRun();
    else
        askToStopRun();
    return false;
}

void Closing::askToStopRun()
{
    const QString text =
        m_queue.isListRunning()
            ? tr("The conversion has not finished yet. Do you want to stop it and close Ravinex?")
        : !m_queue.isRunning()
            ? tr("New files in the hot folders have not been converted yet. If you close Ravinex now, they "
                 "will stay as they are.")
            : tr("Files from the hot folders are still being converted. If you close Ravinex now, the rest "
                 "will stay as they are.");
    m_question =
        ask(text, tr("&Stop and close"), tr("&Keep running"), [this] { m_queue.stop(BatchRun::Nothing); });
    // With no run under way, no end of one would trigger closing. The timer does it once the files
    // are converted or have waited too long.
    if (!m_queue.isRunning()) {
        m_sinceRun.start();
        m_nextLook.start();
    }
}

// A run in a hanging folder never ends. Abandoning it is safe, because outputs get their names only when
// complete.
void Closing::offerToLeaveRun()
{
    const QString text =
        tr("The conversion has not stopped yet, do you want to close without waiting for it?");
    ask(text, tr("&Close now"), tr("&Wait"), [this] {
        m_queue.run()->abandon();
        emit m_window.rejected();
    });
}

QMessageBox* Closing::ask(const QString& text, const QString& yes, const QString& no,
                          const std::function<void()>& close)
{
    QMessageBox* const box = openQuestion(&m_window, tr("Close"), text, yes, no, [this, close] {
        m_isAgreed = true;
        // Checked when the answer comes, because the run may have ended while the box was open.
        // Then no end of a run will follow that could close the window.
        if (m_queue.isRunning())
            close();
        else
            emit m_window.rejected();
    });
    connect(&m_window, &DlgConvert::rejected, box, &QWidget::hide);
    return box;
}

QMessageBox* Closing::openBox(QMessageBox::Icon icon, const QString& title, const QString& text)
{
    auto* const box = new QMessageBox(icon, title, text, QMessageBox::Ok, &m_window);
    box->setAttribute(Qt::WA_DeleteOnClose);
    connect(&m_window, &DlgConvert::rejected, box, &QWidget::hide);
    box->open();
    return box;
}

bool Closing::tellWhatIsMissing()
{
    const UnseenErrors::Missing missing = m_errors.missing();
    if (!missing.count())
        return false;
    const int most = 10;  // after many nights without a server, or with a full disk
    const QMessageBox* const box = openBox(QMessageBox::Information, tr("Close"), missing.text(most));
    // The lambda holds its own copy, so errors that arrive while the box is open are not forgotten
    // unread.
    connect(box, &QDialog::finished, this, [this, missing] {
        if (!isProgramEnding())  // else nobody has read it
            m_errors.forget(missing);
        emit m_window.rejected();
    });
    return true;
}

void Closing::onConvert()
{
    if (!m_queue.isRunning())  // nobody has seen yet how the batch under way ends
        m_isNeeded = false;
}

void Closing::onRunEnded()
{
    const BatchRun& run = *m_queue.run();
    m_isNeeded |= !run.result().isSuccess();
    if (run.isAttended()) {
        // The panels of actions may follow the preview, but nobody could use them during a run of the list.
        m_left.setup = m_setup.settings();
        // If the run was not meant to close the program, the set stays empty. Each file still
        // listed then counts as new in isNeeded() and keeps the window open.
        const QStringList files = run.settings().closesProgram ? listOf(m_window).allFiles() : QStringList();
        m_left.files = QSet<QString>(files.begin(), files.end());
        // Who wants to close waits no longer for a batch, but may like to read how the run of the list has
        // ended.
        if (!m_queue.isRunning())
            delete m_question;
    }
    m_sinceRun.start();
    // The box emits rejected() itself when it is closed, so nothing more may happen here.
    if (m_isAgreed && tellWhatIsMissing())
        return;
    if (run.wish() == BatchRun::Nothing)
        emit m_window.rejected();
    else
        closeWhenDone();
}

void Closing::closeWhenDone()
{
    // The timer is not started again here; the end of the next run calls this method anew.
    if (m_queue.isRunning() || !isWanted())
        return;
    if (isWorkLeft()) {
        m_nextLook.start();
        return;
    }
    delete m_question;
    emit m_window.rejected();
}

bool Closing::isWanted()
{
    // An open question is enough by itself. Without one there must have been a run, which
    // isWorkLeft() relies on when it uses run() unchecked.
    return m_question || (m_queue.run() && m_window.form().cbClose->isChecked() && !isNeeded());
}

// Later batches of hot folders change nothing about that.
bool Closing::isNeeded()
{
    const QStringList files = listOf(m_window).allFiles();
    const bool hasNewFiles =
        listOf(m_window).isAdding() ||
        std::any_of(files.begin(), files.end(), [this](auto& file) { return !m_left.files.contains(file); });
    // Once true, this stays true, even if the popup is closed or the file removed again. Only
    // toggling the check box, or a new start while nothing runs, resets it.
    m_isNeeded |= m_errors.exist() || LeftQuestions::openDialog() || hasNewFiles ||
                  QApplication::activePopupWidget() || m_setup.settings() != m_left.setup;
    return m_isNeeded;
}

// Files that wait in the hot folders are converted first, but some never become whole.
bool Closing::isWorkLeft() const
{
    const qint64 patience = 5 * 60 * 1000;
    // Whoever has pressed "Convert" expects the end, but batches come at any time.
    const bool isInUse = !m_question && !m_queue.run()->isAttended() && m_setup.isInUse();
    // The limit of 300,000 ms applies to new files alone: one found 4 minutes after the last run
    // still delays closing, after 5 minutes it does not. Files that the queue holds back delay it
    // without limit.
    return isInUse || m_queue.holdsBack() || (m_hotFolders.haveNewFiles() && m_sinceRun.elapsed() < patience);
}
