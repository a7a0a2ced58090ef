/*
 * Manages what the picture view shows: pages loaded from files, pictures passed in by the owner,
 * edits and display options. The load() functions clear the view and then go through loadPage() to
 * set(), which stores the file data. Page turning calls loadPage() directly, so a page that fails
 * to load leaves the current one on show. A new picture passes through setPicture(), which updates
 * histogram and painter and starts the background reduction of a large one; init() then refreshes
 * overlays and layout. Edits take the same two steps in showChanged().
 */
#include "app/view/image/mybitmapview.h"

#include "app/core/background.h"
#include "app/core/bridge/loadpicture.h"
#include "app/panels/widgets/tones/myhistogram.h"
#include "app/view/image/mybitmapwidget.h"
#include "app/view/overlays/infolabel.h"
#include "app/view/overlays/panwidget.h"

namespace {

// The factor by which the picture is smaller than the size in info; 1 if there is no common factor.
int displayScaleOf(const Bitmap& picture, const TVK_FILEINFO& info)
{
    const QSize size = picture.size(), file(info.Width, info.Height);
    if (size == file || size == file.transposed() || size.isEmpty())
        return 1;
    // Rounds to the nearest factor: a 1500 x 1000 picture of a 6001 x 4000 file gives (6001 + 750)
    // / 1500 = 4 and (4000 + 500) / 1000 = 4, so the scale is 4.
    const qint64 across = (qint64(file.width()) + size.width() / 2) / size.width();
    const qint64 down = (qint64(file.height()) + size.height() / 2) / size.height();
    // pictureSize() multiplies the sides by the factor, and the result has to fit an int.
    const bool isTooLarge = across * std::max(size.width(), size.height()) > INT_MAX;
    return across >= 1 && across == down && !isTooLarge ? int(across) : 1;
}

}  // namespace

MyBitmapView::MyBitmapView(QWidget* parent)
    : QWidget(parent), m_infoLabel(new InfoLabel(this)), m_sizeLabel(new InfoLabel(this))
{
    setMouseTracking(true);
    // Qt no longer erases the background, so paintEvent() has to cover the whole area.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setCheckerBoard(Qt::white, QColor(240, 240, 240), 8);
    setZoomRelative(1.414213562);
    m_infoLabel->setRichText(true);
    m_sizeLabel->setStyleSheet(
        "QLabel { padding: 4px 4px 4px 4px; border-radius: 5px; border: 1px solid #90666666; "
        "background: #90303030; color: white;}");
}

MyBitmapView::~MyBitmapView() = default;

void MyBitmapView::clear(bool repaint)
{
    // m_fileName, m_fileInfo and the page numbers stay as they are: reload() passes the first two
    // to set() by reference, and set() reads them after this call.
    setPicture({});
    m_zoomedSize = m_viewSize = {0, 0};
    m_maxPosition = {};
    m_mouseMode = Idle;
    m_sizeLabel->hide();
    dropSelection();
    if (m_pan)
        m_pan->hide();
    if (repaint)
        init();
}

bool MyBitmapView::load(const QFileInfo& file, const TvkLoadParams& params)
{
    clear(true);
    TvkLoadParams upright(params);
    upright.resetOrientation = true;
    return loadPage(file, upright);
}

bool MyBitmapView::load(const QFileInfo& file, const TVKLoadSettings& settings, unsigned page)
{
    clear(true);
    TvkLoadParams params(file.filePath(), settings, true);
    params.ImageWanted = int(page);
    return loadPage(file, params);
}

bool MyBitmapView::load(const QString& path, const TVKLoadSettings& settings, unsigned page)
{
    return load(QFileInfo(path), settings, page);
}

// Changes nothing on failure.
bool MyBitmapView::loadPage(const QFileInfo& file, const TvkLoadParams& params)
{
    Bitmap picture;
    TvkFileInfo info;
    if (picture.load(file.canonicalFilePath(), params, &info, unsigned(params.ImageWanted)))
        return false;
    info.ImageIndex = params.ImageWanted;
    set(file, picture, info);
    emit imageLoaded(m_imageIndex);
    return true;
}

void MyBitmapView::turnToPage(int page)
{
    // A count of 0 still allows page 0. Steps past either end are ignored and don't wrap round.
    if (!hasPicture() || page < 0 || page >= std::max(m_imagesCount, 1))
        return;
    TvkLoadParams params(m_fileName, -1);
    params.ImageWanted = page;
    loadPage(QFileInfo(m_fileName), params);
}

void MyBitmapView::previousPage()
{
    turnToPage(m_imageIndex - 1);
}

void MyBitmapView::nextPage()
{
    turnToPage(m_imageIndex + 1);
}

void MyBitmapView::firstPage()
{
    turnToPage(0);
}

void MyBitmapView::lastPage()
{
    turnToPage(m_imagesCount - 1);
}

void MyBitmapView::set(const QFileInfo& file, const Bitmap& picture, const TvkFileInfo& info)
{
    set(file.filePath(), picture, info);
}

void MyBitmapView::set(const QString& path, const Bitmap& picture, const TvkFileInfo& info)
{
    set(path, BitmapLevels(Bitmap(picture, &info)), info);
}

void MyBitmapView::set(const QString& path, const BitmapLevels& picture, const TvkFileInfo& info)
{
    const BitmapLevels next = picture;  // a copy: it may refer to the current picture
    // No repaint in between: hiding the scroll bars would lose a scroll position at the far edges.
    clear(next.picture().isNull());
    if (next.picture().isNull())
        return;
    m_fileName = path;
    // Copied first, because info is m_fileInfo itself when reload() calls.
    m_fileInfo = TvkFileInfo(info);
    m_imageIndex = m_fileInfo.ImageIndex;
    m_imagesCount = m_fileInfo.NumberOfImages;
    m_displayScale = displayScaleOf(next.picture(), m_fileInfo);
    setPicture(next);
    init();
}

void MyBitmapView::reload()
{
    set(m_fileName, m_painter.levels(), m_fileInfo);
}

// Only one background reduction runs at a time, however quickly the pictures change.
void MyBitmapView::setPicture(const BitmapLevels& picture)
{
    // The histogram borrows the picture, so it has to get the new one before the painter gives up
    // the old. Up to that point bitmap() is still the old picture.
    if (m_histogram && !(picture.picture() == bitmap()))
        m_histogram->setPicture(picture.picture().bitmap());
    m_painter.setPicture(picture);
    // The flag is set only if a reduction is needed. If one is already running, the callback below
    // takes care of the picture that is current by then.
    if (!picture.needsReducing() || std::exchange(m_isReducing, true))
        return;
    inBackground(
        this, [whole = bitmap()] { return BitmapLevels::reduce(whole); },
        [this](const BitmapLevels& reduced) {
            // Reset first, or the setPicture() below couldn't start another reduction.
            m_isReducing = false;
            // If picture B replaced A while A was being reduced, A's result is dropped and B is
            // set again, which starts B's own reduction if it is large. The levels are copied
            // because setPicture() would otherwise get a reference into the painter it changes.
            setPicture(reduced.picture() == bitmap() ? reduced : BitmapLevels(m_painter.levels()));
            update();
        });
}

// Updates the view after the picture was set, cleared or changed.
void MyBitmapView::init()
{
    if (m_pan)
        m_pan->setImage(bitmap());
    updateText();
    updateView();
    moveHisto();
    if (hasPicture())
        emit channelChanged();
}

void MyBitmapView::fillBitmapInfo()
{
    // A page count above 0 marks the info as filled, so a second call does nothing.
    if (!hasPicture() || m_fileInfo.NumberOfImages > 0)
        return;
    m_fileInfo.describe(*tvkBitmap());
    m_fileInfo.NumberOfImages = 1;
}

void MyBitmapView::updateFileInfo()
{
    TvkFileInfo info;
    if (!hasPicture() || !TVK::loadInfo(m_fileName, &info, true, m_imageIndex))
        return;
    TVK_BITMAP* const record = tvkBitmap();
    // The bitmap takes over the new comment and metadata. The old ones are freed, and the pointers
    // in info are cleared so that m_fileInfo doesn't refer to them too.
    tvkMemoryFree(std::exchange(record->Comment, std::exchange(info.Comment, nullptr)));
    tvkFreeMetadata(&record->Metadata);
    record->Metadata = std::exchange(info.Metadata, nullptr);
    info.CommentLength = 0;
    m_fileInfo = info;
}

bool MyBitmapView::applyProcess(const BitmapProcessBase& process)
{
    // A process can bring its own source, which then replaces the shown picture as input.
    const Bitmap source = process.bitmap.isNull() ? bitmap() : process.bitmap;
    const Bitmap result = source.isNull() ? source : process.apply(source, m_selection);
    if (result.isNull())
        return false;
    // An unchanged picture counts as success, but imageChanged() is not emitted.
    if (result == bitmap())
        return true;
    if (result.size() != imageSize())
        dropSelection();
    showChanged(result);
    return true;
}

void MyBitmapView::applyProcess(const BitmapProcessBase2& process)
{
    const Bitmap own = bitmap().copy();  // others may share the pixels
    if (own.isNull())
        return;
    process.process(own.bitmap());
    dropSelection();
    showChanged(own);
}

void MyBitmapView::showChanged(const Bitmap& picture)
{
    // Starts without reduced copies, since the old ones show the old pixels. describe() comes
    // after this because tvkBitmap() returns what the painter holds.
    setPicture(BitmapLevels(picture));
    m_fileInfo.describe(*tvkBitmap());
    m_selectionAngle = 0;
    init();
    emit imageChanged();
}

void MyBitmapView::setColorMap(const Bitmap::ColorMap& colors)
{
    // Others may share the pixels, so the colours are changed in a copy.
    Bitmap own = bitmap().copy();
    if (own.isNull())
        return;
    own.setColorMap(colors);
    setPicture(BitmapLevels(own));
    init();
}

void MyBitmapView::setFlags(unsigned flags)
{
    m_flags = flags;
    if (!(flags & AllowSelection))
        dropSelection();
    updateText();
    update();
}

void MyBitmapView::setFlag(unsigned flag, bool isOn)
{
    // Unlike setFlags(), this neither drops the selection nor updates the text.
    m_flags = isOn ? m_flags | flag : m_flags & ~flag;
    update();
}

void MyBitmapView::setGamma(double gamma)
{
    m_painter.changeDisplay().setGamma(gamma);
    update();
}

void MyBitmapView::setChannel(BitmapDisplay::Type channel)
{
    m_painter.changeDisplay().setType(channel);
    update();
    emit channelChanged();
}

void MyBitmapView::setUseTransparentIndex(bool use)
{
    m_painter.changeDisplay().setUseTransparentIndex(use);
    update();
    emit channelChanged();
}

void MyBitmapView::setHighZoomQuality(bool whenReduced, bool whenEnlarged)
{
    setFlag(SmoothReduced, whenReduced);
    setFlag(SmoothEnlarged, whenEnlarged);
}

void MyBitmapView::toggleUseSmooth()
{
    // Both bits get the inverse of SmoothReduced: 0x40 alone becomes 0x60, and 0x20 alone becomes
    // 0.
    setFlag(SmoothReduced | SmoothEnlarged, !(m_flags & SmoothReduced));
}

void MyBitmapView::setTiled(bool isTiled)
{
    m_tiled = isTiled;
    updateView();
}

MyBitmapWidget* MyBitmapView::host() const
{
    // Null unless the parent is a MyBitmapWidget; setHideScrollbar() then does nothing.
    return qobject_cast<MyBitmapWidget*>(parentWidget());
}

void MyBitmapView::setHideScrollbar(bool hide)
{
    if (host())
        host()->setHideScrollbar(hide);
}
