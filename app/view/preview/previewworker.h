// Loads the preview picture and applies the actions to it on background threads. No call blocks. A new
// request supersedes the previous one, whose result is never delivered.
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
    ~PreviewWorker() override;  // waits for the running action, but never for disk I/O

    // An empty path just clears the picture. The number is that of the output in a run.
    void load(const QString& path, int number);
    void apply(const ConvertJob& job);  // applies its actions once the picture is loaded
    QString path() const { return m_path; }
    bool isBusy() const { return m_isLoading || m_isApplying; }
    // Before the program exits. Returns false if an action still runs after a moment.
    bool end();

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
    int m_number = 1;
    Loaded m_picture;
    bool m_isLoading = false, m_isApplying = false;
    std::shared_ptr<std::atomic<bool>> m_isLoadDropped;  // cancels the latest load
    int m_runningLoads = 0;
    QTimer m_nextLoad;
    std::optional<ConvertJob> m_waitingJob;
    unsigned m_pass = 0;
    DlgConvertThread m_thread;
};
