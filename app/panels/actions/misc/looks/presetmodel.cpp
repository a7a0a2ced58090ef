/*
 * Fills a list of presets with previews while the panel is already usable. The model starts with
 * the sample picture in every row and starts the worker, which applies the presets one by one and
 * signals the finished images. The model turns these into icons and tells its views.
 */
#include "app/panels/actions/misc/looks/presetmodel.h"

#include <QCoreApplication>

#include "app/core/bridge/qtimage.h"
#include "app/panels/actions/misc/looks/thumblist.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

namespace {

const char samplePath[] = "THUMB:org.png";

}  // namespace

void ConvertActionThread::run()
{
    OwnedBitmap sample;
    // Without a readable sample the thread ends at once, and the rows keep their first icon.
    if (const QImage image(samplePath); image.isNull() || !TVK::fromQImage(image, sample))
        return;
    // An interruption is noticed only between two presets, so stopping can take as long as one
    // preset.
    for (int index = 0; index < presetCount() && !isInterruptionRequested(); ++index) {
        OwnedBitmap result;
        if (applyPreset(&sample, &result, index))
            emit processed(index, TVK::toQImage(result, {}));
    }
}

// The icon count is asked of the worker, so m_worker must stay declared before m_icons.
ConvertActionModel::ConvertActionModel(std::unique_ptr<ConvertActionThread> worker, QObject* parent)
    : QAbstractListModel(parent),
      m_worker(std::move(worker)),
      m_icons(m_worker->presetCount(), thumbIcon(QImage(samplePath)))
{
    // The signal is emitted in the worker thread and the model lives in another, so Qt queues the
    // call. Pixmaps and m_icons are thus touched only in the model's thread.
    connect(m_worker.get(), &ConvertActionThread::processed, this, &ConvertActionModel::onProcessed);
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this,
            &ConvertActionModel::endWorker);
    m_worker->start();
}

ConvertActionModel::~ConvertActionModel()
{
    // A QThread must not be destroyed while it runs, so this has to precede the release of
    // m_worker.
    endWorker();
}

// May run twice, on quitting and in the destructor; waiting for a finished thread returns at once.
void ConvertActionModel::endWorker()
{
    m_worker->requestInterruption();
    m_worker->wait();
}

int ConvertActionModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_icons.size();
}

QVariant ConvertActionModel::data(const QModelIndex& index, int role) const
{
    if (index.isValid() && role == Qt::DecorationRole)
        return m_icons[index.row()];
    if (index.isValid() && role == Qt::DisplayRole)
        return nameOf(index.row());
    return {};
}

void ConvertActionModel::onProcessed(int row, const QImage& image)
{
    m_icons[row] = thumbIcon(image);
    emit dataChanged(index(row), index(row));
}
