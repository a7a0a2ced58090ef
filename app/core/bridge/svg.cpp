/*
 * Loads an SVG document as a bitmap by painting it into a QImage and converting that, or reads
 * just its size without rendering. Both ways reject a document with an empty size and fill the
 * information through describe().
 */
#include "app/core/bridge/svg.h"

#include <QFileInfo>
#include <QPainter>
#include <QSvgRenderer>

#include "app/core/bridge/qtimage.h"
#include "libtvk/api/formats.h"
#include "libtvk/core/bitmap/memory.h"

namespace {

// The tile is two by two squares with grey on one diagonal, so the brush can repeat it without a
// seam.
QBrush checkers()
{
    const int side = 32;
    const QColor grey(240, 240, 240);
    QImage tile(2 * side, 2 * side, QImage::Format_RGB32);
    tile.fill(Qt::white);
    QPainter painter(&tile);
    painter.fillRect(0, 0, side, side, grey);
    painter.fillRect(side, side, side, side, grey);
    return QBrush(tile);
}

void describe(const QString& path, const QSize& size, TVK_FILEINFO* info)
{
    *info = {};
    info->FileSize = QFileInfo(path).size();
    info->Format = int16_t(tvkFormatGetIndex("svg"));
    info->Width = size.width();
    info->Height = size.height();
    info->BitsPerComponent = 8;
    info->ComponentsPerPixel = 3;
    info->NumberOfImages = 1;
    info->PictureFlags = tvkPictureFiner;
}

}  // namespace

namespace TVK {

bool loadSvg(const QString& path, TVK_BITMAP& bitmap, TVK_FILEINFO* info, int checkerboard)
{
    QSvgRenderer document(path);
    const QSize size = document.defaultSize();
    // The size is also empty when the document could not be loaded. The product is taken in 64
    // bits because it may overflow an int, and the limit is divided by the four bytes of a pixel.
    if (size.isEmpty() || qint64(size.width()) * size.height() > tvkMemoryLimit / 4)
        return false;
    QImage image(size, QImage::Format_ARGB32);
    if (image.isNull())
        return false;
    // A new QImage has undefined pixels, and the document need not cover them all.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    if (checkerboard)
        painter.fillRect(image.rect(), checkers());
    document.render(&painter);
    painter.end();

    if (!fromQImage(image, bitmap))
        return false;
    if (info)
        describe(path, size, info);
    return true;
}

bool loadSvgInfo(const QString& path, TVK_FILEINFO* info)
{
    const QSize size = QSvgRenderer(path).defaultSize();
    if (size.isEmpty())
        return false;
    describe(path, size, info);
    return true;
}

}  // namespace TVK
