#include "app/run/batchrun.h"

#include <QFileInfo>
#include <algorithm>

#include "app/output/handover.h"
#include "app/run/runtexts.h"
#include "libtvk/api/library.h"

namespace {

bool isPdf(const QString& path)
{
    return path.endsWith(".pdf", Qt::CaseInsensitive);
}

}  // namespace

BatchRun::BatchRun(const RunSettings& settings, const QStringList& files, QWidget* window)
    : m_settings(settings), m_window(window), m_job(settings.job(files, presence()))
{
    m_progress.files = files.size();
}

BatchRun::~BatchRun() = default;

void BatchRun::start()
{
    emit line(tr("Started at: ") + currentTimeText() + '\n');
    if (!isAttended() && m_settings.deleteSource)
        emit line(tr("The 'Delete original' option is enabled.") + '\n');
    for (const std::string& library : tvkMissingLibraries())
        emit line(tr("Some formats can't be used: %1 is not installed.").arg(library.c_str()) + '\n');
    emit progress(m_progress);
    if (!prepareHandOver()) {
        QMetaObject::invokeMethod(this, &BatchRun::end, Qt::QueuedConnection);
        return;
    }

    m_time.start();
    m_worker = std::make_unique<ConvertThread>(m_job);
    ConvertThread* const worker = m_worker.get();
    connect(worker, &ConvertThread::started, this, &BatchRun::onStarted);
    connect(worker, &ConvertThread::load, this, &BatchRun::onThreadLoad);
    connect(worker, &ConvertThread::loaded, this, &BatchRun::onThreadLoaded);
    connect(worker, &ConvertThread::saved, this, &BatchRun::onThreadSaved);
    connect(worker, &ConvertThread::info, this, &BatchRun::onThreadInfo);
    connect(worker, &ConvertThread::progress, this, &BatchRun::onThreadProgress);
    connect(worker, &ConvertThread::overwriteQuestion, this, &BatchRun::onThreadOverwrite);
    connect(worker, &ConvertThread::ended, this, &BatchRun::onThreadFinished);
    if (m_wish != Everything)
        worker->stop();
    worker->start(wantedThreads());
}

int BatchRun::wantedThreads() const
{
    if (!m_settings.usesCores || std::any_of(m_job.inputs.begin(), m_job.inputs.end(), isPdf))
        return 1;
    return m_settings.coreCount > 0 ? m_settings.coreCount : QThread::idealThreadCount();
}

bool BatchRun::prepareHandOver()
{
    std::unique_ptr<OutputTarget> target = m_settings.createTarget(m_job.inputs.value(0), presence());
    if (!target)
        return true;
    auto handOver = std::make_unique<HandOver>(std::move(target));
    if (!handOver->hasFolder()) {
        emit line(tr("The temporary folder could not be created."));
        countError();
        m_result.isDelivered = false;
        m_result.unconverted = m_result.unwritten = m_job.inputs;
        return false;
    }
    m_handOver = std::move(handOver);
    m_handOver->redirect(m_job);
    connect(m_handOver.get(), &HandOver::message, this, &BatchRun::line);
    connect(m_handOver.get(), &HandOver::uploaded, this, &BatchRun::onUploaded);
    connect(m_handOver.get(), &HandOver::progress, this, &BatchRun::delivering);
    m_isAsking = true;
    const bool isConfirmed = m_handOver->confirm(m_job, m_window);
    m_isAsking = false;
    if (isConfirmed)
        return true;
    stop();
    m_result.isDelivered = false;
    return false;
}

void BatchRun::stop(Wish left)
{
    if (m_state == Ended)
        return;
    m_wish = std::max(m_wish, left);
    if (m_handOver && (m_state == Delivering || m_wish == Nothing))
        m_handOver->abort();
    if (m_worker)
        m_worker->stop();
}

void BatchRun::abandon()
{
    m_wish = NotEvenItsEnd;
}

void BatchRun::leaveAlone()
{
    if (!std::exchange(m_isLeftAlone, true))
        emit line(tr("Nobody has answered, and new files in the hot folders wait.") + '\n');
}

void BatchRun::answer(int overwriteAnswer)
{
    m_isAsking = false;
    if (m_isLeftAlone)
        overwriteAnswer = answerRename;
    if (overwriteAnswer == answerCancel)
        stop();
    else
        m_worker->setOverwriteResult(overwriteAnswer);
}

void BatchRun::countError()
{
    emit errorsChanged(++m_result.errors);
}

void BatchRun::onStarted(int threadCount)
{
    if (!m_settings.usesCores || threadCount > 1 || m_settings.coreCount == 1 || m_wish != Everything)
        return;
    const QString text =
        tr("The 'Use multiple CPU Cores' setting was disabled. This setting can't be "
           "combined with 'Ask' mode or multipage PDF files.");
    if (isAttended())
        emit notice(tr("CPU Core"), text);
    else
        emit line(text + '\n');
}

void BatchRun::onThreadLoad(int, const QString& path)
{
    emit line(path + " : " + tr("loading"));
}

void BatchRun::onThreadLoaded(int, const QString& path, const ConvertThread::MapInfo& info, int error)
{
    QString text = path;
    if (info["page"] > 0)
        text += QString(" (%1)").arg(info["page"]);
    text += QString(" %1x%2x%3").arg(info["width"]).arg(info["height"]).arg(info["bpp"]);
    emit line(text + " : " + (error ? runErrorText(error) : tr("loaded")));
    if (error)
        countError();
}

void BatchRun::onThreadSaved(int index, const QString& path, const ConvertThread::MapInfo& info, int error)
{
    emit line(path + " : " + (error ? runErrorText(error, info["largest"]) : tr("saved")));
    if (error) {
        if (error != outputExists)  // skipping is the user's choice
            countError();
    } else {
        emit line("\t\t" + changeText(info["isize"], info["osize"]));
        m_result.outputs += path;
    }
    if (index != -1)
        emit line({});
}

void BatchRun::onThreadInfo(int, const QString& path, const QString& text)
{
    emit line((path.isEmpty() ? path : path + '\n') + text + '\n');
}

void BatchRun::onThreadOverwrite(const QString& path)
{
    if (m_wish != Everything)
        return;
    m_isAsking = true;
    if (m_isLeftAlone)
        answer(answerCancel);
    else
        emit question(path);
}

void BatchRun::onThreadProgress(int percent, int filesLeft, int millisecondsLeft)
{
    const int done = m_progress.files - filesLeft;
    if (done < m_progress.filesDone)  // another thread has overtaken this one
        return;
    m_progress = {m_progress.files, done, percent, millisecondsLeft};
    emit progress(m_progress);
}

void BatchRun::onUploaded(const QString& path)
{
    emit line(QFileInfo(path).fileName() + ": " + tr("uploaded"));
}

void BatchRun::onThreadFinished()
{
    const ConvertThread::Counts counts = m_worker->counts();
    emit line(runSummary(counts, m_progress.files, int(m_time.elapsed() / 1000)));
    m_result.converted = counts.converted;
    const QSet<QString> converted(counts.converted.begin(), counts.converted.end());
    for (const QString& file : qAsConst(m_job.inputs)) {
        if (!converted.contains(file))
            m_result.unconverted += file;
        if (counts.unwritten.contains(file))
            m_result.unwritten += file;
    }
    if (const int failures = counts.failedActions + counts.notReached + counts.notDeleted)
        emit errorsChanged(m_result.errors += failures);
    if (m_handOver && counts.saves)
        deliver(counts);
    else
        m_result.folder = counts.firstFolder;
    m_result.outputs += counts.sideFiles;
    end();
}

// Those written to a folder are in place already.
void BatchRun::deliver(const ConvertThread::Counts& counts)
{
    m_state = Delivering;
    emit delivering(-1);
    const Delivery delivery = m_handOver->run(m_result.outputs, counts.sourcesToDelete, m_window);
    if (!delivery.archive.isEmpty())
        m_result.outputs += delivery.archive;
    if (!delivery.reason.isEmpty())
        countError();
    if (delivery.notDeleted)
        emit errorsChanged(m_result.errors += delivery.notDeleted);
    m_result.isDelivered = delivery.state != Delivery::Failed;
    if (delivery.state == Delivery::Delivered)
        m_result.folder = delivery.folder;
    if (delivery.state == Delivery::Failed)
        m_result.undeliveredFolder = delivery.folder;
    if (delivery.isCancelled())
        m_wish = std::max(m_wish, WhatIsDone);
}

void BatchRun::end()
{
    m_result.isStopped = m_wish != Everything;
    if (m_isLeftAlone && !m_result.errors && !m_result.isSuccess())
        countError();
    emit line((m_result.isStopped ? tr("Stopped at: ") : tr("Finished at: ")) + currentTimeText() + '\n');
    m_handOver.reset();  // and the folder of outputs that never were
    m_state = Ended;
    emit ended();
}
