// The main window's runs: the questions before them, what it shows of them, and what happens afterwards.
#include <QBuffer>
#include <QDesktopServices>
#include <QFileDialog>
#include <QPointer>
#include <QSaveFile>
#include <QUrl>

#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemmodel.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/savename.h"
#include "app/main/window/closing.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/leftquestions.h"
#include "app/main/window/outputform.h"
#include "app/main/window/statusform.h"
#include "app/main/window/unseenerrors.h"
#include "app/panels/widgets/dlgask.h"
#include "app/run/runtexts.h"
#include "ui_dlgconvert.h"

namespace {

// The settings as bytes. SetupWatch gets them through a function, so it can ask for the present
// state whenever it needs it.
QByteArray presetOf(const RunSettings& settings)
{
    QBuffer preset;
    saveScript(preset, settings.toPreset());
    return preset.data();
}

}  // namespace

// The order matters: Closing and LeftQuestions take references to the queue and the setup, so they
// are created after them. m_errors, m_status and m_output must exist before the call. The members
// are declared in the header so that these two are also destroyed before what they refer to.
void DlgConvert::setupRun()
{
    m_queue = std::make_unique<RunQueue>();
    // The queue has two owners, but is deleted once: the unique_ptr goes before the QWidget part
    // deletes its children, and a deleted child leaves its parent's list.
    m_queue->setParent(this);
    m_queue->setHotFolders([this] { return takeNewFiles(); });
    m_setup = std::make_unique<SetupWatch>([this] { return presetOf(currentSettings()); });
    // Asked by the queue when it needs settings for files of the hot folders. Until the setup is
    // complete it gets none.
    m_queue->setSettingsSource([this] {
        return m_setup->isComplete() ? std::optional<RunSettings>(hotFolderSettings()) : std::nullopt;
    });
    connect(m_queue.get(), &RunQueue::began, this, &DlgConvert::onRunBegan);
    connect(m_queue.get(), &RunQueue::ended, this, &DlgConvert::onRunEnded);
    connect(m_queue.get(), &RunQueue::heldBack, this, [this](const QString& reason) {
        // A file may be held back before the first run, when the Status page is still disabled. It
        // is enabled below so that the reason can be read.
        m_status->log(tr("New files in the hot folders wait:") + ' ' + reason + '\n');
        sayWhoseSettings();
        ui->tabWidget->setTabEnabled(StatusPage, true);
    });
    connect(ui->pbConvert, &QPushButton::clicked, this, &DlgConvert::onConvert);
    connect(ui->pbStop, &QPushButton::clicked, this, &DlgConvert::onStop);
    m_closeHold.setSingleShot(true);
    connect(&m_closeHold, &QTimer::timeout, this, [this] { ui->pbClose->setEnabled(true); });
    m_closing = std::make_unique<Closing>(*this, *m_queue, *m_hotFolders, *m_setup, *m_errors);
    m_leftQuestions = std::make_unique<LeftQuestions>(*m_queue, *m_setup, [this] {
        // What the run itself has written there is no batch.
        const QStringList files = m_hotFolders->newFiles(), &outputs = m_queue->run()->result().outputs;
        // With a.jpg and b.jpg new and b.jpg among the outputs, a.jpg is left and counts as new.
        // If all new files are outputs, nothing is left. The queue must have a run here, because
        // its result is read.
        const bool hasNewFiles = !QSet<QString>(files.begin(), files.end())
                                      .subtract(QSet<QString>(outputs.begin(), outputs.end()))
                                      .isEmpty();
        // Files held back count even if the check box is off, new ones only if it is on. Neither
        // counts if the settings have an obstacle to a run without anybody present.
        const bool hasBatch = m_queue->holdsBack() || (ui->cbHotFolderProcess->isChecked() && hasNewFiles);
        return hasBatch && !hotFolderSettings().obstacle(RunSettings::Unattended);
    });
    connect(m_status, &StatusForm::logSaveRequested, this, &DlgConvert::exportLog);
    // A run of the list can't get its files while some are still being added, so the queue looks
    // again when the adding has finished.
    connect(inputModel(), &ItemModel::addingFinished, m_queue.get(), &RunQueue::next);
    ui->tabWidget->setTabEnabled(StatusPage, m_errors->exist());  // else from the first run on
    showRunning();
}

// Collects the settings from the widgets on each call, so it includes changes that have not been
// saved. showSettings() is the way back.
RunSettings DlgConvert::currentSettings() const
{
    RunSettings settings;
    m_output->read(settings);
    settings.beeps = ui->cbBeep->isChecked();
    settings.actions = ui->apActionList->actions();
    return settings;
}

// Those of this window, or what the one has left in which they were set up.
RunSettings DlgConvert::hotFolderSettings() const
{
    if (!m_hotFolders->areSetUpElsewhere())
        return currentSettings();
    // Read from the stored settings on each call and not kept. The registry is needed to turn the
    // stored actions into objects.
    RunSettings settings;
    settings.readFrom(SettingsHelper("Convert"), m_actions);
    return settings;
}

void DlgConvert::sayWhoseSettings()
{
    // exchange() stores the present state and returns the former one, so the message comes only
    // when the state turns from false to true. A second batch under the same setup stays silent.
    // Once a call has found the setup back in this window, a later change is announced again.
    const bool isSaid = std::exchange(m_saysWhoseSettings, m_hotFolders->areSetUpElsewhere());
    if (m_saysWhoseSettings && !isSaid)
        m_status->log(tr("The hot folders keep the settings of the window in which they were set up. To use "
                         "those of this window, open \"Hot folders...\" and press OK.") +
                      '\n');
}

void DlgConvert::showSettings(const RunSettings& settings)
{
    m_output->show(settings);
    ui->cbBeep->setChecked(settings.beeps);
    // Emptied first, so that the list ends up with the actions of these settings only.
    ui->apActionList->clearAll();
    ui->apActionList->addActions(settings.actions);
}

void DlgConvert::onConvert()
{
    // Read once, before the questions, so that what the user confirms is what runs.
    const RunSettings settings = currentSettings();
    // The questions run their own event loops, in which the window may be closed. Then nothing is
    // started.
    if (!confirmRun(settings) || !isVisible())
        return;
    m_setup->accept();
    m_closing->onConvert();
    m_errors->onConvert();
    // The log is kept while a run still writes to it or while it holds errors not yet seen.
    // m_errors has to hear of the click first, as that may change the answer. Clearing also
    // removes the note on whose settings apply, so its flag is reset.
    if (!isRunning() && !m_errors->exist()) {
        m_status->clear();
        m_saysWhoseSettings = false;
    }
    ui->tabWidget->setCurrentIndex(StatusPage);
    // All pending additions belong to it.
    const auto files = [model = inputModel()] {
        // Called by the queue when it wants the files, not now. No value means "not ready yet",
        // unlike an empty list, and the end of the adding makes the queue ask again.
        return model->isAdding() ? std::nullopt : std::optional<QStringList>(model->shownFiles());
    };
    m_queue->convertList(settings, files, this);
    showRunning();
}

// Returns true if the run may start. An obstacle ends the matter at once, with the page and the
// field to correct already in view behind the message. The questions follow only if originals are
// to be deleted.
bool DlgConvert::confirmRun(const RunSettings& settings)
{
    if (const auto obstacle = settings.obstacle(RunSettings::Attended)) {
        ui->tabWidget->setCurrentIndex(OutputPage);
        m_output->focus(obstacle->field);
        warn(obstacle->title, obstacle->text);
        return false;
    }
    if (!settings.deleteSource)
        return true;
    if (DlgAsk::show4(this, tr("The 'Delete original' option is enabled, do you want to continue?"),
                      DlgAsk::DeleteOriginal) != QMessageBox::Ok)
        return false;
    // One name for all files is questioned only along with deletion, where an overwritten output
    // could no longer be made again from its original. A template such as "photo" brings up the
    // question, while "photo_#" or one with a brace passes without it.
    const QString& name = settings.nameTemplate;
    return name.contains('#') || name.contains('{') ||
           QMessageBox::warning(
               this, tr("Output filename"),
               tr("Output filename will be the same for all converted files, do you want to continue?"),
               QMessageBox::Yes | QMessageBox::Cancel) == QMessageBox::Yes;
}

void DlgConvert::onRunBegan(BatchRun* run)
{
    m_errors->beginRun();
    // The title of the last run's end is replaced here, so it no longer counts as finished.
    m_isTitleFinished = false;
    emit titleChangeRequest("Ravinex");
    // Only a run that nobody has started by hand needs the places of the hot folders, and only
    // there can the settings be those of another window.
    if (!run->isAttended()) {
        run->setHotFolders(m_hotFolders->places());
        sayWhoseSettings();
    }
    inputModel()->stopThread(false);
    // The connections are made anew for each run and disappear with the run object, so nothing has
    // to be disconnected at the end.
    connect(run, &BatchRun::line, m_status, &StatusForm::log);
    connect(run, &BatchRun::errorsChanged, m_errors.get(), &UnseenErrors::show);
    connect(run, &BatchRun::progress, this, &DlgConvert::onThreadProgress);
    connect(run, &BatchRun::delivering, m_status, &StatusForm::showDelivery);
    connect(run, &BatchRun::delivering, this, [this](int percent) {
        // A negative percentage stands for no figure to show and gives the bare name; 42 gives
        // "Ravinex - 42%".
        emit titleChangeRequest(percent < 0 ? QString("Ravinex") : QString("Ravinex - %1%").arg(percent));
    });
    connect(run, &BatchRun::question, this, &DlgConvert::onThreadOverwrite);
    connect(run, &BatchRun::notice, this, [this](const QString& title, const QString& text) {
        m_closing->openBox(QMessageBox::Warning, title, text);
    });
    showRunning();
}

void DlgConvert::onStop()
{
    // Disabled at once, so that a second click does not ask for another stop. During a batch of
    // the hot folders "Close" is visible already, and showRunning() would not hold it, so it is
    // held here.
    ui->pbStop->setEnabled(false);
    holdClose();
    m_queue->stop();
}

// "Close" appears in the place of "Stop", and would catch the second click of a double click, or the only one
// when the run has just ended by itself.
void DlgConvert::holdClose()
{
    ui->pbClose->setEnabled(false);
    // Starting a running timer begins the interval again. With 400 ms, a second call after 300 ms
    // keeps the button disabled for 700 ms in all.
    m_closeHold.start(QApplication::doubleClickInterval());
}

void DlgConvert::onThreadOverwrite(const QString& path)
{
    // exec() below handles other events while the box is open, and the run may be deleted
    // meanwhile. The pointer is then null and the answer is dropped.
    const QPointer<BatchRun> run = m_queue->run();
    QMessageBox box(QMessageBox::Warning, tr("Overwrite file?"),
                    tr("A file called %1 already exists.\nDo you want to overwrite it?").arg(path),
                    QMessageBox::NoButton, this);
    box.setTextFormat(Qt::PlainText);
    // All buttons have the same role, so the answer is found through the button that was clicked.
    QHash<QAbstractButton*, OverwriteAnswer> answers;
    const auto add = [&](const QString& text, OverwriteAnswer answer) {
        QPushButton* const button = box.addButton(text, QMessageBox::ActionRole);
        answers[button] = answer;
        return button;
    };
    add(tr("Yes to &all"), answerYesToAll);
    add(tr("&Yes"), answerYes);
    // The Enter key must not overwrite a file, so "No" is the default. Escape and closing the box
    // count as "Cancel", as does a box that ends without a clicked button.
    box.setDefaultButton(add(tr("&No"), answerNo));
    add(tr("&Rename"), answerRename);
    box.setEscapeButton(add(tr("&Cancel"), answerCancel));
    box.exec();
    if (run)
        run->answer(answers.value(box.clickedButton(), answerCancel));
}

void DlgConvert::onThreadProgress(const BatchRun::Progress& progress)
{
    m_status->showProgress(progress);
    // A negative time means that there is no estimate, and the title stays as it is. The division
    // drops the fraction: 65900 ms are shown as 65 seconds.
    if (progress.millisecondsLeft >= 0)
        emit titleChangeRequest(QString("Ravinex - %1% - %2")
                                    .arg(progress.percent)
                                    .arg(remainingText(progress.millisecondsLeft / 1000)));
}

// Passes the result on to everything that depends on it. The references below point into the run,
// which must therefore live until the end of this method.
void DlgConvert::onRunEnded(const BatchRun* run)
{
    const RunSettings& settings = run->settings();
    const BatchRun::Result& result = run->result();
    m_status->showEnd(run->lastProgress());
    emit titleChangeRequest("Ravinex - " + (result.isStopped ? tr("[Stopped]") : tr("[Finished]")));
    m_isTitleFinished = true;

    if (run->isAttended()) {
        m_output->refreshFtpSites();  // a failed upload offers to edit them
        showOutcome(settings, result);
    }
    inputModel()->filesHaveChanged(result.outputs);  // it lists the sources, which may have been replaced
    // Outputs in a hot folder would be converted again, without end.
    m_hotFolders->markKnown(result.outputs);
    // Needs both lists, as failed and converted sources alike may still lie in a hot folder.
    m_hotFolders->awaitChange(result.unconverted, result.converted);
    showRunning();
    // When originals are deleted, the converted sources are reported too, because they may be
    // gone.
    emit filesChanged(settings.deleteSource ? result.outputs + result.converted : result.outputs);
    m_errors->endRun(*run);
    // Comes last, because it may close the window, and by then the list, the hot folders and the
    // errors have taken in the result.
    m_closing->onRunEnded();
}

// Not after the batches of hot folders: hundreds of them may come in a night, or beside somebody's work.
void DlgConvert::showOutcome(const RunSettings& settings, const BatchRun::Result& result)
{
    if (settings.beeps)
        QApplication::beep();
    if (!result.folder.isEmpty() && settings.opensFolder)
        QDesktopServices::openUrl(QUrl::fromLocalFile(result.folder));
    if (!result.folder.isEmpty() && settings.opensBrowser)
        emit browseRequested(result.folder);
    // Only converted files leave the list, and only after delivery. Those that failed stay and can
    // be tried again.
    if (settings.clearsList && result.isDelivered)
        removeConverted(result.converted);
}

void DlgConvert::removeConverted(const QStringList& files)
{
    ItemModel* const model = inputModel();
    // A set, so that each row is looked up quickly in a long list. Files are matched by full path,
    // so an entry listed twice goes twice. The rows are removed together at the end, because
    // single removals would shift those that follow.
    const QSet<QString> converted(files.begin(), files.end());
    QList<QModelIndex> rows;
    for (int row = 0; row < model->count(); ++row) {
        if (converted.contains(model->itemAt(row)->fullFilename()))
            rows += model->index(row, 0);
    }
    model->removeIndexes(rows);
}

// The run of the list has the window to itself. Batches of hot folders leave people at their work.
void DlgConvert::showRunning()
{
    // Idle, "Convert" and "Close" are visible. A batch of the hot folders adds "Stop". A run of
    // the list leaves "Stop" alone.
    const bool isRunning = this->isRunning(), isListRunning = m_queue->isListRunning();
    // The page is enabled here but never disabled, so the log can still be read after the run.
    if (isRunning)
        ui->tabWidget->setTabEnabled(StatusPage, true);
    for (const Page page : {InputPage, ActionsPage, OutputPage})
        ui->tabWidget->setTabEnabled(page, !isListRunning);
    ui->frame->setEnabled(!isListRunning);
    ui->pbStop->setEnabled(isRunning);
    ui->pbStop->setVisible(isRunning);
    ui->pbConvert->setVisible(!isListRunning);
    // Asked before setVisible() below, which would make the answer false. Only a "Close" that is
    // about to appear is held; one that was visible all along stays usable.
    if (!isListRunning && ui->pbClose->isHidden())
        holdClose();
    ui->pbClose->setVisible(!isListRunning);
}

void DlgConvert::exportLog()
{
    const QString title = tr("Export log");
    const QString path = withSuffix(
        this, QFileDialog::getSaveFileName(parentWidget(), title, m_scriptFolder, "*.txt"), ".txt");
    // The path is empty if the user has cancelled the dialog.
    if (path.isEmpty())
        return;
    // Below the log and a line of dashes come the actions as they stand in the list now, each with
    // its parameters indented by a tab.
    QString text = m_status->logText() + '\n' + QString(46, '-') + '\n';
    for (const auto& [action, params] : ui->apActionList->getScript()) {
        text += action + '\n';
        for (const auto& [name, value] : params)
            text += '\t' + name + ": " + value.toString() + '\n';
    }
    // QSaveFile writes to a temporary file and replaces the target only in commit(), which is
    // reached only if opening and writing have worked. After a failure an existing log is still
    // there unchanged.
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(text.toUtf8()) < 0 || !file.commit())
        warn(title, tr("%1 could not be written.").arg(path));
}
