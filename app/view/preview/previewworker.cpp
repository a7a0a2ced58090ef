/*
 * Runs a picture through two stages: loading with conversion for the screen, then the actions,
 * whose result is converted likewise. A load clears the old picture, and a job that arrives
 * meanwhile waits in m_waitingJob until onLoaded passes it on. Results come back as callbacks with
 * this object as context, and each checks a drop flag or the pass number, so superseded work ends
 * without a signal.
 */
#include "app/view/preview/previewworker.h"

#include "app/convert/convertplan.h"
#include "app/core/background.h"
#include "libtvk/api/profile.h"

namespace {

// Converts to sRGB, which the screen is assumed to use, and builds the reduced levels.
BitmapLevels forScreen(const Bitmap& picture)
{
    if (picture.isNull() || tvkIsSrgb(picture.bitmap()))
        return BitmapLevels::reduce(picture);
    TVK_BITMAP converted = {};
    // A nonzero result means failure and gives empty levels.
    return tvkConvertToSrgb(picture.bitmap(), &converted) ? BitmapLevels() : BitmapLevels::reduce(&converted);
}

}  // namespace

PreviewWorker::PreviewWorker()
{
    // Not every format reader can be interrupted, so a new load waits for the running one: stepping through
    // the list must not start a load per file. The timeout keeps an unresponsive disk from blocking the next.
    m_nextLoad.setInterval(300);
    m_nextLoad.setSingleShot(true);
    connect(&m_nextLoad, &QTimer::timeout, this, &PreviewWorker::startLoad);
    connect(&m_thread, &DlgConvertThread::processFinished, this, &PreviewWorker::onProcessed);
}

PreviewWorker::~PreviewWorker()
{
    if (m_isLoadDropped)
        *m_isLoadDropped = true;
}

bool PreviewWorker::end()
{
    const std::chrono::milliseconds moment(300);
    return m_thread.end(moment);
}

void PreviewWorker::load(const QString& path, int number)
{
    if (m_isLoadDropped)
        *m_isLoadDropped = true;
    // A new number makes onProcessed's pending conversion stale: one begun in pass 4 is ignored
    // once m_pass is 5.
    ++m_pass;
    m_thread.apply({}, {}, {});
    m_waitingJob.reset();
    m_picture = {};
    m_path = path;
    m_number = number;
    m_isLoading = !path.isEmpty();
    m_isApplying = false;
    m_nextLoad.stop();
    // The new load starts after 300 ms or when the dropped one ends, whichever comes first.
    if (m_isLoading && m_runningLoads > 0)
        m_nextLoad.start();
    else if (m_isLoading)
        startLoad();
    emit busyChanged();
}

void PreviewWorker::startLoad()
{
    m_nextLoad.stop();
    ++m_runningLoads;
    // Each load has its own flag, shared with its callbacks, so dropping it can't affect a later
    // load.
    const auto isDropped = m_isLoadDropped = std::make_shared<std::atomic<bool>>(false);
    inBackground(
        this,
        [path = m_path, settings = MySingleton<TVKSettings>::instance().load, isDropped] {
            const SourcePicture source = loadSource(path, settings, *isDropped);
            return *isDropped ? Loaded() : Loaded{source, forScreen(source.bitmap)};
        },
        [this, isDropped](const Loaded& result) {
            // Dropped loads count too until they return, since they may still occupy the disk.
            --m_runningLoads;
            if (!*isDropped)
                onLoaded(result);
            else if (m_nextLoad.isActive())
                startLoad();
        });
}

void PreviewWorker::onLoaded(const Loaded& result)
{
    m_picture = result;
    // Must precede apply(), which would otherwise put the job back to wait.
    m_isLoading = false;
    emit loaded(m_picture.shown, infoFor(m_picture.shown.picture()));
    if (const auto job = std::exchange(m_waitingJob, std::nullopt))
        apply(*job);
    emit busyChanged();
}

void PreviewWorker::apply(const ConvertJob& job)
{
    // During a load the source is null, so the next check returns and the job stays stored.
    if (m_isLoading)
        m_waitingJob = job;
    if (m_picture.source.bitmap.isNull())
        return;
    ++m_pass;
    m_isApplying = true;
    ProcessContext::Output output;
    output.format = outputFormat(job, m_picture.source.info);
    output.keepsProfile = job.keepColorProfile && job.save.keepICC;
    m_thread.apply(m_path, m_picture.source.bitmap, job.actions, output, m_number);
    emit busyChanged();
}

void PreviewWorker::onProcessed(const Bitmap& picture, const QStringList& failures)
{
    // The actions left the picture as it was, so the levels built by the load serve again.
    if (picture == m_picture.source.bitmap)
        return finishPass(m_picture.shown, failures);
    inBackground(
        this, [picture] { return forScreen(picture); },
        [this, failures, pass = m_pass](const BitmapLevels& shown) {
            if (pass == m_pass)
                finishPass(shown, failures);
        });
}

void PreviewWorker::finishPass(const BitmapLevels& picture, const QStringList& failures)
{
    m_isApplying = false;
    emit applied(picture, infoFor(picture.picture()), failures);
    emit busyChanged();
}

// Describes the given picture rather than the source file, so that 100 % zoom shows the output pixels.
TvkFileInfo PreviewWorker::infoFor(const Bitmap& picture) const
{
    TvkFileInfo info = m_picture.source.info;
    if (!picture.isNull())
        info.describe(*picture.bitmap());
    return info;
}
