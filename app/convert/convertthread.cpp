#include "app/convert/convertthread.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <thread>

#include "app/convert/applyaction.h"
#include "app/convert/cancelonstop.h"
#include "app/convert/loadsource.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/bridge/savepicture.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptccoding.h"
#include "app/meta/path.h"
#include "app/meta/xmp/facetags.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/io/linkguard.h"

namespace {

const short alreadyReported = -1;  // the failure is in the log already

QString translate(const char* context, const char* text)
{
    return QCoreApplication::translate(context, text);
}

// The final paths of an output's side files. Must be called before the commit.
QStringList filesBeside(const QString& leadingFile, const SafeWrite& output)
{
    const std::vector<std::string> names = output.names();
    if (names.size() < 2)
        return {};
    QStringList paths;
    for (const std::string& name : names)
        paths += PathParts(leadingFile).folder + QFile::decodeName(name.c_str());
    paths.removeAll(leadingFile);
    return paths;
}

// Where the file that represents the output goes when its own name leads to this path.
QString leadingFile(const SafeWrite& output, const QString& path)
{
    return QFileInfo::exists(output.path()) ? path : QFileInfo(path).dir().filePath(output.leadingName());
}

// Comments are not mentioned: most name the program that wrote the file.
QString metadataNames(uint32_t parts)
{
    QStringList names;
    for (const auto& [part, name] : {std::pair(uint32_t(tvkPartExif), "EXIF"),
                                     {tvkPartIptc, "IPTC-IIM"},
                                     {tvkPartXmp, "XMP"},
                                     {tvkPartTexts, "PNG texts"}})
        if (parts & part)
            names += name;
    return names.join(", ");
}

// Empty for a source that has lost nothing.
QString fateText(SourceFate fate, bool isKept)
{
    if (fate == SourceFate::Damaged)
        return isKept ? translate("Convert", "The file is damaged, and is kept") : QString();
    if (fate != SourceFate::HoldsMore)
        return {};
    return isKept ? translate("Convert", "The file holds more than was converted, and is kept")
                  : translate("Convert", "The file holds more than was converted");
}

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

struct ConvertThread::Page {
    TVK_BITMAP bitmap = {};
    TvkFileInfo info;
    bool isTurned = false;
    ProcessContext::Outcome outcome;  // of the actions

    ~Page() { tvkFree(&bitmap); }
};

ConvertThread::ConvertThread(const ConvertJob& job, QObject* parent)
    : QObject(parent),
      m_job(stoppable(job, m_stop)),
      m_plan(m_job, [this](const QString& path) { return askOverwrite(path); }),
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

// Multi-page documents are written by one thread, and overwrite questions must be asked one at a time.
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
                emit saved(signalIndex(*item.source), item.output.path, {}, tvkNoMemory);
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

void ConvertThread::logInfo(const ConvertSource& source, const QString& text)
{
    if (!text.isEmpty())
        emit info(signalIndex(source), source.path, text);
}

void ConvertThread::reportUnread(const ConvertSource& source, short failure, const QString& reason)
{
    emit loaded(signalIndex(source), source.path, {}, failure);
    logInfo(source, reason);
}

void ConvertThread::convertItem(const ConvertItem& item, std::unique_ptr<SafeWrite>& output)
{
    ConvertSource& source = *item.source;
    if (m_isConcurrent)
        emit load(-1, source.path);
    int pagesLoaded = 0;
    const short result = writePages(item, *output, pagesLoaded);
    if (result && m_stop) {
        source.fate.worsen(SourceFate::Interrupted);
    } else {
        const QMutexLocker lock(&m_countLock);
        m_counts.extractedPages += pagesLoaded;
    }
    if (result) {
        source.fate.worsen(SourceFate::Unfinished);
        if (result != alreadyReported && result != tvkStopped)
            emit saved(signalIndex(source), item.output.path, {}, result);
        return;
    }
    if (item.output.isSource && source.pages > item.pageCount) {
        source.replacementName = item.output;
        source.replacement = std::move(output);
        output = std::make_unique<SafeWrite>();
        return;
    }
    commitOutput(source, item.output, *output);
}

short ConvertThread::writePages(const ConvertItem& item, SafeWrite& output, int& pagesLoaded)
{
    const ConvertSource& source = *item.source;
    if (source.failure) {
        reportUnread(source, source.failure, source.reason);
        return alreadyReported;
    }
    if (item.output.refusal)
        return reportRefusal(source, item.output);
    if (!output.begin(item.output.path))
        return tvkCannotCreate;

    std::unique_ptr<TVK::PageFile> file;
    for (int i = 0; i < item.pageCount; ++i) {
        Page page;
        if (!loadPage(item, item.firstPage + i, page))
            return item.pageCount > 1 && !m_stop ? short(tvkReadError) : alreadyReported;
        ++pagesLoaded;
        const TvkSaveParams params = saveParams(source, page);
        uint32_t lost = 0;
        if (item.pageCount == 1) {
            const short result = TVK::save(output, page.bitmap, params, &lost);
            if (!result)
                noteLoss(item, page, lost);
            return result;
        }
        if (!file)
            file = TVK::create(output, item.pageCount, params);
        if (!file)
            return tvkCannotCreate;
        if (const short failure = file->add(page.bitmap, params, &lost))
            return failure;
        noteLoss(item, page, lost);
    }
    if (tvkFormatAt(source.format)->Pages->AreLayers)
        logInfo(source,
                translate("Convert",
                          "The last page becomes the merged picture, which editors do not show as a layer"));
    return file->close();
}

bool ConvertThread::loadPage(const ConvertItem& item, int number, Page& page)
{
    ConvertSource& source = *item.source;
    const int index = signalIndex(source);
    TvkLoadParams params = sourceLoadParams(source.path, m_job.load, m_stop);
    params.ImageWanted = number;
    if (m_job.save.useOriginalJPEGQuality)
        params.Flags |= tvkLoadJpegQuality;
    const short failure = TVK::load(source.path, page.bitmap, params, &page.info);
    if (failure) {
        if (failure != tvkStopped)
            reportUnread(source, failure, page.info.ErrorText);
        return false;
    }
    page.isTurned = TVK::checkEXIFOrientation(&page.bitmap, &page.info, true, false, nullptr, nullptr,
                                              nullptr, m_job.load);

    const TVK_BITMAP& bitmap = page.bitmap;
    const SourceFate fate = fateAfterLoading(source.path, page.info, source.pages, source.isJoined);
    emit loaded(index, source.path,
                {{"page", page.info.NumberOfImages > 1 ? number + 1 : -1},
                 {"width", bitmap.Width},
                 {"height", bitmap.Height},
                 {"bpp", bitmap.BitsPerComponent * bitmap.ComponentsPerPixel}},
                fate == SourceFate::Damaged ? sourceDamaged : short(tvkOk));
    if (page.info.BitsPerComponent > 8)
        logInfo(source, translate("Convert",
                                  "WARNING: The picture will be converted to RGB with 8bits per component"));
    if (source.fate.worsen(fate))
        logInfo(source, fateText(fate, isAtRisk(item)));
    return applyActions(item, page);
}

bool ConvertThread::isAtRisk(const ConvertItem& item) const
{
    return m_job.deleteSource || item.output.isSource;
}

// What an output lacks goes into the log and decides on the source.
void ConvertThread::noteLoss(const ConvertItem& item, const Page& page, uint32_t lost)
{
    ConvertSource& source = *item.source;
    const uint32_t held = tvkFormatAt(source.format)->Metadata;
    const SourceFate fate = fateAfterSaving(page.bitmap, held, lost);
    if (lost & held)
        logInfo(source,
                translate("Convert", "Some metadata are too large for this format, and are left out"));
    if (lost & TVK::guessedLetters)
        logInfo(source, guessedLettersText());
    if (lost & TVK::likelyLetters)
        logOnce(source,
                translate("Convert", "Texts that do not tell their code page are read as Western European"));
    if (const QString kinds = metadataNames(lost & ~held); !kinds.isEmpty()) {
        const QString text =
            translate("Convert", "The output format cannot hold all metadata. Left out: %1").arg(kinds);
        // Words of people are missed in each file, but what every photograph loses is said once.
        fate < SourceFate::HoldsMore ? logOnce(source, text) : logInfo(source, text);
    }
    if (source.fate.worsen(fate) && isAtRisk(item))
        logInfo(source, fateText(fate, true));
}

// False when the run is to stop.
bool ConvertThread::applyActions(const ConvertItem& item, Page& page)
{
    ConvertSource& source = *item.source;
    const TvkSaveParams save = saveParams(source, page);
    const ProcessContext context = {
        item.output.number,
        QFileInfo(item.output.path).fileName(),
        {source.format, bool(save.KeepIptc), bool(save.KeepXmp), bool(save.Flags & tvkSaveKeepIcc)},
        {},
        &m_stop};
    for (const auto& [action, params] : m_job.actions) {
        const QString failure =
            m_stop ? QString() : applyAction(*action, source.path, &page.bitmap, params, context);
        if (m_stop)
            return false;
        if (failure.isEmpty())
            continue;
        source.fate.worsen(SourceFate::Unfinished);
        logInfo(source, failure);
        const QMutexLocker lock(&m_countLock);
        ++m_counts.failedActions;
    }
    const bool hasMoved = std::any_of(m_job.actions.begin(), m_job.actions.end(),
                                      [](const auto& action) { return action.first->movesContent(); });
    if (hasMoved)
        removeFacePlaces(page.bitmap.Metadata);
    if ((hasMoved || page.isTurned) && save.KeepIptc)
        leaveOutPaths(item, page);
    page.outcome = context.outcome;
    for (const QString& notice : page.outcome.notices)
        logOnce(source, notice);
    return !m_stop;
}

// Layout programs would cut the picture at the wrong place.
void ConvertThread::leaveOutPaths(const ConvertItem& item, Page& page)
{
    ConvertSource& source = *item.source;
    if (!hasClippingPath(page.bitmap.Metadata))
        return;
    removeClippingPaths(page.bitmap.Metadata);
    logInfo(source,
            translate("Convert", "The clipping path no longer fits the changed picture, and is left out"));
    if (source.fate.worsen(SourceFate::HoldsMore) && isAtRisk(item))
        logInfo(source, fateText(SourceFate::HoldsMore, true));
}

void ConvertThread::logOnce(const ConvertSource& source, const QString& text)
{
    const QMutexLocker lock(&m_noticeLock);
    if (m_notices.contains(text))
        return;
    m_notices += text;
    logInfo(source, text);
}

TvkSaveParams ConvertThread::saveParams(const ConvertSource& source, const Page& page) const
{
    TvkSaveParams params;
    m_job.save.setDefaultParams(params, source.format, page.bitmap.Type, page.info.JpegQuality);
    // The job's options can only remove more: what the format options exclude may reveal a location.
    if (!m_job.keepColorProfile)
        params.Flags &= ~tvkSaveKeepIcc;
    if (!m_job.keepMetadata)
        params.KeepExif = params.KeepIptc = params.KeepXmp = false;
    if (page.outcome.hasRemovedThumbnail)
        params.rebuildThumbnail = false;
    params.mayAddXmp = !page.outcome.hasRemovedXmp;
    params.keepsNumbers = page.outcome.hasConvertedProfile;
    params.isUnchanged =
        !page.isTurned && std::none_of(m_job.actions.begin(), m_job.actions.end(),
                                       [](const auto& action) { return action.first->changesLook(); });
    cancelOnStop(m_stop, params);
    return params;
}

short ConvertThread::reportRefusal(const ConvertSource& source, const OutputName& name)
{
    if (name.refusal == tvkCannotCreate)
        return name.refusal;
    const QString& path = name.refusal == outputExists ? source.path : name.path;
    emit saved(signalIndex(source), path, {}, name.refusal);
    const QMutexLocker lock(&m_countLock);
    ++m_counts.skipped;
    return alreadyReported;
}

// Moves a completely written output from its temporary folder to its final name.
void ConvertThread::commitOutput(ConvertSource& source, OutputName name, SafeWrite& output)
{
    const qint64 inputSize = QFileInfo(source.path).size();
    if (m_job.keepDate)
        source.file.attributes().copyTo(leadingFile(output, output.path()), MyFileAttribute::AllTimes);
    // Without a file of its own name, the existing one stays, and other files must not be replaced.
    if (!QFileInfo::exists(output.path()))
        name.isSource = name.mayReplace = false;
    const bool isInTrash = makeWay(source, name, output);
    QStringList sideFiles;
    if (const short result = moveIntoPlace(name, output, isInTrash, sideFiles)) {
        source.fate.worsen(SourceFate::Unfinished);
        emit saved(signalIndex(source), name.path, {}, result);
        const QMutexLocker lock(&m_countLock);
        m_counts.skipped += result == outputExists;
        return;
    }
    m_plan.addWritten(name.path);
    if (name.isSource)
        source.fate.worsen(SourceFate::Replaced);
    countOutput(source, name, inputSize, sideFiles);
}

// Has a source go whose name the output takes, or finds the output another name. Returns whether the source
// is in the trash.
bool ConvertThread::makeWay(ConvertSource& source, OutputName& name, SafeWrite& output)
{
    // "Delete original" means the trash also for an original whose name the output takes.
    const bool toTrash =
        name.isSource && m_job.useRecycleBin && (source.fate == SourceFate::Finer || m_job.deleteSource);
    if (name.isSource && !prepareReplacement(source, output, toTrash))
        moveToFreeName(name, output);
    const bool isInTrash = toTrash && name.isSource;
    if (isInTrash)
        source.fate.worsen(SourceFate::Replaced);
    return isInTrash;
}

// Returns a result code, in the name the path of the file that represents the output, and its other files.
short ConvertThread::moveIntoPlace(OutputName& name, SafeWrite& output, bool isSourceInTrash,
                                   QStringList& sideFiles)
{
    const bool toDisk = isSourceInTrash || (m_job.deleteSource && !m_job.defersDeletion);
    QString path;
    short result;
    do {
        path = leadingFile(output, name.path);
        sideFiles = filesBeside(path, output);
        result =
            output.commit(name.mayReplace && !isSourceInTrash ? SafeWrite::Replace : SafeWrite::Keep, toDisk);
    } while (result == outputExists && (isSourceInTrash || m_job.overwriteMode != overwriteSkip) &&
             moveToFreeName(name, output));
    name.path = path;
    return result;
}

void ConvertThread::countOutput(ConvertSource& source, const OutputName& name, qint64 inputSize,
                                const QStringList& sideFiles)
{
    qint64 outputSize = QFileInfo(name.path).size();
    for (const QString& file : sideFiles)
        outputSize += QFileInfo(file).size();
    {
        const QMutexLocker lock(&m_countLock);
        ++m_counts.saves;
        m_counts.sideFiles += sideFiles;
        m_counts.inputSize += std::exchange(source.isSizeCounted, true) ? 0 : inputSize;
        m_counts.outputSize += outputSize;
        if (name.mayReplace && !(name.isSource && m_job.deleteSource))
            ++m_counts.overwritten;
        if (!m_firstNumber || name.number < m_firstNumber) {
            m_firstNumber = name.number;
            splitPath(name.path, &m_counts.firstFolder, nullptr);
        }
    }
    emit saved(signalIndex(source), name.path,
               {{"isize", clampedSize(inputSize)}, {"osize", clampedSize(outputSize)}}, tvkOk);
}

// Returns false if the source must not be replaced.
bool ConvertThread::prepareReplacement(ConvertSource& source, SafeWrite& output, bool toTrash)
{
    if (source.fate.mustKeepSource())
        return false;
    // Only the named file would go to the trash; its side files (grid data) would be overwritten.
    if (toTrash && output.names().size() > 1)
        return false;
    const QString obstacle = source.file.prepareReplacement(output, toTrash);
    if (!obstacle.isEmpty()) {
        source.fate.worsen(SourceFate::Unfinished);
        reportKept(source, obstacle);
    } else if (toTrash && !m_job.deleteSource) {
        logInfo(source,
                translate("Convert", "The original is finer than its output, and was moved to the trash"));
    }
    return obstacle.isEmpty();
}

bool ConvertThread::moveToFreeName(OutputName& name, SafeWrite& output)
{
    m_plan.rename(name);
    return !name.refusal && output.rename(name.path);
}

// Called once for each source, after its last output.
void ConvertThread::finishSource(ConvertSource& source)
{
    if (source.replacement && (!source.fate.mustKeepSource() || !m_stop))
        commitOutput(source, source.replacementName, *source.replacement);
    source.replacement.reset();
    if (source.fate <= SourceFate::Finer)
        disposeOfSource(source);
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

// Deletes a fully converted source if the job asks for it.
void ConvertThread::disposeOfSource(const ConvertSource& source)
{
    if (!m_job.deleteSource || m_plan.isListedAgain(source.index))
        return;
    if (m_job.defersDeletion) {
        const QMutexLocker lock(&m_countLock);
        m_counts.sourcesToDelete += source.file;
        return;
    }
    const QString obstacle = source.file.remove(m_job.useRecycleBin);
    if (!obstacle.isEmpty())
        reportKept(source, obstacle);
}

void ConvertThread::reportKept(const ConvertSource& source, const QString& obstacle)
{
    logInfo(source, obstacle);
    const QMutexLocker lock(&m_countLock);
    ++m_counts.notDeleted;
}
