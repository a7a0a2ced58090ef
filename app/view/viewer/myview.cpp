/*
 * Routes a file to the bitmap page or the text page, either at once or through the loader thread.
 * m_filename names the picture shown, m_loadingFilename the one awaited; a loader result counts
 * only while it matches the latter. Pictures pass through beginPicture, which empties the view,
 * and finishPicture, which restores position and selection. With a quick preview or a reduced
 * load, the same path passes through twice, first small and then at full size. Direct loading
 * tries the icon ways first, then the ordinary picture load, then text.
 */
#include "app/view/viewer/myview.h"

#include <QScrollBar>
#include <QTextEdit>
#include <QTextStream>

#include "app/core/addresses.h"
#include "app/core/bridge/bitmaploadthread.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/settings/fileformat.h"
#include "app/core/settings/viewsettings.h"
#include "app/panels/widgets/dlgask.h"
#include "app/view/image/mybitmapwidget.h"
#include "app/view/viewer/iconsheet.h"
#include "libtvk/api/formats.h"

namespace {

const char* const iconFormats[] = {"ico", "icns", "rsrc"};  // also their extensions

const ViewSettings& settings()
{
    return MySingleton<ViewSettings>::instance();
}

bool hasIconExtension(const QString& path)
{
    return std::count(std::begin(iconFormats), std::end(iconFormats), QFileInfo(path).suffix().toLower());
}

bool isIconFormat(int format)
{
    // The names are looked up at each call, so no format index is stored here.
    return format >= 0 &&
           std::any_of(std::begin(iconFormats), std::end(iconFormats),
                       [format](const char* name) { return tvkFormatGetIndex(name) == format; });
}

// A .pqd file refers to a position in a video, which is left to a player to show.
bool isPlayerSidecar(const QString& path)
{
    TvkFileInfo info;
    return path.endsWith(".pqd") && TVK::loadInfo(path, &info, false);
}

}  // namespace

MyView::MyView(QWidget* parent)
    : QStackedWidget(parent),
      m_bitmapWidget(new MyBitmapWidget),
      m_bitmapView(m_bitmapWidget->view()),
      m_textEdit(new QTextEdit),
      m_loader(new BitmapLoadThread(this))
{
    m_textEdit->setReadOnly(true);
    addWidget(m_bitmapWidget);
    addWidget(m_textEdit);
    showPage(m_bitmapWidget);
    m_bitmapWidget->setKeyModes(MyBitmapWidget::KeysScrollOrSignal, MyBitmapWidget::KeysScrollOrSignal);

    connect(m_bitmapView, &MyBitmapView::lockZoomRequested, this, &MyView::onLockZoomRequested);
    connect(m_bitmapView, &MyBitmapView::mouseWheel, this, &MyView::mouseWheel);
    connect(m_bitmapView, &MyBitmapView::doubleClicked, this, &MyView::doubleClicked);
    connect(m_bitmapView, &MyBitmapView::middleClicked, this, &MyView::middleClicked);
    connect(m_bitmapView, &MyBitmapView::buttonClicked, this, &MyView::buttonClicked);
    connect(m_bitmapView, &MyBitmapView::enterKeyPressed, this, &MyView::enterKeyPressed);
    connect(m_bitmapWidget, &MyBitmapWidget::leftKeyPressed, this, &MyView::leftKeyPressed);
    connect(m_bitmapWidget, &MyBitmapWidget::rightKeyPressed, this, &MyView::rightKeyPressed);
    connect(m_bitmapWidget, &MyBitmapWidget::upKeyPressed, this, &MyView::upKeyPressed);
    connect(m_bitmapWidget, &MyBitmapWidget::downKeyPressed, this, &MyView::downKeyPressed);
    connect(m_loader, &BitmapLoadThread::loaded, this, &MyView::onLoaded);
}

bool MyView::set(const QString& path, bool inBackground, bool force, bool keepSelection)
{
    // If A is shown while B loads, asking for A again cancels B. If A's own full-size load is
    // still running, it goes on.
    if (!force && path == m_filename) {
        if (m_loadingFilename != path)
            stopThread();  // otherwise a file requested meanwhile would replace it
        return false;
    }
    // Taken now because showing the new file clears the view.
    m_keptSelection = keepSelection ? m_bitmapView->selection() : QRect();
    if (isPlayerSidecar(path) || (m_usePreview && showQuickPreview(path)))
        return true;
    if (!inBackground)
        return loadDirectly(path);
    // The set size is used only if it fits the panel both ways: 160x120 in 800x600 is taken, while
    // 1000x500 gives way to 800x600.
    const QSize preview = settings().prevSize;
    startLoader(path, preview.width() > 0 && preview.boundedTo(size()) == preview ? preview : size());
    return true;
}

bool MyView::showQuickPreview(const QString& path)
{
    const QSize wanted = settings().prevSize;
    if (!BitmapLoadThread::gainsByPreview(path, wanted))
        return false;
    Bitmap picture;
    TvkFileInfo info;
    // A nonzero result is a failure; set() then goes on to the usual ways of loading.
    if (picture.load(path, BitmapLoadThread::loadParams(path, wanted), &info))
        return false;
    showPicture(path, picture, info);
    // Paints at once instead of waiting for the event loop.
    m_bitmapView->repaint();
    // Size 0x0 requests no preview, as a small picture is already on show.
    startLoader(path, {0, 0});
    return true;
}

void MyView::startLoader(const QString& path, const QSize& previewSize)
{
    m_loadingFilename = path;
    m_loader->setFilename(path, previewSize.width(), previewSize.height());
}

void MyView::onLoaded(const QString& path, bool isLoaded, bool isFull)
{
    // A result can still arrive after stopThread() or a newer request, and must not replace what
    // is shown now.
    if (path != m_loadingFilename || path != m_loader->filename())
        return;
    if (!isLoaded) {
        // The direct way also handles texts. It emits the signal itself on success, so only
        // failure is reported here.
        if (!loadDirectly(path))
            emit loaded(path, false);
        return;
    }
    // After a mere preview the name stays, or the full picture that follows would be dropped
    // above.
    if (isFull)
        m_loadingFilename.clear();
    Bitmap picture;
    TvkFileInfo info;
    m_loader->get(picture, info);
    showPicture(path, picture, info);
}

bool MyView::set(const QFileInfo& file)
{
    return file.filePath() != m_filename && loadDirectly(file.filePath());
}

bool MyView::loadDirectly(const QString& path)
{
    // Comes first so that no late result replaces this file. The PDF check precedes beginPicture
    // so that the current picture stays if support is missing.
    stopThread();
    if (!checkPDF(path))
        return false;
    beginPicture(path);
    // An icon that fails its special way still gets the ordinary load, as the extension may not
    // match the content.
    const bool isPicture =
        (hasIconExtension(path) && loadIcon(path)) || m_bitmapView->load(path, TvkLoadParams(path, -1));
    if (isPicture)
        finishPicture();
    else if (!showText(path))
        return false;
    emit loaded(path, true);
    return true;
}

bool MyView::loadIcon(const QString& path)
{
    if (!settings().iconSnapshot)
        return loadBestIcon(path);
    TvkFileInfo info;
    return TVK::loadInfo(path, &info, true) && loadSnapshot(path, info);
}

bool MyView::loadBestIcon(const QString& path)
{
    TvkLoadParams params(path, -1);
    params.ImageWanted = TVK::getBestIcon(path);
    // No suitable picture was found; loadDirectly then tries the ordinary load.
    if (params.ImageWanted < 0)
        return false;
    // Needed when snapshotOnOff calls this, since it doesn't go through clean().
    m_snapshot = false;
    return m_bitmapView->load(path, params);
}

bool MyView::showText(const QString& path)
{
    const int mostCharacters = 16 << 20;  // a log of gigabytes would take all memory
    clean();
    QFile file(path);
    const bool isText =
        MySingleton<FileFormat>::instance().isFormat(path, KindText) && file.open(QIODevice::ReadOnly);
    if (isText)
        m_textEdit->setPlainText(QTextStream(&file).read(mostCharacters));
    // If it is no text, the emptied bitmap page is shown.
    showPage(isText ? static_cast<QWidget*>(m_textEdit) : m_bitmapWidget);
    return isText;
}

bool MyView::set(const QString& path, const Bitmap& picture, const TvkFileInfo& info, bool keepSelection)
{
    if (keepSelection)
        m_keptSelection = m_bitmapView->selection();
    stopThread();
    return showPicture(path, Bitmap(picture), info);  // a copy: it may be the current picture
}

bool MyView::showPicture(const QString& path, const Bitmap& picture, const TvkFileInfo& info)
{
    beginPicture(path);
    if (picture.isNull())
        return false;
    m_bitmapView->set(path, picture, info);
    // The picture set above remains if the sheet can't be made.
    if (isIconFormat(info.Format) && settings().iconSnapshot)
        loadSnapshot(path, info);
    finishPicture();
    emit loaded(path, true);
    return true;
}

void MyView::beginPicture(const QString& path)
{
    clean();
    m_filename = path;
    // A locked zoom carries over from picture to picture.
    if (!m_lockZoom)
        m_bitmapView->setFit(m_fit);
}

void MyView::finishPicture()
{
    showPage(m_bitmapWidget);
    if (m_resetXY)
        m_bitmapWidget->setPos(0, 0);
    if (m_keptSelection.isValid())
        m_bitmapView->setSelection(m_keptSelection);
    // A reduced preview has another scale, so the selection is kept for the full picture to come.
    if (m_bitmapView->displayScale() == 1)
        m_keptSelection = {};
}

bool MyView::loadSnapshot(const QString& path, const TvkFileInfo& info)
{
    const Bitmap sheet = makeIconSheet(path, info.Format);
    if (sheet.isNull())
        return false;
    TvkFileInfo sheetInfo = info;
    // The info must describe the sheet, not one picture of the file, so index, comment and
    // metadata are dropped.
    sheetInfo.describe(*sheet.bitmap());
    sheetInfo.NumberOfImages = 1;
    sheetInfo.ImageIndex = sheetInfo.CommentLength = 0;
    tvkMemoryFree(std::exchange(sheetInfo.Comment, nullptr));
    tvkFreeMetadata(&sheetInfo.Metadata);
    // Repeated here for callers that skip beginPicture, such as snapshotOnOff.
    if (!m_lockZoom)
        m_bitmapView->setFit(m_fit);
    m_bitmapView->set(path, sheet, sheetInfo);
    m_snapshot = true;
    showPage(m_bitmapWidget);
    return true;
}

void MyView::snapshotOnOff()
{
    if (isIcon() && m_snapshot)
        loadBestIcon(m_filename);
    else if (isIcon())
        loadSnapshot(m_filename, m_bitmapView->bitmapInfo());
}

void MyView::showPage(QWidget* page)
{
    setCurrentWidget(page);
    // Focus given to this panel goes to the visible page, which handles the keys.
    setFocusProxy(page);
}

void MyView::clean()
{
    // Leaves the loader alone: onLoaded gets here while showing a preview, and the full picture is
    // still to come.
    m_bitmapView->clear(true);
    m_textEdit->clear();
    m_filename.clear();
    m_snapshot = false;
}

void MyView::clear()
{
    stopThread();
    clean();
    showPage(m_bitmapWidget);
}

void MyView::stopThread()
{
    // With the name emptied, onLoaded ignores a result that is already on its way.
    m_loadingFilename.clear();
    m_loader->stop();
}

void MyView::wait()
{
    m_loader->waitAndStop();
}

bool MyView::checkPDF(const QString& path)
{
    if (TVK::checkPDF(path))
        return true;
    QString text =
        tr("For viewing and converting PDF/PS/EPS/AI files, Quandril requires Ghostscript %1 to be "
           "installed on your system.")
            .arg("64 bits");
    if (*Address::ghostscriptHelp)
        text += "<br><br>" + tr("Please visit the Pexolt %1 for more information.")
                                 .arg(QString("<a href=\"%1\">wiki</a>").arg(Address::ghostscriptHelp));
    DlgAsk::show(this, text, DlgAsk::MissingGhostscript, DlgAsk::Ok);
    return false;
}

void MyView::setScrollBarValue(int singleStep)
{
    m_bitmapWidget->scrollBar(Qt::Horizontal)->setSingleStep(singleStep);
    m_bitmapWidget->scrollBar(Qt::Vertical)->setSingleStep(singleStep);
}

bool MyView::isOk() const
{
    return currentWidget() == m_textEdit || isBitmap();
}

bool MyView::isIcon() const
{
    return isBitmap() && isIconFormat(m_bitmapView->bitmapInfo().Format);
}

void MyView::setFit(int fit)
{
    const bool isKnown = fit >= MyBitmapView::NoFit && fit <= MyBitmapView::FixedZoom;
    // A number outside the enum's range becomes BestFit, so the cast yields only known flags.
    m_fit = isKnown ? MyBitmapView::FitFlag(fit) : MyBitmapView::BestFit;
    m_bitmapView->setFit(m_fit);
}

void MyView::toggleLockZoom()
{
    m_lockZoom = !m_lockZoom;
    // m_fit is left as it was, so once unlocked the next picture uses it again.
    m_bitmapView->setFit(MyBitmapView::NoFit);
}

void MyView::onLockZoomRequested()
{
    m_lockZoom = true;
}

void MyView::toggleUseAlphaChannel()
{
    // From a single channel, such as red, this leads to RGBA rather than RGB.
    m_bitmapView->setChannel(useAlpha() ? BitmapDisplay::TypeRGB : BitmapDisplay::TypeRGBA);
}

void MyView::toggleChannel(BitmapDisplay::Type channel)
{
    // Choosing the same channel twice returns to RGBA: red, then red again, shows the whole
    // picture.
    m_bitmapView->setChannel(channelViewed() == channel ? BitmapDisplay::TypeRGBA : channel);
}
