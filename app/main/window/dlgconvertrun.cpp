// The main window's runs, from the initial questions to the clean-up afterwards. The GUI thread never blocks
// on any of the steps.
#include <QDesktopServices>
#include <QFutureWatcher>
#include <QMessageBox>
#include <QUrl>

#include "app/core/settings/generalsettings.h"
#include "app/filelist/model/itemmodel.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/targetchooser.h"
#include "app/output/handover.h"
#include "app/panels/widgets/dlgask.h"
#include "ui_dlgconvert.h"

namespace {

bool isPdf(const QString& path)
{
    return path.endsWith(".pdf", Qt::CaseInsensitive);
}

QString now()
{
    return QLocale::system().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
}

}  // namespace

void DlgConvert::setupRun()
{
    connect(ui->pbConvert, &QPushButton::clicked, this, &DlgConvert::onConvert);
    connect(ui->pbStop, &QPushButton::clicked, this, &DlgConvert::onStop);
    connect(inputModel(), &ItemModel::addingFinished, this, &DlgConvert::onAddingFinished);
    showRunning(false);
}

void DlgConvert::onConvert()
{
    if (!beginRun(true))
        return;
    m_run->waitsForList = true;
    if (!inputModel()->isAdding())
        onAddingFinished();
}

// A run of the list starts only when all pending additions have finished.
void DlgConvert::onAddingFinished()
{
    if (m_run && std::exchange(m_run->waitsForList, false))
        startJob(inputModel()->shownFiles());
}

void DlgConvert::convert(const QStringList& files)
{
    if (beginRun(false))
        startJob(files);
}

bool DlgConvert::beginRun(bool isFromList)
{
    if (isRunning())
        return false;
    m_run.emplace().isFromList = isFromList;
    m_worker.reset();
    if (!confirmRun() || m_run->isStopped) {
        endRun();
        return false;
    }
    m_run->time.start();
    onThreadStarted();
    showRunning(true);
    return true;
}

bool DlgConvert::confirmRun()
{
    if (const auto missing = m_targets->missingField()) {
        ui->tabWidget->setCurrentIndex(OutputPage);
        missing->widget->setFocus();
        warn(missing->title, missing->text);
        return false;
    }
    if (!ui->cbDelOrg->isChecked())
        return true;
    if (DlgAsk::show4(this, tr("The 'Delete original' option is enabled, do you want to continue?"),
                      DlgAsk::DeleteOriginal) != QMessageBox::Ok)
        return false;
    const QString name = ui->cbFilename->currentTemplate();
    return name.contains('#') || name.contains('{') ||
           QMessageBox::warning(
               this, tr("Output filename"),
               tr("Output filename will be the same for all converted files, do you want to continue?"),
               QMessageBox::Yes | QMessageBox::Cancel) == QMessageBox::Yes;
}

ConvertJob DlgConvert::makeJob(const QStringList& files) const
{
    ConvertJob job;
    job.inputs = files;
    job.load = MySingleton<TVKSettings>::instance().load;
    job.save = m_save;
    job.actions = ui->apActionList->getProcessList();
    job.format = ui->cbFormat->currentFormatIndex();
    job.folder = m_targets->outputFolder();
    job.nameTemplate = ui->cbFilename->currentTemplate();
    job.caseMode = ui->cbCase->currentIndex();
    job.startIndex = ui->sbStartIndex->value();
    job.overwriteMode = ui->cbOverwrite->currentIndex();
    job.keepDate = ui->cbOrgDate->isChecked();
    job.keepMetadata = ui->cbKeepMeta->isChecked();
    job.keepColorProfile = ui->cbKeepIcc->isChecked();
    job.deleteSource = ui->cbDelOrg->isChecked();
    job.useRecycleBin = MySingleton<GeneralSettings>::instance().useRecycleBin;
    job.multipage = ui->cbMultipage->isChecked();
    job.allPages = ui->cbAllPages->isChecked();
    job.keepFolders = ui->cbKeepFolder->isChecked();
    job.keepParentFolder = job.keepFolders && ui->cbKeepParent->isChecked();
    job.keepExtension = ui->cbKeepExtension->isChecked();
    if (job.overwriteMode == overwriteReplace && !mayReplaceOutputs(job))
        job.overwriteMode = overwriteRename;
    return job;
}

// Every batch of a hot folder is a separate run, with the same archive name and the same numbers. An existing
// file of such a name is from an earlier batch, and may be the only copy of its pictures.
bool DlgConvert::mayReplaceOutputs(const ConvertJob& job) const
{
    if (m_run->isFromList)
        return true;
    const bool isNamedAfterSource = job.nameTemplate.isEmpty() || job.nameTemplate.contains("{Filename");
    return m_targets->kind() != TargetChooser::Zip && (isNamedAfterSource || !job.deleteSource);
}

void DlgConvert::startJob(const QStringList& files)
{
    m_run->files = files.size();
    showFilesDone(0);
    inputModel()->stopThread(false);

    ConvertJob job = makeJob(files);
    if (!prepareHandOver(job))
        return onThreadFinished();
    m_worker = std::make_unique<ConvertThread>(job);
    ConvertThread* const worker = m_worker.get();
    connect(worker, &ConvertThread::load, this, &DlgConvert::onThreadLoad);
    connect(worker, &ConvertThread::loaded, this, &DlgConvert::onThreadLoaded);
    connect(worker, &ConvertThread::saved, this, &DlgConvert::onThreadSaved);
    connect(worker, &ConvertThread::info, this, &DlgConvert::onThreadInfo);
    connect(worker, &ConvertThread::progress, this, &DlgConvert::onThreadProgress);
    connect(worker, &ConvertThread::overwriteQuestion, this, &DlgConvert::onThreadOverwrite);
    connect(worker, &ConvertThread::finished, this, &DlgConvert::onThreadFinished);
    connect(worker, &ConvertThread::concurrentFinished, this, &DlgConvert::onThreadFinished);

    if (!ui->cbCore->isChecked() || std::any_of(files.begin(), files.end(), isPdf))
        return startWorker(false);
    auto* const scan = new QFutureWatcher<bool>(worker);
    connect(scan, &QFutureWatcherBase::finished, this, [this, scan] { startWorker(scan->result()); });
    scan->setFuture(worker->concurrentInitialize());
}

bool DlgConvert::prepareHandOver(ConvertJob& job)
{
    std::unique_ptr<OutputTarget> target =
        m_targets->createTarget(job.inputs.value(0), mayReplaceOutputs(job));
    if (!target)
        return true;
    m_run->handOver = std::make_shared<HandOver>(std::move(target));
    HandOver* const handOver = m_run->handOver.get();
    if (!handOver->hasFolder()) {
        log(tr("The temporary folder could not be created."));
        showErrors(++m_run->errors);
        return false;
    }
    handOver->redirect(job);
    connect(handOver, &HandOver::message, this, &DlgConvert::log);
    connect(handOver, &HandOver::uploaded, this, &DlgConvert::onUploaded);
    connect(handOver, &HandOver::progress, ui->pbLog, [this](int percent) {
        ui->pbLog->setRange(0, 100);
        ui->pbLog->setValue(percent);
    });
    return true;
}

void DlgConvert::startWorker(bool isConcurrent)
{
    if (ui->cbCore->isChecked() && !isConcurrent && !m_run->isStopped)
        warn(tr("CPU Core"), tr("The 'Use multiple CPU Cores' setting was disabled. This setting can't be "
                                "combined with 'Ask' mode or multipage PDF files."));
    log(tr("Started at: ") + now() + '\n');
    if (isConcurrent)
        m_worker->concurrentExecute(ui->hsCore->value());
    else
        m_worker->start();
}

void DlgConvert::onStop()
{
    m_run->isStopped = true;
    ui->pbStop->setEnabled(false);
    // "Close" reappears in the same place, and would catch the second click of a double click.
    ui->pbClose->setEnabled(false);
    QTimer::singleShot(QApplication::doubleClickInterval(), this, [this] { ui->pbClose->setEnabled(true); });
    // A stopped run still delivers its finished outputs, unless the window is closing.
    if (m_run->handOver && (m_run->isHandingOver || m_run->closesWindow))
        m_run->handOver->abort();
    if (m_worker)
        m_worker->stop();
    else if (std::exchange(m_run->waitsForList, false))
        onThreadFinished();
}

bool DlgConvert::requestClose()
{
    if (!isRunning() || m_run->isLeftBehind)
        return true;
    if (std::exchange(m_run->closesWindow, true))
        offerToLeaveRun();
    else
        onStop();
    return false;
}

// A run in a hanging folder never ends. Abandoning it is safe, because outputs get their names only when
// complete. The box runs no event loop of its own, because the run may still end and close the window.
void DlgConvert::offerToLeaveRun()
{
    auto* const box = new QMessageBox(
        QMessageBox::Question, tr("Close"),
        tr("The conversion has not stopped yet, do you want to close without waiting for it?"),
        QMessageBox::Yes | QMessageBox::No, this);
    box->setDefaultButton(QMessageBox::No);
    box->setAttribute(Qt::WA_DeleteOnClose);
    connect(this, &DlgConvert::rejected, box, &QWidget::hide);
    connect(box, &QDialog::finished, this, [this](int answer) {
        if (answer != QMessageBox::Yes || !m_run)
            return;
        m_run->isLeftBehind = true;
        emit rejected();
    });
    box->open();
}

void DlgConvert::onThreadOverwrite(const QString& path)
{
    if (m_run->isStopped)
        return;
    QMessageBox box(QMessageBox::Warning, tr("Overwrite file?"),
                    tr("A file called %1 already exists.\nDo you want to overwrite it?").arg(path),
                    QMessageBox::NoButton, this);
    box.setTextFormat(Qt::PlainText);
    QHash<QAbstractButton*, OverwriteAnswer> answers;
    const auto add = [&](const QString& text, OverwriteAnswer answer) {
        QPushButton* const button = box.addButton(text, QMessageBox::ActionRole);
        answers[button] = answer;
        return button;
    };
    add(tr("Yes to &all"), answerYesToAll);
    add(tr("&Yes"), answerYes);
    box.setDefaultButton(add(tr("&No"), answerNo));
    add(tr("&Rename"), answerRename);
    box.setEscapeButton(add(tr("&Cancel"), answerCancel));
    box.exec();
    if (m_run)
        m_worker->setOverwriteResult(answers.value(box.clickedButton(), answerCancel));
}

void DlgConvert::onThreadFinished()
{
    const ConvertThread::Counts counts = m_worker ? m_worker->counts() : ConvertThread::Counts();
    if (m_worker)
        log(summary(counts));
    const Delivery delivery = handOver(counts);
    m_run->outputs += counts.sideFiles;  // they may lie in a hot folder
    const bool isDone = delivery.state != Delivery::Failed;
    const QString folder = delivery.state == Delivery::Delivered ? delivery.folder : QString();
    log(tr("Finished at: ") + now() + '\n');
    flushLog();
    showRunning(false);
    ui->pbLog->setMaximum(qMax(1, m_run->files));  // leaves busy mode; full only if all files were done
    emit titleChangeRequest("Ravinex - " + tr("[Finished]"));
    m_isTitleFinished = true;

    if (ui->cbBeep->isChecked())
        QApplication::beep();
    if (!folder.isEmpty() && ui->cbOpenExplorer->isChecked())
        QDesktopServices::openUrl(QUrl::fromLocalFile(folder));
    if (!folder.isEmpty() && ui->cbOpenBrowser->isChecked())
        emit browseRequested(folder);
    if (isDone && m_run->isFromList && m_worker && ui->cbClear->isChecked())
        ui->wFilelist->clear();
    inputModel()->startThread();
    m_run->closesWindow |= isDone && ui->cbClose->isChecked();
    endRun();
}

// Delivers the outputs to their target. Those written to a folder are in place already.
Delivery DlgConvert::handOver(const ConvertThread::Counts& counts)
{
    if (m_run->handOver && !m_run->handOver->hasFolder())
        return {};
    if (!m_run->handOver || !counts.saves)
        return Delivery::delivered(counts.firstFolder);
    m_run->isHandingOver = true;
    ui->pbStop->setEnabled(!m_run->closesWindow);
    showEstimates(false);
    const int filesDone = ui->pbLog->value();
    const Delivery delivery = m_run->handOver->run(m_run->outputs, counts.sourcesToDelete, this);
    showFilesDone(filesDone);
    if (!delivery.archive.isEmpty())
        m_run->outputs += delivery.archive;  // it may lie in a hot folder
    if (!delivery.reason.isEmpty())
        showErrors(++m_run->errors);
    return delivery;
}

// Also called for a run that was refused before it started.
void DlgConvert::endRun()
{
    // Outputs in a hot folder would be converted again, without end.
    m_hotFolders->markKnown(m_run->outputs);
    const bool closesWindow = m_run->closesWindow;
    m_run.reset();
    emit runEnded();
    if (closesWindow)
        emit rejected();
    else
        QMetaObject::invokeMethod(this, &DlgConvert::onHotFoldersRequested, Qt::QueuedConnection);
}

void DlgConvert::showRunning(bool isRunning)
{
    ui->tabWidget->setTabEnabled(StatusPage, this->isRunning());  // from the first run on
    if (isRunning)
        ui->tabWidget->setCurrentIndex(StatusPage);
    for (const Page page : {InputPage, ActionsPage, OutputPage})
        ui->tabWidget->setTabEnabled(page, !isRunning);
    ui->frame->setEnabled(!isRunning);
    ui->pbStop->setEnabled(isRunning);
    ui->pbStop->setVisible(isRunning);
    ui->pbConvert->setVisible(!isRunning);
    ui->pbClose->setVisible(!isRunning);
    showEstimates(isRunning);
}

void DlgConvert::showEstimates(bool areShown)
{
    for (QLabel* const label : {ui->label_10, ui->lEndTime, ui->label_12, ui->lRemaining})
        label->setVisible(areShown);
}
