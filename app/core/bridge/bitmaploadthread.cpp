/*
 * Loads pictures on a worker thread that serves one request at a time. setFilename cancels the
 * current load, stores the request and wakes run(), which loads without holding the lock: a
 * preview first if that pays, then the full picture. Each finished load leaves its result in the
 * members and emits loaded, after which the receiver fetches it with get. m_isBusy is set by the
 * requester and cleared by the worker, and the stopping methods wait for that.
 */
#include "app/core/bridge/bitmaploadthread.h"

#include <QMutexLocker>

#include "app/core/bridge/loadpicture.h"
#include "app/core/files/rawfiles.h"
#include "app/core/settings/fileformat.h"

namespace {

const unsigned withoutPicture = KindMovies | KindVideo | KindAudio;

// Formats that can deliver a reduced picture or an embedded preview much faster than the full one.
bool hasQuickPreview(const QString& path)
{
    const QString extension = MySingleton<FileFormat>::instance().extension(path);
    return extension == "jpeg" || extension == "jpg" || extension == "jif" ||
           (TVK::isRawFile(path) && MySingleton<TVKSettings>::instance().load.RAWFlag == 0);
}

}  // namespace

BitmapLoadThread::BitmapLoadThread(QObject* parent) : QThread(parent) {}

BitmapLoadThread::~BitmapLoadThread()
{
    {
        // The flags are set under the lock so that run() cannot miss the wake-up between testing
        // them and going to sleep. The lock must be released before wait(), since run() needs it
        // to finish.
        const QMutexLocker lock(&m_lock);
        m_quit = m_stop = true;
        m_requested.wakeAll();
    }
    wait();
}

void BitmapLoadThread::setFilename(const QString& path, int previewWidth, int previewHeight)
{
    // The worker must be idle before m_stop is reset below, or a cancelled load could carry on.
    stop();
    const bool hasPicture = !MySingleton<FileFormat>::instance().isFormat(path, withoutPicture);
    {
        const QMutexLocker lock(&m_lock);
        m_path = path;
        m_previewWidth = previewWidth;
        m_previewHeight = previewHeight;
        m_bitmap.clear();
        m_isDone = !hasPicture;
        m_isBusy = hasPicture;
        m_stop = false;
        m_requested.wakeAll();
    }
    // Emitted after the lock is released, because a directly connected slot may call get or
    // filename, which take the same non-recursive mutex.
    if (!hasPicture)
        emit loaded(path, false, false);
    else if (!isRunning())
        start(LowPriority);
}

void BitmapLoadThread::get(Bitmap& bitmap, TvkFileInfo& info)
{
    const QMutexLocker lock(&m_lock);
    bitmap = m_bitmap;
    info = m_info;
    m_bitmap.clear();
    m_info.clear();
    // With the result handed over, filename() is empty again until the next one arrives, such as
    // the full picture after its preview.
    m_isDone = false;
}

QString BitmapLoadThread::filename() const
{
    const QMutexLocker lock(&m_lock);
    return m_isDone ? m_path : QString();
}

void BitmapLoadThread::stop()
{
    m_stop = true;
    waitAndStop();
}

void BitmapLoadThread::waitAndStop()
{
    // The worker emits loaded while m_isBusy is still set, so a slot running directly in that
    // thread must not call this, stop or setFilename: it would wait for itself.
    const QMutexLocker lock(&m_lock);
    while (m_isBusy)
        m_idle.wait(&m_lock);
}

void BitmapLoadThread::run()
{
    QMutexLocker lock(&m_lock);
    for (;;) {
        while (!m_isBusy && !m_quit)
            m_requested.wait(&m_lock);
        if (m_quit)
            break;
        // The request is copied under the lock, as the loading runs without it.
        const QString path = m_path;
        const int width = m_previewWidth, height = m_previewHeight;
        lock.unlock();
        loadPictures(path, width, height);
        lock.relock();
        m_isBusy = false;
        m_idle.wakeAll();
    }
    m_isBusy = false;
    m_idle.wakeAll();
}

bool BitmapLoadThread::gainsByPreview(const QString& path, const QSize& size)
{
    TvkFileInfo info;
    // The cheap tests come first, so the file is opened only for formats that could gain.
    // Exceeding one side is enough: 4000 x 500 gains with a preview size of 800 x 600.
    return size.width() > 0 && hasQuickPreview(path) && TVK::loadInfo(path, &info, false) &&
           (size.width() < info.Width || size.height() < info.Height);
}

void BitmapLoadThread::loadPictures(const QString& path, int previewWidth, int previewHeight)
{
    // If the preview fails or is cancelled, the full picture is not tried.
    if (gainsByPreview(path, {previewWidth, previewHeight}) &&
        (!load(path, previewWidth, previewHeight) || m_stop))
        return;
    load(path, 0, 0);
}

int BitmapLoadThread::loadProgress(int, int, void* thread)
{
    return static_cast<BitmapLoadThread*>(thread)->m_stop;
}

TvkLoadParams BitmapLoadThread::loadParams(const QString& path, const QSize& previewSize)
{
    TvkLoadParams params(path, -1);
    params.Flags |= tvkLoadJpegQuality | tvkLoadComments | tvkLoadTexts | tvkLoadMetadata;
    params.Thumbnail = 1;
    params.IcoIn32bits = 1;
    params.resetOrientation = true;
    if (previewSize.width() > 0) {
        params.Flags |= tvkLoadReduced;
        params.WantedWidth = previewSize.width();
        params.WantedHeight = previewSize.height();
        params.Preview = true;
    }
    return params;
}

bool BitmapLoadThread::load(const QString& path, int previewWidth, int previewHeight)
{
    const bool isPreview = previewWidth > 0;
    TvkLoadParams params = loadParams(path, {previewWidth, previewHeight});
    params.Progress = loadProgress;
    params.ProgressData = this;

    Bitmap bitmap;
    TvkFileInfo info;
    const short result = bitmap.load(path, params, &info);
    // A stop may also arrive after the decoder has finished, so the flag is checked as well. A
    // stopped load emits no signal.
    const bool isStopped = result == tvkStopped || m_stop;
    {
        const QMutexLocker lock(&m_lock);
        m_isDone = !isStopped;
        if (!result) {
            m_bitmap = bitmap;
            m_info = info;
        }
    }
    if (!isStopped)
        emit loaded(path, !result, !result && !isPreview);
    return !result;
}
