#include "app/convert/convertthread.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <algorithm>
#include <thread>

#include "app/convert/cancelonstop.h"
#include "app/core/bridge/loadpicture.h"
#include "app/meta/path.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/io/linkguard.h"

namespace {

// The signals carry file sizes as int.
int clampedSize(qint64 size)
{
    return int(std::min<qint64>(size, INT_MAX));
}

// Also the information about a file may take an external program.
ConvertJob stoppable(ConvertJob job, const std::atomic<bool>& stop)
{
    cancelOnStop(stop, job.load);
    return job;
}

LinkGuard::Folders hotFolders(const ConvertJob& job)
{
    LinkGuard::Folders folders;
    for (auto folder = job.hotFolders.begin(); folder != job.hotFolders.end(); ++folder)
        folders.emplace_back(QFile::encodeName(folder.key()), QFile::encodeName(folder.value()));
    return folders;
}

}  // namespace

ConvertThread::ConvertThread(const ConvertJob& job, QObject* parent)
    : QObject(parent),
      m_job(stoppable(job, m_stop)),
      m_plan(m_job, [this](const QString& path) { return askOverwrite(path); }),
      m_writer(m_job, m_stop, *this),
      m_commit(m_job, m_plan, *this),
      m_thread(QThread::create([this] { run(); }))
{
    qRegisterMetaType<MapInfo>("ConvertThread::MapInfo");
}

ConvertThread::~ConvertThread()
{
    stop();
    wait();
}

void ConvertThread::stop()
{
    m_stop = true;
    setOverwriteResult(answerCancel);
}

int ConvertThread::askOverwrite(const QString& path)
{
    QMutexLocker lock(&m_questionLock);
    m_answer.reset();
    if (!m_stop)
        emit overwriteQuestion(path);
    while (!m_stop && !m_answer)
        m_answered.wait(&m_questionLock);
    if (m_stop || m_answer == answerCancel) {
        m_stop = true;
        return answerCancel;
    }
    return *m_answer;
}

void ConvertThread::setOverwriteResult(int answer)
{
    const QMutexLocker lock(&m_questionLock);
    m_answer = answer;
    m_answered.wakeAll();
}

ConvertThread::Counts ConvertThread::counts() const
{
    const QMutexLocker lock(&m_countLock);
    return m_counts;
}

// With all pages, documents are written one after the other. Overwrite questions must be asked one at a time.
bool ConvertThread::canRunConcurrently() const
{
    const LinkGuard guard(hotFolders(m_job));
    const int pdf = tvkFormatGetIndex("pdf");
    const bool joinsPages = m_job.multipage && m_job.allPages;
    if (m_job.overwriteMode == overwriteAsk || (m_job.format >= 0 && m_job.format == pdf))
        return false;
    if (m_job.format >= 0 && !(joinsPages && tvkSupportMultiPage(m_job.format)))
        return true;
    for (const QString& path : m_job.inputs) {
        TvkFileInfo info;
        if (m_stop || !TVK::loadInfo(path, &info, false, 0, m_job.load))
            continue;
        const int format = outputFormat(m_job, info);
        if (format == pdf || (joinsPages && info.NumberOfImages > 1 && tvkSupportMultiPage(format)))
            return false;
    }
    return true;
}

void ConvertThread::start(int threadCount)
{
    m_threadCount = threadCount;
    m_thread->start();
    if (m_thread->isRunning() || m_thread->isFinished())
        return;
    const auto end = [this] {  // the system has no thread left
        reportRest();
        emit ended();
    };
    QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
}

void ConvertThread::run()
{
    m_isConcurrent = m_threadCount > 1 && canRunConcurrently();
    const int threadCount = m_isConcurrent ? m_threadCount : 1;
    emit started(threadCount);

    // One picture on each processor is faster than several processors on one picture, but fewer pictures than
    // processors share them.
    const int libraryThreads = tvkGetOmpMaxThread();
    if (m_isConcurrent) {
        const int pictures = m_job.allPages ? threadCount : std::clamp(m_job.inputs.size(), 1, threadCount);
        tvkSetOmpMaxThread(std::min(libraryThreads, threadCount / pictures));
    }
    m_timer.start();
    std::vector<std::thread> others;
    try {
        others.reserve(size_t(threadCount));
        for (int i = 1; i < threadCount; ++i)
            others.emplace_back([this] { convertItems(); });
    } catch (const std::exception&) {
        // The threads that could be started do all of the work.
    }
    convertItems();
    for (std::thread& other : others)
        other.join();
    tvkSetOmpMaxThread(libraryThreads);
    reportRest();
    emit ended();
}

void ConvertThread::convertItems()
{
    const LinkGuard guard(hotFolders(m_job));
    try {
        auto output = std::make_unique<SafeWrite>();
        ConvertItem item;
        while (!m_stop && m_plan.next(item)) {
            try {
                convertItem(item, output);
            } catch (const std::bad_alloc&) {  // the next picture may be smaller
                output = std::make_unique<SafeWrite>();
                item.source->fate.worsen(SourceFate::Unfinished);
                notWritten(*item.source, item.output.path, tvkNoMemory);
            }
            if (m_plan.finishItem(item))
                finishSource(*item.source);
        }
    } catch (const std::exception& failure) {
        emit info(-1, {}, QString::fromLocal8Bit(failure.what()));
    }
}

// Says what was not converted although nobody has stopped the run.
void ConvertThread::reportRest()
{
    if (m_stop)
        return;
    const QMutexLocker lock(&m_countLock);
    m_counts.notReached = m_job.inputs.size() - m_finishedInputs;
    if (m_counts.notReached > 0)
        emit info(-1, {},
                  QCoreApplication::translate("Convert", "%n file(s) were not converted", nullptr,
                                              m_counts.notReached));
}

void ConvertThread::convertItem(const ConvertItem& item, std::unique_ptr<SafeWrite>& output)
{
    ConvertSource& source = *item.source;
    const OutputName& name = item.output;
    if (m_isConcurrent)
        emit load(-1, source.path);
    int pagesLoaded = 0;
    bool isWritten = false;
    if (source.failure)
        notLoaded(source, source.failure, source.reason);
    else if (name.refusal)
        notWritten(source, name.refusal == outputExists ? source.path : name.path, name.refusal);
    else
        isWritten = m_writer.write(item, *output, pagesLoaded);
    if (!isWritten)
        source.fate.worsen(m_stop ? SourceFate::Interrupted : SourceFate::Unfinished);
    if (isWritten || !m_stop) {
        const QMutexLocker lock(&m_countLock);
        m_counts.extractedPages += pagesLoaded;
    }
    if (isWritten)
        m_commit.commit(item, output);
}

void ConvertThread::finishSource(ConvertSource& source)
{
    m_commit.finishSource(source, m_stop);
    if (source.fate == SourceFate::Interrupted)
        return;

    const qint64 total = m_job.inputs.size();
    qint64 done;
    {
        const QMutexLocker lock(&m_countLock);
        done = ++m_finishedInputs;
        if (source.fate < SourceFate::Damaged)
            m_counts.converted += source.path;
    }
    emit progress(int(done * 100 / total), int(total - done), int((total - done) * m_timer.elapsed() / done));
}

void ConvertThread::pageLoaded(const ConvertSource& source, int page, const TVK_BITMAP& bitmap,
                               bool isDamaged)
{
    emit loaded(signalIndex(source), source.path,
                {{"page", page},
                 {"width", bitmap.Width},
                 {"height", bitmap.Height},
                 {"bpp", bitmap.BitsPerComponent * bitmap.ComponentsPerPixel}},
                isDamaged ? sourceDamaged : short(tvkOk));
}

void ConvertThread::notLoaded(const ConvertSource& source, short failure, const QString& reason)
{
    emit loaded(signalIndex(source), source.path, {}, failure);
    log(source, reason);
}

void ConvertThread::actionFailed(const ConvertSource& source, const QString& text)
{
    log(source, text);
    const QMutexLocker lock(&m_countLock);
    ++m_counts.failedActions;
}

void ConvertThread::written(ConvertSource& source, const OutputName& name, qint64 sourceSize,
                            const QStringList& sideFiles)
{
    qint64 outputSize = QFileInfo(name.path).size();
    for (const QString& file : sideFiles)
        outputSize += QFileInfo(file).size();
    {
        const QMutexLocker lock(&m_countLock);
        ++m_counts.saves;
        m_counts.sideFiles += sideFiles;
        m_counts.inputSize += std::exchange(source.isSizeCounted, true) ? 0 : sourceSize;
        m_counts.outputSize += outputSize;
        m_counts.overwritten += name.replaces == Replaces::OtherFile ||
                                (name.replaces != Replaces::Nothing && !m_job.deleteSource);
        if (!m_firstNumber || name.number < m_firstNumber) {
            m_firstNumber = name.number;
            splitPath(name.path, &m_counts.firstFolder, nullptr);
        }
    }
    emit saved(signalIndex(source), name.path,
               {{"isize", clampedSize(sourceSize)}, {"osize", clampedSize(outputSize)}}, tvkOk);
}

void ConvertThread::notWritten(const ConvertSource& source, const QString& path, short failure)
{
    MapInfo facts;
    if (failure == tvkWrongSize)
        facts["largest"] = tvkFormatAt(source.format)->LargestSide;
    emit saved(signalIndex(source), path, facts, failure);
    // Not if it was skipped or a page of it is damaged. Without a place for the output, nobody has looked yet
    // whether the source is a picture.
    TvkFileInfo info;
    const bool isMissed = failure != outputExists && failure != tvkReadError &&
                          TVK::loadInfo(source.path, &info, false, 0, m_job.load);
    const QMutexLocker lock(&m_countLock);
    m_counts.skipped += failure == outputExists || failure == outputReadOnly;
    if (isMissed)
        m_counts.unwritten += source.path;
}

void ConvertThread::mayBeDeleted(const ConvertSource& source)
{
    const QMutexLocker lock(&m_countLock);
    m_counts.sourcesToDelete += source.file;
}

void ConvertThread::notDeleted(const ConvertSource& source, const QString& obstacle)
{
    log(source, obstacle);
    const QMutexLocker lock(&m_countLock);
    ++m_counts.notDeleted;
}

void ConvertThread::log(const ConvertSource& source, const QString& text)
{
    if (!text.isEmpty())
        emit info(signalIndex(source), source.path, text);
}

void ConvertThread::logOnce(const ConvertSource& source, const QString& text)
{
    const QMutexLocker lock(&m_noticeLock);
    if (m_notices.contains(text))
        return;
    m_notices += text;
    log(source, text);
}
