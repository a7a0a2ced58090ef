// The visible part of a picture, as the screen shows it: zoomed, with a display gamma, or one channel alone.
#pragma once

#include <QImage>
#include <array>

#include "app/core/bridge/bitmap.h"

class BitmapDisplay {
public:
    enum Type {
        TypeRGBA,
        TypeRGB,  // opaque
        TypeRed,  // up to TypeAlpha: one channel of true-colour pictures, as grey
        TypeGreen,
        TypeBlue,
        TypeAlpha,
    };

    void setType(Type type) { m_type = type; }
    Type type() const { return m_type; }
    void setGamma(double gamma);
    double gamma() const { return m_gamma; }
    void setUseTransparentIndex(bool use) { m_useTransparentIndex = use; }  // of palettes, at full size
    bool useTransparentIndex() const { return m_useTransparentIndex; }

    // Unscaled. Null if the rectangle lies outside the picture.
    QImage qCopy(const Bitmap& bitmap, int x, int y, int width, int height) const;

    // The rectangle is in the coordinates of the scaled picture. qCopy2 uses nearest-neighbour sampling.
    QImage qScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                  int scaledHeight) const;
    QImage qCopy2(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                  int scaledHeight) const;
    // The rectangle is in the coordinates of the unscaled picture.
    QImage qScale2(const Bitmap& bitmap, int x, int y, int width, int height, int outputWidth,
                   int outputHeight) const;

    // The same, returning bitmaps. Palette pictures become RGBA, and one-bit pictures grey.
    static Bitmap smoothScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                              int scaledHeight);
    static Bitmap copyScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                            int scaledHeight);
    static Bitmap smoothScale2(const Bitmap& bitmap, int x, int y, int width, int height, int outputWidth,
                               int outputHeight);

private:
    // The area lies inside the picture.
    QImage copyInside(const Bitmap& bitmap, const QRect& area) const;
    static QImage copyChannel8(const Bitmap& bitmap, const QRect& area, int channel);
    QImage copyRGBA8(const Bitmap& bitmap, const QRect& area, bool withAlpha) const;
    QImage copyGreyOrColor8(const Bitmap& bitmap, const QRect& area) const;
    QImage copyColor8a(const Bitmap& bitmap, const QRect& area) const;  // of a palette with alpha

    QVector<QRgb> correctedTable(const QImage& image) const;
    QRgb corrected(QRgb colour) const;

    Type m_type = TypeRGBA;
    double m_gamma = 1;
    bool m_useGamma = false;
    std::array<uint8_t, 256> m_gammaTable = {};
    bool m_useTransparentIndex = true;
};
