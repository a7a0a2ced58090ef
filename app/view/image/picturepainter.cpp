/*
 * Scales the visible part of a picture into a cache image and paints from there. draw() renders
 * again only if the zoomed size, the smoothing or the needed part is no longer covered; otherwise
 * a repaint is a plain copy. setPicture() and changeDisplay() empty the cached part, which forces
 * the next draw() to render. Rendering picks a source level, scales it strip by strip and converts
 * each strip with the display settings.
 */
#include "app/view/image/picturepainter.h"

#include <QPainter>

#include "app/core/bridge/scaledrows.h"
#include "libtvk/ops/frame/rows.h"

void PicturePainter::setPicture(const BitmapLevels& picture)
{
    m_levels = picture;
    m_cachedPart = {};
    // The image goes too, because its format depends on whether the picture is transparent, and
    // render() keeps an existing image that is large enough.
    m_cache = {};
}

bool PicturePainter::isTransparent() const
{
    return !bitmap().isNull() && tvkIsTransparent(*bitmap().bitmap());
}

BitmapDisplay& PicturePainter::changeDisplay()
{
    // Only the content becomes invalid; the image memory is used again. Make changes through the
    // reference before the next draw(), as later ones would not empty the cache.
    m_cachedPart = {};
    return m_display;
}

void PicturePainter::draw(QPainter& painter, const QPoint& corner, const QRect& part, const QSize& zoomed,
                          bool isSmooth)
{
    if (part.isEmpty() || bitmap().bitsPerComponent() > 8)
        return;
    const QPaintDevice& device = *painter.device();
    const double ratio = device.devicePixelRatioF();
    if (zoomed != m_zoomed || isSmooth != m_isSmooth || !m_cachedPart.contains(part)) {
        m_zoomed = zoomed;
        m_isSmooth = isSmooth;
        // The whole device area is passed as the size to allocate, so that a growing part seldom
        // needs a new image.
        render(part, QSize(device.width(), device.height()) * ratio);
    }
    if (m_cachedPart.isNull())
        return;
    painter.save();
    // Cancels the device pixel ratio of the painter, because corner and part are in device pixels
    // already.
    painter.scale(1 / ratio, 1 / ratio);
    // The cache starts at the top left of the cached part: if that is at x 100 and the part starts
    // at 120, copying starts at column 20.
    painter.drawImage(corner + part.topLeft(), m_cache, part.translated(-m_cachedPart.topLeft()));
    painter.restore();
}

// Allocating costs more than scaling, so the cache image is reused and filled one small strip at a time.
void PicturePainter::render(const QRect& part, const QSize& largestPart)
{
    const int stripHeight = 64;
    const QImage::Format format =
        isTransparent() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    if (m_cache.width() < part.width() || m_cache.height() < part.height())
        m_cache = QImage(part.size().expandedTo(largestPart), format);
    const bool isSmooth = scalesSmoothly();
    const Bitmap& source = isSmooth ? m_levels.levelFor(m_zoomed) : bitmap();
    const Bitmap strip(part.width(), stripHeight, scaledType(*source.bitmap()));
    // If an allocation failed, the cached part stays null and draw() paints nothing.
    m_cachedPart = m_cache.isNull() || strip.isNull() ? QRect() : part;
    if (m_cachedPart.isNull())
        return;

    const BitmapDisplay display = displayForScaled();
    // The columns are the same for all strips, so they are worked out once, and only the rows
    // change in the loop.
    const ScaledAxis columns(source.width(), m_zoomed.width(), part.x(), part.width(), isSmooth);
    QPainter painter(&m_cache);
    // Replaces the old pixels together with their alpha. Blending would let the previous content
    // of the reused image show through.
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    for (int y = 0; y < part.height(); y += stripHeight) {
        const int height = std::min(stripHeight, part.height() - y);
        // At full size the pixels are converted straight from the picture with its own display
        // settings, without scaling.
        if (m_zoomed == bitmap().size()) {
            painter.drawImage(0, y, m_display.qCopy(bitmap(), part.x(), part.y() + y, part.width(), height));
            continue;
        }
        const ScaledAxis rows(source.height(), m_zoomed.height(), part.y() + y, height, isSmooth);
        scaleRows(*source.bitmap(), columns, rows, strip.bitmap());
        painter.drawImage(0, y, display.qCopy(strip, 0, 0, part.width(), height));
    }
}

// Until the reduced levels are ready, strong reductions use nearest-neighbour scaling for speed.
bool PicturePainter::scalesSmoothly() const
{
    const bool isSlow = m_levels.needsReducing() && m_zoomed.width() < bitmap().width() / 2;
    // Enlarged one-bit pictures keep their hard pixel edges.
    const bool isEnlargedBits = bitmap().type() == tvkTypeBit && m_zoomed.width() > bitmap().width();
    return m_isSmooth && !isSlow && !isEnlargedBits;
}

// Scaling turns a palette picture into true colour with alpha, but it must look as it does at full size.
BitmapDisplay PicturePainter::displayForScaled() const
{
    BitmapDisplay display = m_display;
    if (bitmap().type() & tvkTrueColourTypes)
        return display;
    const bool hasAlpha = bitmap().tvkColorMap() && bitmap().tvkColorMap()[tvkColorMapHasAlpha];
    // Alpha is kept only if the palette has it or a transparent index is in use; otherwise the
    // scaled picture is shown as opaque.
    const bool showsThrough = hasAlpha || (isTransparent() && display.useTransparentIndex());
    display.setType(showsThrough ? BitmapDisplay::TypeRGBA : BitmapDisplay::TypeRGB);
    return display;
}
