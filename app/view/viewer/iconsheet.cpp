/*
 * Paints the pictures of an icon file in one row, each above a rule and two caption lines for size
 * and depth. loadIcons collects the pictures and adds up the extent they need, makeIconSheet adds
 * room for the captions, and drawIcons repeats the same cell arithmetic, so spacing must change in
 * both places.
 */
#include "app/view/viewer/iconsheet.h"

#include <QCoreApplication>
#include <QPainter>

#include "app/core/bridge/bitmapdisplay.h"
#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/bridge/qtimage.h"

namespace {

const int leastCellWidth = 48, margin = 2;
const int widestSheet = 32767;  // the painting limit; a file may list thousands of pictures

struct Icon {
    int cellWidth() const { return std::max(image.width(), leastCellWidth); }

    QImage image;
    int depth;
};

// Sorted by colour depth, then by width, both descending.
std::vector<Icon> loadIcons(const QString& path, int format, QSize& extent)
{
    std::vector<Icon> icons;
    const TvkLoadParams params(QString(), format);
    // The count of 1 admits the first picture, whose info then supplies the real number.
    for (int index = 0, count = 1; index < count; ++index) {
        Bitmap picture;
        TvkFileInfo info;
        if (picture.load(path, params, &info, unsigned(index)))
            continue;
        count = info.NumberOfImages;
        const Icon icon = {BitmapDisplay().qCopy(picture, 0, 0, picture.width(), picture.height()),
                           info.BitsPerComponent * info.ComponentsPerPixel};
        // A 16 pixel wide icon takes 48 + 2 * 2 = 52 pixels, so 630 of them fit into 32767.
        if (extent.width() + icon.cellWidth() + 2 * margin > widestSheet)
            break;
        extent = {extent.width() + icon.cellWidth() + 2 * margin,
                  std::max(extent.height(), picture.height())};
        icons.push_back(icon);
    }
    // At 32 bits a width of 256 comes before 48, and both before any 8-bit picture. Equal ones
    // keep the file's order.
    std::stable_sort(icons.begin(), icons.end(), [](const Icon& a, const Icon& b) {
        return std::pair(a.depth, a.image.width()) > std::pair(b.depth, b.image.width());
    });
    return icons;
}

// The default font, made smaller when the narrowest cell would cut its captions.
QFont captionFont()
{
    QFont font;
    const int widest = QFontMetrics(font).horizontalAdvance("RGB/A ");
    // An advance of 60 at 15 pixels gives 15 * 48 / 60 = 12. QFontInfo is asked because a font set
    // in points has no pixel size of its own.
    if (widest > leastCellWidth)
        font.setPixelSize(QFontInfo(font).pixelSize() * leastCellWidth / widest);
    return font;
}

void drawIcons(QImage& sheet, const std::vector<Icon>& icons, int lineHeight)
{
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setFont(captionFont());
    // With a tallest picture of 256 and lines of 15, the sheet is 294 high: captions start at 264,
    // the rule is at 262 and that picture begins at 4.
    const int captions = sheet.height() - 2 * lineHeight;
    int x = margin;
    for (const Icon& icon : icons) {
        const QImage& image = icon.image;
        const QRect line(x, captions, icon.cellWidth(), lineHeight);
        painter.drawImage(x + (line.width() - image.width()) / 2, captions - 2 * margin - image.height(),
                          image);
        painter.drawLine(x, captions - margin, x + line.width(), captions - margin);
        painter.drawText(line, Qt::AlignHCenter, QString("%1x%2").arg(image.width()).arg(image.height()));
        painter.drawText(
            line.translated(0, lineHeight), Qt::AlignHCenter,
            icon.depth < 32 ? QString::number(icon.depth) : QCoreApplication::translate("MyView", "RGB/A"));
        x += line.width() + 2 * margin;
    }
}

}  // namespace

Bitmap makeIconSheet(const QString& path, int format)
{
    QSize extent(0, 0);
    const std::vector<Icon> icons = loadIcons(path, format, extent);
    const int lineHeight = QFontMetrics(captionFont()).height();
    // Without icons the width is 0, which makes a null image.
    QImage sheet(extent + QSize(0, 2 * lineHeight + 4 * margin), QImage::Format_RGB32);
    if (sheet.isNull())
        return {};
    drawIcons(sheet, icons, lineHeight);
    TVK_BITMAP record;
    return TVK::fromQImage(sheet, record) ? Bitmap(&record) : Bitmap();
}
