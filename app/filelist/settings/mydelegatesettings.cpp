/*
 * Paints thumbnails with their decorations, the small marks for metadata, tags, ratings and
 * labels, and picks the colours of text lines. On the main path, drawThumbnail() fits and centres
 * the picture, paints from the shadow upwards, and then leaves the marks to displayIconInfo() at
 * the lower right and displayExtraInfo() at the upper left. Rescaled pictures, shadows and
 * chequers are kept in the global QPixmapCache. It may drop entries at any time, so each lookup is
 * ready to draw again.
 */
#include "app/filelist/settings/mydelegatesettings.h"

#include <QPainter>
#include <QPixmapCache>
#include <QStyleOption>
#include <QWidget>

#include "app/filelist/delegates/itemappearance.h"
#include "app/filelist/items/itemdata.h"

namespace {

typedef ItemAppearance Look;

// Neighbouring icons start 13 pixels apart, which leaves a gap of one pixel.
const int iconStep = MyDelegateSettings::iconSize + 1;
// Ratings run from 0 to 5. For other values ratingIcon() returns a null icon.
const int ratingCount = 6;

// Label 1 is the first entry and label 9 the last; 0 means no label and has no entry.
const QRgb labelColours[] = {
    qRgb(207, 92, 92),  qRgb(247, 197, 5),   qRgb(134, 187, 0), qRgb(0, 133, 230),   qRgb(150, 100, 240),
    qRgb(229, 123, 13), qRgb(127, 127, 127), qRgb(10, 10, 10),  qRgb(250, 250, 250),
};

QIcon icon(const QString& name)
{
    return QIcon("ICONS:" + name + ".svg");
}

bool isLink(const ItemData& item)
{
    return item.file().isSymLink();
}

void drawColourLabel(QPainter* painter, const QRect& rect, int label)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(QColor(0, 0, 0, 96), 1));
    // The label must not exceed 9, the size of the table. Values below 1 give a translucent white
    // disc, which stands for an unset label.
    painter->setBrush(label > 0 ? QColor(labelColours[label - 1]) : QColor(255, 255, 255, 200));
    // The inset of half a pixel keeps the whole outline, one pixel wide, inside the rectangle.
    painter->drawEllipse(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5));
    painter->restore();
}

// Turns a colour chosen for a white background into a translucent tint that works on any background.
QColor tintOf(const QColor& colour)
{
    const int middle = 128, strength = 20;
    // Only hue and saturation are kept. Lightness becomes medium and opacity 20 of 255, about 8
    // percent. An invalid colour stays invalid, so that it still means the palette's.
    return colour.isValid() ? QColor::fromHsl(colour.hslHue(), colour.hslSaturation(), middle, strength)
                            : colour;
}

// Fits the picture into the area, but never enlarges it beyond its original size.
QSize shownSize(const ItemData& item, const QSize& area, qreal pixelRatio)
{
    const QSize image = item.getImage()->size();
    // The limit for a picture is its original size, not that of the thumbnail, so a small
    // thumbnail of a large picture may be enlarged to fill the area. Other images are limited to
    // their own size in device pixels.
    const QSize most =
        item.isPicture() ? QSize(item.picture()->width, item.picture()->height) : QSize(image / pixelRatio);
    // Integer division can reduce a side to nothing: a strip of 1000 x 2 in an area of 100 x 100
    // comes to 100 x 0, which is raised to 100 x 1.
    return image.scaled(area.boundedTo(most), Qt::KeepAspectRatio).expandedTo({1, 1});
}

// Cached, so that a thumbnail is not rescaled on every repaint.
QPixmap scaled(const QImage& image, const QSize& size)
{
    // The cacheKey() of an image changes when its contents do, so a new thumbnail never gets the
    // pixmap of the old one.
    const QString key =
        QString("thumbnail-%1-%2-%3").arg(image.cacheKey()).arg(size.width()).arg(size.height());
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        // The size already has the right proportions, apart from rounding. Keeping the ratio again
        // could miss the requested size by a pixel.
        pixmap = QPixmap::fromImage(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        QPixmapCache::insert(key, pixmap);
    }
    return pixmap;
}

// The background for transparency. Fixed greys keep both black and white visible in any desktop theme.
void drawChequers(QPainter* painter, const QRect& place)
{
    MyDelegateSettings::drawOnce(painter, place, "chequers", [](QPainter* board, QRect area) {
        const int square = 6;
        board->fillRect(area, QColor(228, 228, 228));
        // Every other row starts one square further right: x begins at 0 for y = 0, at 6 for y = 6
        // and at 0 again for y = 12.
        for (int y = 0; y < area.height(); y += square)
            for (int x = y % (2 * square); x < area.width(); x += 2 * square)
                board->fillRect(x, y, square, square, QColor(200, 200, 200));
    });
}

// Overlay icons go inside the picture's corners, or above and below it if it is so flat that they would hide
// it.
QRect areaOfSigns(const QRect& picture)
{
    // An icon and its inset take 14 pixels, so pictures lower than 28 pixels have no room for an
    // upper and a lower row. Their area grows by 14 pixels at the top and bottom instead.
    const int inset = 2, reach = MyDelegateSettings::iconSize + inset;
    return picture.height() < 2 * reach ? picture.adjusted(0, -reach, 0, reach)
                                        : picture.adjusted(inset, inset, -inset, -inset);
}

// An image that is off by one pixel through rounding is drawn unscaled.
void drawImage(QPainter* painter, const QRect& place, const QImage& image, qreal pixelRatio)
{
    // The place is in logical pixels and the image in device pixels, so they are compared after
    // multiplying by the ratio: 100 logical pixels at 1.5 are 150, and an image 151 wide is still
    // drawn as it is.
    const QSize size = (QSizeF(place.size()) * pixelRatio).toSize(), more = image.size() - size;
    if (qAbs(more.width()) <= 1 && qAbs(more.height()) <= 1)
        painter->drawImage(QRectF(place.topLeft(), QSizeF(image.size()) / pixelRatio), image);
    else
        painter->drawPixmap(place, scaled(image, size));
}

}  // namespace

// The order of the signs is their order on the screen: the first that applies sits in the corner,
// and the last ones are dropped when space runs out. Three entries share OverlayState, so one flag
// switches the icons for sidecars, embedded previews and face tags together.
MyDelegateSettings::MyDelegateSettings()
    : m_signs{
          {Look::OverlayState, [](const ItemData& item) { return item.hasSidecar(); }, icon("info-sidecar")},
          {Look::OverlayLink, isLink, icon("info-link")},
          {Look::OverlayExif, [](const ItemData& item) { return item.hasEXIF(); }, icon("info-exif")},
          {Look::OverlayIptc, [](const ItemData& item) { return item.hasIPTC(); }, icon("info-iptc")},
          {Look::OverlayXmp, [](const ItemData& item) { return item.hasXMP(); }, icon("info-xmp")},
          {Look::OverlayGps, [](const ItemData& item) { return item.hasGPS(); }, icon("info-gps")},
          {Look::OverlayIcc, [](const ItemData& item) { return item.hasICC(); }, icon("info-icc")},
          {Look::OverlayRotated, [](const ItemData& item) { return item.isRotated(); }, icon("info-rotated")},
          {Look::OverlayState, [](const ItemData& item) { return item.isEmbeddedThumbnail(); },
           icon("info-preview")},
          {Look::OverlayState, [](const ItemData& item) { return item.hasFaceTag(); }, icon("info-person")},
      },
      m_tagBoxes{icon("tag-off"), icon("tag-on")},
      m_addFiles(icon("ToolAddItem"))
{
    for (int rating = 0; rating < ratingCount; ++rating)
        m_ratings.append(icon(QString("rating%1").arg(rating)));
}

void MyDelegateSettings::drawThumbnail(QPainter* painter, const QRect& area,
                                       const QStyleOptionViewItem& option, const ItemData& item,
                                       const ItemAppearance& appearance, unsigned signs) const
{
    const bool isSelected = option.state & QStyle::State_Selected;
    const bool isHovered = option.state & QStyle::State_MouseOver;
    // Without an image there is no frame, shadow or metadata icon, but tag box, rating and label
    // still appear, in the corner of the whole area.
    if (!item.getImage()) {
        const int largestIcon = 96;  // larger ones outshine the pictures
        const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter,
                                                area.size().boundedTo({largestIcon, largestIcon}), area);
        item.icon().paint(painter, place, Qt::AlignCenter, isSelected ? QIcon::Selected : QIcon::Normal);
        return displayExtraInfo(painter, area, item, signs, isHovered);
    }

    const qreal pixelRatio = painter->device()->devicePixelRatioF();
    const QSize size = shownSize(item, area.size(), pixelRatio);
    const QRect place(area.x() + (area.width() - size.width()) / 2,
                      area.y() + (area.height() - size.height()) / 2, size.width(), size.height());
    const bool hasFrame = appearance.thumbBorderColor.isValid() && !item.isFolder();
    const int frame = hasFrame ? appearance.thumbBorderSize : 0, leastWithShadow = 12;
    // The frame lies outside the picture and hides none of it: 3 pixels turn 100 x 80 into 106 x
    // 86.
    const QRect framed = place.adjusted(-frame, -frame, frame, frame);
    // The order of the following steps matters, since shadow, frame, chequers and image all cover
    // the picture's place and each hides what lies below. The image has to come last.
    if (appearance.useShadow && qMin(size.width(), size.height()) > leastWithShadow)
        DrawBorder(painter, framed);
    if (frame)
        painter->fillRect(framed, appearance.thumbBorderColor);
    if (item.getImage()->hasAlphaChannel() && !item.isFolder())
        drawChequers(painter, place);
    drawImage(painter, place, *item.getImage(), pixelRatio);
    if (item.file().isHidden()) {
        // Half-transparent background colour fades the pictures of hidden files. It is painted
        // before the icons, which therefore keep their full strength.
        QColor veil = colourOf(option, QPalette::Base);
        veil.setAlpha(128);
        painter->fillRect(place, veil);
    }
    const QRect inner = areaOfSigns(place);
    const int leastWithSigns = 5 * iconSize;  // overlay icons would hide smaller thumbnails
    // For example, in an area from 0 to 99 a tall picture 40 pixels wide has its inner right edge
    // at 67. The icons then start at 79, which is the centre 49 plus half of 60.
    if (area.width() >= leastWithSigns) {
        // A portrait picture is too narrow for all icons, so they may extend past its sides.
        const int right = qMax(inner.right(), area.center().x() + leastWithSigns / 2);
        displayIconInfo(painter, {QPoint(area.left(), inner.top()), QPoint(right, inner.bottom())}, item,
                        signs);
    }
    displayExtraInfo(painter, inner, item, signs, isHovered);
}

void MyDelegateSettings::displayIconInfo(QPainter* painter, const QRect& area, const ItemData& item,
                                         unsigned flags) const
{
    // QRect::right() is the last pixel inside, hence the 1: with a right edge of 99 the icon
    // covers 88 to 99.
    QRect place(area.right() + 1 - iconSize, area.bottom() + 1 - iconSize, iconSize, iconSize);
    for (const Sign& sign : m_signs) {
        // Stops as soon as the next icon would stick out on the left. A width of 60 holds four
        // icons, at 48, 35, 22 and 9.
        if (place.left() < area.left())
            return;
        // The flag is tested first, so the item is not asked about signs that are switched off. A
        // skipped sign does not move the place, so no gaps arise.
        if (!(flags & sign.flag) || !sign.isSet(item))
            continue;
        sign.icon.paint(painter, place);
        place.translate(-iconStep, 0);
    }
}

void MyDelegateSettings::displayExtraInfo(QPainter* painter, const QRect& area, const ItemData& item,
                                          unsigned flags, bool isHovered) const
{
    const bool showsUnset = isHovered && !item.isDotDot();
    QRect place(area.topLeft(), QSize(iconSize, iconSize));
    // displayTagBox() skips folders too, but without the test here their rating would still move
    // aside for a box that is not drawn.
    if (flags & Look::OverlayTagBox && !item.isFolder()) {
        displayTagBox(painter, place.topLeft(), item);
        place.translate(iconStep, 0);
    }
    if (flags & Look::OverlayRating && (item.hasRating() || showsUnset)) {
        ratingIcon(item.rating()).paint(painter, place);
        place.translate(iconStep, 0);
    }
    if (flags & Look::OverlayColourLabel && (item.hasColourLabel() || showsUnset))
        drawColourLabel(painter, place, item.colourLabel());
}

void MyDelegateSettings::displayTagBox(QPainter* painter, const QPoint& corner, const ItemData& item) const
{
    if (!item.isFolder())
        m_tagBoxes[item.isTagged()].paint(painter, QRect(corner, QSize(iconSize, iconSize)));
}

void MyDelegateSettings::drawExtraIcon(QPainter* painter, const QRect& rect, const ItemData& item,
                                       ExtraIcon which) const
{
    const QRect place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {iconSize, iconSize}, rect);
    // With a single flag the mark lands exactly on the centred place, and without hovering an
    // unset value draws nothing.
    displayExtraInfo(painter, place, item, which == Rating ? Look::OverlayRating : Look::OverlayColourLabel,
                     false);
}

QIcon MyDelegateSettings::labelColorIcon(int label)
{
    const int largestRatio = 3;  // of screens
    // The pixmap has 36 x 36 pixels but is painted in coordinates of 12 x 12, so the dot stays
    // sharp on screens with a high resolution.
    QPixmap dot(QSize(iconSize, iconSize) * largestRatio);
    dot.setDevicePixelRatio(largestRatio);
    dot.fill(Qt::transparent);
    QPainter painter(&dot);
    // Clamping to 0 to 9 keeps any label within the table of colours.
    drawColourLabel(&painter, {0, 0, iconSize, iconSize}, qBound(0, label, int(std::size(labelColours))));
    // Painting has to end before the pixmap is handed to the icon.
    painter.end();
    return dot;
}

void MyDelegateSettings::DrawBorder(QPainter* painter, const QRect& rect)
{
    const int reach = 4, fall = 1;
    // The shadow reaches 4 pixels beyond each side but is moved down by one, so it shows 3 pixels
    // above and 5 below.
    drawOnce(painter, rect.adjusted(-reach, fall - reach, reach, fall + reach), "shadow",
             [](QPainter* shadow, QRect area) {
                 const int strengths[reach + 1] = {2, 5, 10, 18, 30};
                 shadow->setPen(Qt::NoPen);
                 // Five rounded rectangles lie on top of each other, each one pixel further in and
                 // with a smaller radius, from 5 down to 1. Their opacities add up, so the shadow
                 // darkens towards the picture.
                 for (int i = 0; i <= reach; ++i, area.adjust(1, 1, -1, -1)) {
                     shadow->setBrush(QColor(0, 0, 0, strengths[i]));
                     shadow->drawRoundedRect(area, reach + 1 - i, reach + 1 - i);
                 }
             });
}

void MyDelegateSettings::drawOnce(QPainter* painter, const QRect& place, const QString& name,
                                  const std::function<void(QPainter* painter, QRect area)>& draw)
{
    const qreal pixelRatio = painter->device()->devicePixelRatioF();
    // The key holds size and pixel ratio but not the position. Whatever else the drawing depends
    // on, such as a colour, must be part of the name, or a pixmap with the wrong look is reused.
    const QString key =
        QString("%1-%2-%3-%4").arg(name).arg(place.width()).arg(place.height()).arg(pixelRatio);
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap((QSizeF(place.size()) * pixelRatio).toSize());
        pixmap.setDevicePixelRatio(pixelRatio);
        pixmap.fill(Qt::transparent);
        QPainter inner(&pixmap);
        inner.setRenderHint(QPainter::Antialiasing);
        // The callback draws in logical pixels from the origin, not at the final place, so that
        // the pixmap fits anywhere.
        draw(&inner, QRect(QPoint(), place.size()));
        QPixmapCache::insert(key, pixmap);
    }
    painter->drawPixmap(place.topLeft(), pixmap);
}

void MyDelegateSettings::paintEmptyList(QWidget* viewport) const
{
    const int size = 64;
    QRect place(0, 0, size, size);
    place.moveCenter(viewport->rect().center());
    // Qt allows painting on a widget only during its paint event, so this must be called from the
    // viewport's.
    QPainter painter(viewport);
    painter.setOpacity(0.6);
    m_addFiles.paint(&painter, place);
}

MyDelegateSettings::ItemColor MyDelegateSettings::getItemColor(int line, const ItemData& item,
                                                               const ItemAppearance& appearance)
{
    // Colours are settled in three layers: the defaults, then the file format's, then those of the
    // line. The last layer replaces background and text separately, and only where it has a valid
    // colour.
    ItemColor color = {appearance.defaultLabelBColor, appearance.defaultLabelColor};
    if (appearance.useFormatColor) {
        const int format = item.picture() ? item.picture()->format : -1;
        const Look::FormatColor found = appearance.getFileFormatColor(item.extension(), format);
        // A format with a text colour of its own is used as chosen. With a background alone, the
        // background becomes a faint tint and the text colour stays invalid, even if a default
        // text colour is set.
        const bool isPair = found.textColor.isValid();
        if (!found.extension.isEmpty())
            color = {isPair ? found.backColor : tintOf(found.backColor), found.textColor};
    }
    const QColor back = appearance.labelBColors.value(line), fore = appearance.labelColors.value(line);
    return {back.isValid() ? back : color.back, fore.isValid() ? fore : color.fore};
}

QColor MyDelegateSettings::colourOf(const QStyleOptionViewItem& option, QPalette::ColorRole role)
{
    const bool isActive = option.state & QStyle::State_Active;
    return option.palette.color(isActive ? QPalette::Active : QPalette::Inactive, role);
}
