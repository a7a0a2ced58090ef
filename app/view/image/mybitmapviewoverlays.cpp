// MyBitmapView: the overlays (text, histogram, grid and navigator).
#include "app/meta/template/template.h"
#include "app/panels/widgets/tones/myhistogram.h"
#include "app/view/image/mybitmapview.h"
#include "app/view/overlays/infolabel.h"
#include "app/view/overlays/panwidget.h"

// Keeps the text label, histogram and navigator in step with the picture, and stores the grid for
// painting. Changes to the text end in updateText, which expands the template and then has
// moveHisto place the label. The navigator works both ways: moving its frame scrolls the view, and
// updateNavigator sends it the view's position. m_pan and m_histogram may be null, so methods test
// them before use.
void MyBitmapView::showText(bool show)
{
    setFlag(ShowText, show);
    updateText();
}

void MyBitmapView::setTemplateText(const QString& text)
{
    m_templateText = text;
    updateText();
}

void MyBitmapView::setTemplateText(const QString& text, const QColor& textColor, const QColor& backColor,
                                   int opacity, const QFont& font, int position, bool isRichText,
                                   TemplateInfo* provider)
{
    m_textPosition = position;
    // Takes ownership of the provider. Resetting to the object already held would delete it while
    // in use, and null keeps the current one.
    if (provider && provider != m_templateInfo.get())
        m_templateInfo.reset(provider);
    // Style and format come before the text, because updateText asks the label whether it is rich
    // text.
    m_infoLabel->setStyle(textColor, backColor, opacity, font);
    m_infoLabel->setRichText(isRichText);
    setTemplateText(text);
}

void MyBitmapView::updateText()
{
    QString text;
    if (hasPicture() && !m_templateText.isEmpty()) {
        TemplateData data(m_fileName, tvkBitmap());
        data.source = &m_fileInfo;
        data.zoom = float(m_zoom);
        if (m_infoLabel->isRichText())
            data.flags |= templateEscapeTags;
        if (m_templateInfo)
            m_templateInfo->fill(data);
        TemplateGetString(m_templateText, text, m_fileName, {}, data);
    }
    m_infoLabel->setText(text);
    m_infoLabel->setVisible(m_flags & ShowText && !text.isEmpty());
    moveHisto();
}

// Replaces any existing histogram. The hidden state and default look below apply only if the saved
// state cannot be restored.
void MyBitmapView::restoreHistogramState(const QByteArray& state)
{
    delete m_histogram;
    m_histogram = new MyHistogram(this);
    m_histogram->isClosable = true;
    m_histogram->resize(2 * m_histogram->spacing() + QSize(256, 128));
    m_histogram->setPicture(tvkBitmap());
    if (m_histogram->restoreState(state))
        return;
    m_histogram->hide();
    m_histogram->move(0, 4);
    m_histogram->setOpacity(128);
    m_histogram->setIsRounded(true);
}

QByteArray MyBitmapView::saveHistogramState() const
{
    return m_histogram ? m_histogram->saveState() : QByteArray();
}

void MyBitmapView::setUseHisto(bool use)
{
    if (!m_histogram)
        restoreHistogramState({});
    m_histogram->setVisible(use);
}

bool MyBitmapView::useHisto() const
{
    // isHidden() rather than isVisible(), so the answer is also right while the window itself is
    // not shown.
    return m_histogram && !m_histogram->isHidden();
}

void MyBitmapView::moveHisto()
{
    if (m_histogram)
        m_histogram->updatePosition();
    // Positions 0 to 8 are the cells of a 3 x 3 grid, row by row. Any other value leaves the label
    // where it is.
    if (m_textPosition < 0 || m_textPosition > 8)
        return;
    // Position 5 is column 2, row 1. A label of 100 x 40 in a view of 800 x 600 goes to 800 - 100
    // = 700 and 300 - 20 = 280.
    const auto place = [](int third, int room, int size) { return room * third / 2 - size * third / 2; };
    m_infoLabel->move(place(m_textPosition % 3, width(), m_infoLabel->width()),
                      place(m_textPosition / 3, height(), m_infoLabel->height()));
}

void MyBitmapView::setShowGrid(bool show)
{
    m_showGrid = show;
    update();
}

void MyBitmapView::setGrid(const GridSettings& grid)
{
    m_grid = grid;
    update();
}

void MyBitmapView::setUsePan(bool use)
{
    // Without this a second call would create another navigator and lose the first.
    if (use == usePan())
        return;
    if (!use) {
        m_pan->hide();
        // Deferred, so that this may be called while the navigator is still handling an event.
        m_pan->deleteLater();
        m_pan = nullptr;
        return;
    }
    m_pan = new PanWidget(this);
    m_pan->setMinimumSize(90, 60);
    if (m_panSize.isValid())
        m_pan->setSize(m_panSize);
    connect(m_pan, &PanWidget::selectionMoved, this, &MyBitmapView::onPanSelectionMoved);
    // Queued, so that the new image is set after the navigator has finished resizing.
    connect(m_pan, &PanWidget::bitmapAreaResized, this, &MyBitmapView::onPanBitmapAreaResized,
            Qt::QueuedConnection);
    onPanBitmapAreaResized();
}

bool MyBitmapView::usePan() const
{
    return m_pan;
}

void MyBitmapView::setPanSize(const QSize& size)
{
    m_panSize = size.isEmpty() ? PanWidget::defaultSize : size;
    if (m_pan)
        m_pan->setSize(m_panSize);
    onPanBitmapAreaResized();
}

QSize MyBitmapView::panSize() const
{
    return m_pan ? m_pan->size() : m_panSize;
}

void MyBitmapView::onPanSelectionMoved(const QRect& visible)
{
    scrollTo(visible.topLeft());
}

void MyBitmapView::onPanBitmapAreaResized()
{
    if (m_pan)
        m_pan->setImage(bitmap());
    updateNavigator();
}

void MyBitmapView::updateNavigator()
{
    if (!m_pan || !hasPicture() || m_mouseMode == Selecting)
        return;
    // An axis with nothing to scroll is passed as -1 instead of a position.
    const QPoint corner(m_maxPosition.x() > 0 ? m_position.x() : -1,
                        m_maxPosition.y() > 0 ? m_position.y() : -1);
    m_pan->setZoomedSize(m_zoomedSize);
    m_pan->setSelection({corner, size()});
}
