// Loads one picture at a time in the background, large ones with a quick preview first.
#pragma once

#include <QMutex>
#include <QThread>
#include <QWaitCondition>
#include <atomic>

#include "app/core/bridge/bitmap.h"
#include "app/core/bridge/fileinfo.h"

class BitmapLoadThread : public QThread {
    Q_OBJECT

public:
    explicit BitmapLoadThread(QObject* parent = nullptr);
    ~BitmapLoadThread() override;

    // Cancels the current load and starts this one. Without a preview size there is no preview.
    void setFilename(const QString& path, int previewWidth, int previewHeight);
    void get(Bitmap& bitmap, TvkFileInfo& info);  // hands over what was loaded
    QString filename() const;                     // empty until the result is there
    void stop();                                  // cancels the current load
    void waitAndStop();                           // lets the current load finish

    // Whether the picture exceeds the preview size and its format can deliver a reduced one much faster.
    static bool gainsByPreview(const QString& path, const QSize& previewSize);
    static TvkLoadParams loadParams(const QString& path,
                                    const QSize& previewSize);  // width 0 for the full size

signals:
    void loaded(const QString& path, bool success, bool isFull);

protected:
    void run() override;

private:
    static int loadProgress(int done, int total, void* thread);
    void loadPictures(const QString& path, int previewWidth, int previewHeight);
    bool load(const QString& path, int previewWidth, int previewHeight);

    mutable QMutex m_lock;  // guards the members below
    QWaitCondition m_requested, m_idle;
    QString m_path;
    int m_previewWidth = 0, m_previewHeight = 0;
    Bitmap m_bitmap;
    TvkFileInfo m_info;
    bool m_isDone = false, m_isBusy = false, m_quit = false;
    std::atomic<bool> m_stop{false};  // also read without the lock
};
