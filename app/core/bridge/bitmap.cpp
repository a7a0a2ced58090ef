/*
 * Wraps the picture library's TVK_BITMAP in a value class for Qt code, with a reference-counted
 * record behind it. Operations such as copy and toGrey build a new record through changed(), while
 * gamma and toRGBA work in place and call detach() first, so that other holders keep their
 * picture. Failure mostly shows as a null Bitmap; load and save return the library's error code,
 * where zero is success.
 */
#include "app/core/bridge/bitmap.h"

#include <zlib.h>

#include <algorithm>
#include <atomic>

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/bridge/qtimage.h"
#include "app/core/bridge/savepicture.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/tone.h"

namespace {

// Runs when the program starts, so that queued signals between threads can carry a Bitmap.
const int registered = qRegisterMetaType<Bitmap>("Bitmap");

// Positions for tvkCanvasResize.
const int atTopLeft = 0, atBottomRight = 8;

// The record comes from `new` in the constructor, and tvkFree releases just what it points to, so
// both steps are needed.
void release(TVK_BITMAP* record)
{
    tvkFree(record);
    delete record;
}

// Pads the picture where the rectangle extends beyond its edges.
short extend(TVK_BITMAP* part, const QRect& rect)
{
    // Pads at the left and top first, by keeping the old content at the bottom right. For a
    // rectangle at x = -10 that is 100 wide, a part of 90 columns gets 10 more on its left. What
    // is still missing then lies at the right or bottom.
    const int left = std::max(0, -rect.x()), top = std::max(0, -rect.y());
    if (left || top)
        if (const short failure = tvkCanvasResize(part, nullptr, part->Width + left, part->Height + top,
                                                  nullptr, atBottomRight))
            return failure;
    if (part->Width >= rect.width() && part->Height >= rect.height())
        return tvkOk;
    return tvkCanvasResize(part, nullptr, rect.width(), rect.height(), nullptr, atTopLeft);
}

}  // namespace

// If the allocation fails, the Bitmap stays null, so callers have to check isNull().
Bitmap::Bitmap(int width, int height, int type)
{
    TVK_BITMAP record;
    if (tvkAllock(&record, type, 1, width, height))
        *this = Bitmap(&record);
}

// Takes over the pixels: the struct is copied, but not the memory it points to. The caller must
// not free its own record afterwards. Without `info` the format is unknown (-1) and the file
// counts as having one image.
Bitmap::Bitmap(const TVK_BITMAP* bitmap, const TVK_FILEINFO* info)
    : m_record(new TVK_BITMAP(*bitmap), release),
      m_format(info ? info->Format : -1),
      m_imagesCount(info ? info->NumberOfImages : 1)
{
}

// Shares the picture with `other`; only the format and the number of images are its own.
Bitmap::Bitmap(const Bitmap& other, const TVK_FILEINFO* info) : Bitmap(other)
{
    if (info) {
        m_format = info->Format;
        m_imagesCount = info->NumberOfImages;
    }
}

Bitmap Bitmap::create(int width, int height, int type, int dpi, const QColor& color)
{
    TVK_BITMAP record;
    if (!tvkAllock(&record, type, 4, width, height))
        return {};
    record.Xdpi = record.Ydpi = dpi;
    const unsigned char colour[4] = {uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()),
                                     uint8_t(color.alpha())};
    unsigned char pixel[4] = {colour[0], colour[1], colour[2], colour[3]};
    // The map holds 256 reds, then 256 greens, then 256 blues, so entry 0 is at 0, 256 and 512.
    // Without a map the loop does nothing.
    for (int i = 0; record.ColorMap && i < 3; ++i)
        record.ColorMap[i * 256] = colour[i];
    if (!record.ColorMap)
        tvkColorToPixel(&record, colour, pixel);
    // Wrapped before it is filled, so that the record is freed if filling fails.
    const Bitmap created(&record);
    return tvkDelete(created.bitmap(), nullptr, nullptr, pixel) ? Bitmap() : created;
}

// `operation` gets the source and an empty record, and returns zero on success. It must not write
// to the source, which other Bitmaps may share. For a null Bitmap it is not called at all.
template <class Operation>
Bitmap Bitmap::changed(const Operation& operation) const
{
    TVK_BITMAP result = {};
    return isNull() || operation(bitmap(), &result) ? Bitmap() : Bitmap(&result);
}

// To be called before any change in place. If the copy fails, this Bitmap becomes null, so test
// isNull() afterwards, not before.
void Bitmap::detach()
{
    if (m_record.use_count() > 1)
        *this = copy();
    else
        std::atomic_thread_fence(std::memory_order_acquire);  // synchronises with reads by former owners
}

short Bitmap::load(const QString& path, TvkFileInfo* info)
{
    return load(path, TvkLoadParams(path, -1), info);
}

// The old picture is dropped first, so a failed load leaves a null Bitmap and `info` untouched.
// `page` overrides the ImageWanted in `wanted`, whose flags are kept and added to.
short Bitmap::load(const QString& path, const TvkLoadParams& wanted, TvkFileInfo* info, unsigned page)
{
    clear();
    TvkLoadParams params(wanted);
    params.Flags |= tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | tvkLoadByApplication;
    params.ImageWanted = int(page);
    TVKLoadSettings::cameraRAWSetParams(path, MySingleton<TVKSettings>::instance().load.RAWFlag, params);

    TVK_BITMAP record;
    TvkFileInfo loaded;
    TVK::AppliedTurn turn;
    const TVKLoadSettings& settings = MySingleton<TVKSettings>::instance().load;
    if (const short failure = TVK::loadUpright(path, record, params, settings, &loaded, &turn))
        return failure;
    *this = Bitmap(&record, &loaded);
    // Set after the assignment, which replaces the whole object.
    m_turnCode = turn.code;
    if (info)
        *info = loaded;
    return tvkOk;
}

short Bitmap::loadForDisplay(const QString& path, TvkFileInfo* info, unsigned page)
{
    return load(path, TvkLoadParams(path, -1), info, page);
}

short Bitmap::save(const QString& path, int format) const
{
    TvkSaveParams params;
    // Unlike the converter, this passes on neither the pixel type nor the quality of a JPEG
    // source.
    MySingleton<TVKSettings>::instance().save.setDefaultParams(params, format, -1, 0);
    return isNull() ? short(tvkUnsuitable) : TVK::save(path, *m_record, params);
}

unsigned Bitmap::crc() const
{
    // crc32_z takes a size_t, so the length of a very large picture is not cut to 32 bits. The
    // colour map is not part of the sum.
    return isNull() ? 0 : unsigned(crc32_z(0, bits(), size_t(bytesUsed())));
}

Bitmap::ColorMap Bitmap::colorMap() const
{
    ColorMap colors = {{}, 0, -1};
    if (isNull() || !m_record->ColorMap)
        return colors;
    std::copy_n(m_record->ColorMap, tvkColorMapSize, colors.map);
    colors.colorUsed = colorUsed();
    colors.transparentIndex = transparentIndex();
    return colors;
}

void Bitmap::setColorMap(const ColorMap& colors)
{
    if (isNull() || !m_record->ColorMap)
        return;
    m_record->ColorUsed = int16_t(colors.colorUsed);
    m_record->TransparentIndex = int16_t(colors.transparentIndex);
    std::copy_n(colors.map, 3 * 256, m_record->ColorMap);
}

// The rectangle may reach beyond the picture. `part` is a new record that nobody shares yet, so
// extend() can change it in place.
Bitmap Bitmap::copy(const QRect& rect) const
{
    const int area[4] = {rect.x(), rect.y(), rect.width(), rect.height()};
    const Bitmap part = changed([&](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkCopy(from, to, area); });
    return part.isNull() || extend(part.bitmap(), rect) ? Bitmap() : part;
}

Bitmap Bitmap::copy() const
{
    return changed([](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkCopy(from, to, nullptr); });
}

Bitmap Bitmap::resize(int width, int height, int filter) const
{
    // Never enlarges: 300 x 200 for a wanted 400 x 400 comes back as it is, sharing its record.
    // 800 x 100 goes on, because one side is too long.
    if (isNull() || (this->width() <= width && this->height() <= height))
        return *this;
    return changed([&](TVK_BITMAP* from, TVK_BITMAP* to) {
        // Pictures with one bit a pixel are resized in RGB, and `filter` has no effect on them.
        return from->Type == tvkTypeBit ? tvkResizeInRGB(from, to, width, height, nullptr, nullptr)
                                        : tvkResize(from, to, width, height, short(filter));
    });
}

Bitmap Bitmap::scaled(int width, int height, int filter) const
{
    if (isNull() || (this->width() <= width && this->height() <= height))
        return *this;
    return changed([&](TVK_BITMAP* from, TVK_BITMAP* to) {
        return from->Type == tvkTypeBit ? tvkResizeInRGB(from, to, width, height, nullptr, nullptr)
                                        : tvkResizeEx(from, to, width, height,
                                                      tvkResizeKeepAspect | tvkResizeEnlarge, short(filter));
    });
}

Bitmap Bitmap::toGrey() const
{
    return changed(
        [](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkConvert(from, to, tvkToGrey, tvkDitherNone); });
}

QImage Bitmap::toQImage(const QRect& rect) const
{
    return isNull() ? QImage() : TVK::toQImage(*m_record, rect);
}

// Qt wants pixmaps on the GUI thread; other threads should use toQImage().
QPixmap Bitmap::toQPixmap() const
{
    return QPixmap::fromImage(toQImage());
}

void Bitmap::gamma(double value)
{
    // Detaching comes before the null test, because it can itself end in a null Bitmap. Pictures
    // with one bit a pixel stay as they are.
    detach();
    if (!isNull() && type() != tvkTypeBit)
        tvkGamma(bitmap(), nullptr, nullptr, value);
}

void Bitmap::toRGBA()
{
    // The conversion overwrites the record, so without this other holders would find their pixel
    // type changed.
    detach();
    if (!isNull())
        tvkConvert(bitmap(), nullptr, tvkToRgba, tvkDitherNone);
}
