/*
 * Draws a folder's thumbnail: a folder shape with either the cover file or the folder's first
 * loadable pictures on it. createThumbnailForFolder() allocates the bitmap, tries the cover, then
 * falls back to drawPictures(), and frees the bitmap if that was stopped. Both ways paint the
 * background first and blit pictures centred below the tab. The ItemData methods at the end
 * connect this to list items and fit turned thumbnails to their box.
 */
#include "app/filelist/loader/folderthumbnail.h"

#include <QDir>
#include <QFileInfo>
#include <algorithm>

#include "app/core/bridge/loadthumbnail.h"
#include "app/core/settings/tvksettings.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/loader/loadfile.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"

namespace {

// A bitmap that frees itself.
struct Loaded : TVK_BITMAP {
    // Value-initialising the base matters, because the destructor calls tvkFree() even if nothing
    // was loaded. Copies are forbidden, as two of them would free the same pixels.
    Loaded() : TVK_BITMAP() {}
    ~Loaded() { tvkFree(this); }
    Loaded(const Loaded&) = delete;
    Loaded& operator=(const Loaded&) = delete;
};

// Paints pixels from up to but not including to, clipped to the bitmap's width. The row is not
// clipped, so y must be valid. Pixels are three bytes: red, green, blue.
void fill(TVK_BITMAP* bitmap, int y, int from, int to, const QColor& colour)
{
    for (int x = std::max(from, 0); x < std::min(to, bitmap->Width); ++x) {
        unsigned char* const pixel = tvkRow(bitmap, y) + 3 * x;
        pixel[0] = (unsigned char)colour.red();
        pixel[1] = (unsigned char)colour.green();
        pixel[2] = (unsigned char)colour.blue();
    }
}

QColor between(const QColor& top, const QColor& bottom, int y, int height)
{
    // Interpolates linearly: from 200 to 100 at y 50 of 100 gives 200 - 100 * 50 / 100 = 150.
    const auto level = [&](int from, int to) { return from - (from - to) * y / height; };
    return QColor(level(top.red(), bottom.red()), level(top.green(), bottom.green()),
                  level(top.blue(), bottom.blue()));
}

// Draws the folder shape: a rounded tab above a body with a vertical gradient.
void makeBackground(TVK_BITMAP* bitmap)
{
    const MyThumbSettings& settings = MySingleton<MyThumbSettings>::instance();
    const ItemAppearance& appearance = settings.appearance;
    const bool hasGround = appearance.useThumbBackColor && appearance.thumbBackColor.isValid();
    const QColor ground = hasGround ? appearance.thumbBackColor : Qt::white;
    const QColor &outline = settings.folderColor3, &tab = settings.folderColor4;
    const int width = bitmap->Width, height = bitmap->Height, tabWidth = width * 30 / 100;
    const int corner[] = {5, 4, 3, 2}, bandTop = 4, bandBottom = 6;

    // Each row is painted from the back to the front, so later fills cover earlier ones and leave
    // a one-pixel outline. At width 100 the tab is 30 wide: row 0 is outlined from x 5 to 24, row
    // 1 from 4 to 25. Row 3 extends the outline to the right edge, as the top of the body.
    for (int y = 0; y < height; ++y) {
        if (y < bandTop) {
            const int left = corner[y], right = tabWidth - left;
            fill(bitmap, y, 0, width, ground);
            fill(bitmap, y, left, y == bandTop - 1 ? width : right, outline);
            if (y > 0)
                fill(bitmap, y, left + 1, right - 1, tab);
        } else if (y < bandBottom) {
            // The left edge moves out by one pixel a row: 1 in row 4, 0 in row 5.
            const int left = bandBottom - 1 - y;
            fill(bitmap, y, 0, left, ground);
            fill(bitmap, y, left, width, outline);
            fill(bitmap, y, left + 1, width - 1, tab);
        } else if (y == bandBottom || y == height - 1) {
            fill(bitmap, y, 0, width, outline);
        } else {
            fill(bitmap, y, 0, width, settings.folderColor5);
            // Leaves folderColor5 visible in the first and last columns as the side edges.
            fill(bitmap, y, 1, width - 1, between(settings.folderColor1, settings.folderColor2, y, height));
        }
    }
}

// The path of the cover file, or empty. An exact match is preferred to a case-insensitive one.
QString coverOf(const QDir& folder)
{
    const QString name = "folder.jpg";
    if (QFileInfo(folder, name).isFile())
        return folder.filePath(name);
    const QStringList found = folder.entryList({name}, QDir::Files | QDir::Hidden);  // matches any case
    return found.isEmpty() ? QString() : folder.filePath(found.first());
}

bool checkFolderIcon(const QString& cover, const TVKLoadSettings& settings, TVK_BITMAP* bitmap)
{
    Loaded picture;
    // The picture is loaded before anything is drawn, so on failure the bitmap is left for
    // drawPictures() to paint.
    if (cover.isEmpty() || !TVK::loadThumbnailForImage(cover, &picture, bitmap->Width - 8,
                                                       bitmap->Height - 15, settings, nullptr))
        return false;
    makeBackground(bitmap);
    const int opaque = 255, useAlpha = 0;
    // Centres the cover in the area below the tab. On a 100 x 100 bitmap, a 92 x 85 cover lands at
    // x (96 - 92) / 2 + 2 = 4 and y (89 - 85) / 2 + 9 = 11.
    tvkBitblt(&picture, nullptr, bitmap, (bitmap->Width - 4 - picture.Width) / 2 + 2,
              (bitmap->Height - 11 - picture.Height) / 2 + 9, opaque, useAlpha);
    return true;
}

bool shrink(TVK_BITMAP* picture, const QSize& size)
{
    // Never enlarges: a picture that already fits counts as success. tvkResizeEx() returns 0 on
    // success, hence the negation.
    return (picture->Width <= size.width() && picture->Height <= size.height()) ||
           !tvkResizeEx(picture, nullptr, size.width(), size.height(), tvkResizeKeepAspect, tvkFilterAverage);
}

bool loadUpright(const QString& path, const QSize& size, TVKLoadSettings settings, TVK_BITMAP* picture)
{
    // settings is passed by value, so these changes stay within this call.
    settings.useHighQuality = settings.useOrgIfSmaller = true;
    if (!TVK::loadThumbnailForImage(path, picture, size.width(), size.height(), settings, nullptr))
        return false;
    TVK::checkEXIFOrientation(picture, nullptr, false, false, nullptr, nullptr, nullptr, settings);
    // Turning can swap the sides: 60 x 40 becomes 40 x 60, which no longer fits a 60 x 40 cell.
    // Sharpening comes after this, so that it works on the final pixels.
    if (!shrink(picture, size))
        return false;
    if (settings.useSharpen)
        tvkSharpen(picture, nullptr, nullptr, settings.sharpen);
    return true;
}

// Returns false if stopped.
bool drawPictures(const QDir& folder, const TVKLoadSettings& settings, const std::atomic<bool>& stopRequested,
                  TVK_BITMAP* bitmap)
{
    makeBackground(bitmap);
    const int perRow = MySingleton<MyThumbSettings>::instance().use4Thumb ? 2 : 1;
    // On a 100 x 100 bitmap with four pictures, a cell is 48 x 44 and a picture at most 44 x 40.
    // Such a picture in the last cell (placed 3) goes to x 48 + 2 + 2 = 52 and y 44 + 2 + 9 = 55.
    const QSize cell((bitmap->Width - 4) / perRow, (bitmap->Height - 11) / perRow);
    int placed = 0;
    for (const QString& name : folder.entryList(QDir::Files, QDir::Name | QDir::IgnoreCase)) {
        if (stopRequested || placed == perRow * perRow)
            break;
        Loaded picture;
        // A file that doesn't load takes no cell; the next name is tried instead. A folder without
        // pictures thus has all its files tried and keeps the plain shape.
        if (!loadUpright(folder.filePath(name), cell - QSize(4, 4), settings, &picture))
            continue;
        const int opaque = 255, useAlpha = 1;
        tvkBitblt(&picture, nullptr, bitmap,
                  cell.width() * (placed % perRow) + (cell.width() - picture.Width) / 2 + 2,
                  cell.height() * (placed / perRow) + (cell.height() - picture.Height) / 2 + 9, opaque,
                  useAlpha);
        ++placed;
    }
    return !stopRequested;
}

}  // namespace

// On true the bitmap holds allocated pixels that the caller must free; on false it holds none.
bool createThumbnailForFolder(const QString& folder, const QSize& size, const TVKLoadSettings& settings,
                              const std::atomic<bool>& stopRequested, TVK_BITMAP* bitmap)
{
    if (!tvkAllock(bitmap, tvkTypeRgb, 4, size.width(), size.height()))
        return false;
    // The parent folder gets the plain shape without any disk access.
    if (folder == "..") {
        makeBackground(bitmap);
        return true;
    }
    // drawPictures() fails only when stopped, so an empty folder still gets a thumbnail.
    if (checkFolderIcon(coverOf(folder), settings, bitmap) ||
        drawPictures(folder, settings, stopRequested, bitmap))
        return true;
    tvkFree(bitmap);
    return false;
}

bool ItemData::createThumbnailForFolder(int width, int height, TVK_BITMAP* bitmap) const
{
    const bool isOnDisk = !has(FlagNothingToLoad);
    // Items with nothing to load pass ".." to get the plain shape. The false becomes a temporary
    // atomic, so this call cannot be stopped. The leading :: picks the free function over this
    // method of the same name.
    return ::createThumbnailForFolder(isOnDisk ? fullFilename() : "..", {width, height},
                                      MySingleton<TVKSettings>::instance().load, false, bitmap);
}

bool ItemData::checkBitmap(TVK_BITMAP* bitmap, TVK_FILEINFO* info, int width, int height)
{
    if (!turnThumbnail(bitmap, info, MySingleton<TVKSettings>::instance().load, nullptr))
        return false;
    // A 160 x 120 thumbnail turned to 120 x 160 must be fitted to its box again, here to 90 x 120.
    shrink(bitmap, {width, height});
    set(FlagRotated, true);
    return true;
}
