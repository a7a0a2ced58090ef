#include "app/view/image/picturepainter.h"

#include <QPainter>

#include "libtvk/ops/frame/rows.h"

void PicturePainter::setPicture(const BitmapLevels& picture)
{
    m_levels = picture;
    m_cachedPart = {};
    m_cache = {};
}

bool PicturePainter::isTransparent() const
{
    return !bitmap().isNull() && tvkIsTransparent(*bitmap().bitmap());
}

BitmapDisplay& PicturePainter::changeDisplay()
{
    m_cachedPart = {};
    return m_display;
}

void PicturePainter::draw(QPainter& painter, const QPoint& corner, const QRect& part, const QSize& zoomed,
                          bool isSmooth)
{
    if (part.isEmpty())
        return;
    const QPaintDevice& device = *painter.device();
    const double ratio = device.devicePixelRatioF();
    if (zoomed != m_zoomed || isSmooth != m_isSmooth || !m_cachedPart.contains(part)) {
        m_zoomed = zoomed;
        m_isSmooth = isSmooth;
        render(part, QSize(device.width(), device.height()) * ratio);
    }
    painter.save();
    painter.scale(1 / ratio, 1 / ratio);
    painter.drawImage(corner + part.topLeft(), m_cache, part.translated(-m_cachedPart.topLeft()));
    painter.restore();
}

void PicturePainter::render(const QRect& part, const QSize& largestPart)
{
    // Fresh memory costs as much as the scaling, so the cache is reused, and filled in strips.
    const int stripHeight = 64;
    const QImage::Format format =
        isTransparent() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    if (m_cache.width() < part.width() || m_cache.height() < part.height())
        m_cache = QImage(part.size().expandedTo(largestPart), format);
    m_cachedPart = m_cache.isNull() ? QRect() : part;
    if (m_cache.isNull())
        return;

    QPainter painter(&m_cache);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    for (int y = 0; y < part.height(); y += stripHeight) {
        const QRect strip = QRect(part.x(), part.y() + y, part.width(), stripHeight) & part;
        const QImage image = scaled(strip);
        if (image.isNull())
            painter.fillRect(QRect(QPoint(0, y), strip.size()), Qt::black);
        else
            painter.drawImage(0, y, image);
    }
}

QImage PicturePainter::scaled(const QRect& part) const
{
    if (m_zoomed == bitmap().size())
        return m_display.qCopy(bitmap(), part.x(), part.y(), part.width(), part.height());

    // Scaled palettes have true colours and alpha, but are to look as they do at full size.
    BitmapDisplay display = m_display;
    if (!(bitmap().type() & tvkTrueColourTypes)) {
        const bool hasAlpha = bitmap().tvkColorMap() && bitmap().tvkColorMap()[tvkColorMapHasAlpha];
        display.setType(hasAlpha || display.useTransparentIndex() ? BitmapDisplay::TypeRGBA
                                                                  : BitmapDisplay::TypeRGB);
    }
    // Until the levels are there, the nearest pixels stand in for averages over much of the picture.
    const bool isSlow = m_levels.needsReducing() && m_zoomed.width() < bitmap().width() / 2;
    const bool isEnlargedBits = bitmap().type() == tvkTypeBit && m_zoomed.width() > bitmap().width();
    const bool isSmooth = m_isSmooth && !isSlow && !isEnlargedBits;
    const auto scale = isSmooth ? BitmapDisplay::smoothScale : BitmapDisplay::copyScale;
    const Bitmap strip = scale(isSmooth ? m_levels.levelFor(m_zoomed) : bitmap(), part.x(), part.y(),
                               part.width(), part.height(), m_zoomed.width(), m_zoomed.height());
    return display.qCopy(strip, 0, 0, part.width(), part.height());
}
