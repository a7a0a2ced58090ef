// A reference-counted picture with copy-on-write: functions that change the pixels in place detach first.
#pragma once

#include <QColor>
#include <QImage>
#include <QMetaType>
#include <QPixmap>
#include <QRect>
#include <memory>

#include "libtvk/api/bitmap.h"
#include "libtvk/api/fileinfo.h"

struct TvkFileInfo;
struct TvkLoadParams;

class Bitmap {
public:
    struct ColorMap {
        unsigned char map[tvkColorMapSize];
        int colorUsed;
        int transparentIndex;
    };

    Bitmap() = default;
    Bitmap(int width, int height, int type);                               // black; null when out of memory
    Bitmap(const TVK_BITMAP* bitmap, const TVK_FILEINFO* info = nullptr);  // takes ownership of the data
    Bitmap(const Bitmap& other, const TVK_FILEINFO* info);                 // shares the picture
    static Bitmap create(int width, int height, int type, int dpi, const QColor& color);

    void clear() { m_record.reset(); }
    void free() { clear(); }
    void detach();
    bool operator==(const Bitmap& other) const { return m_record == other.m_record; }  // the same picture

    // These return the library's result codes. On failure the bitmap is null.
    short load(const QString& path, TvkFileInfo* info = nullptr);
    short load(const QString& path, const TvkLoadParams& params, TvkFileInfo* info, unsigned page = 0);
    short loadForDisplay(const QString& path, TvkFileInfo* info, unsigned page = 0);
    short save(const QString& path, int format) const;

    bool isNull() const { return !m_record; }
    TVK_BITMAP* bitmap() const { return m_record.get(); }
    const _tvk_metadatentry* metadata() const { return m_record ? m_record->Metadata : nullptr; }
    const char* comment() const { return m_record ? m_record->Comment : nullptr; }
    int format() const { return m_format; }            // of the file it came from, or -1
    int imagesCount() const { return m_imagesCount; }  // in that file
    unsigned turnCode() const { return m_turnCode; }   // of checkEXIFOrientation
    unsigned crc() const;                              // of the pixels
    ColorMap colorMap() const;

    // These require a non-null bitmap.
    int type() const { return m_record->Type; }
    int width() const { return m_record->Width; }
    int height() const { return m_record->Height; }
    QSize size() const { return {width(), height()}; }
    unsigned char* bits() const { return m_record->Data; }
    unsigned char* scanline(unsigned row) const { return tvkRow(m_record.get(), int(row)); }
    int bytesPerLine() const { return m_record->BytesPerLine; }
    qint64 bytesUsed() const { return qint64(bytesPerLine()) * height(); }
    int bitsPerComponent() const { return m_record->BitsPerComponent; }
    int bytesPerPixel() const { return m_record->BytePerPixel; }
    int componentsPerPixel() const { return m_record->ComponentsPerPixel; }
    int depth() const { return componentsPerPixel() * bitsPerComponent(); }
    bool hasAlpha() const { return componentsPerPixel() == 4; }
    int xDpi() const { return m_record->Xdpi; }
    int yDpi() const { return m_record->Ydpi; }
    int colorUsed() const { return m_record->ColorUsed; }
    int transparentIndex() const { return m_record->TransparentIndex; }
    const unsigned char* tvkColorMap() const { return m_record->ColorMap; }

    // Affects all copies. The palette's alpha plane is kept.
    void setColorMap(const ColorMap& colors);

    // New pictures; null when they cannot be made.
    Bitmap copy(const QRect& rect) const;  // parts outside are black
    Bitmap copy() const;
    // These never enlarge: a picture that already fits is returned as a shared copy.
    Bitmap resize(int width, int height, int filter) const;
    Bitmap scaled(int width, int height, int filter) const;  // keeps the proportions
    Bitmap toGrey() const;
    QImage toQImage(const QRect& rect = {}) const;
    QPixmap toQPixmap() const;

    void gamma(double value);
    void toRGBA();

private:
    // A new picture, made by an operation from this one.
    template <class Operation>
    Bitmap changed(const Operation& operation) const;

    std::shared_ptr<TVK_BITMAP> m_record;
    int m_format = -1;
    int m_imagesCount = 0;
    unsigned m_turnCode = 0;
};

Q_DECLARE_METATYPE(Bitmap)
