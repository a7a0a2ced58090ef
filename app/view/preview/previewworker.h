// Loads the preview's picture and applies the actions to it, on other threads. No call waits. A request
// replaces the one before, whose result is then never delivered.
#pragma once

#include <QTimer>
#include <optional>

#include "app/convert/convertjob.h"
#include "app/convert/dlgconvertthread.h"
#include "app/convert/loadsource.h"
#include "app/view/image/bitmaplevels.h"

class PreviewWorker : public QObject {
    Q_OBJECT

public:
    PreviewWorker();
    ~PreviewWorker() override;  // waits for the action under way, never for a disk

    void load(const QString& path);     // an empty path only drops what there is
    void apply(const ConvertJob& job);  // its actions, to the picture, as soon as it is loaded
    QString path() const { return m_path; }
    bool isBusy() const { return m_isLoading || m_isApplying; }

signals:
    // The pictures are null after a failure.
    void loaded(const BitmapLevels& picture, const TvkFileInfo& info);
    void applied(const BitmapLevels& picture, const TvkFileInfo& info, const QStringList& failedActions);
    void busyChanged();

private:
    struct Loaded {
        SourcePicture source;
        BitmapLevels shown;
    };

    void startLoad();
    void onLoaded(const Loaded& result);
    void onProcessed(const Bitmap& picture, const QStringList& failures);
    void finishPass(const BitmapLevels& picture, const QStringList& failures);
    TvkFileInfo infoFor(const Bitmap& picture) const;

    QString m_path;
    Loaded m_picture;
    bool m_isLoading = false, m_isApplying = false;
    std::shared_ptr<std::atomic<bool>> m_isLoadDropped;  // of the latest load
    int m_runningLoads = 0;
    QTimer m_nextLoad;
    std::optional<ConvertJob> m_waitingJob;
    unsigned m_pass = 0;
    DlgConvertThread m_thread;
};
