// Puts together a picture that is stored in several pieces.
#pragma once

#include "libtvk/core/bitmap/ownedbitmap.h"
#include "libtvk/formats/pict/places.h"

enum PictMode {  // how a piece is drawn over what is there
    PictCopy = 0,
    PictOr = 1,  // in print: black covers and white is clear
    PictXor = 2,
    PictBic = 3,
    PictInverted = 4,  // added to the modes above
    PictTransparent = 36,
    PictLighter = 37,
    PictDarker = 39,
    PictDither = 64,  // added to any mode
};

bool tvkIsPictModeKnown(int mode);

// It has the type of its pieces as long as one type holds them all.
class PictCanvas {
public:
    // A point of the frame becomes so many pixels in each direction.
    PictCanvas(const PictBox& frame, double scaleX, double scaleY);

    int width() const { return m_width; }
    int height() const { return m_height; }
    // `from` is the part of the piece that is drawn, in pixels, and `to` its place in the frame. The piece
    // may be converted to another type. Returns tvkOk or the failure of a conversion.
    short draw(TVK_BITMAP* piece, const PictBox& from, const PictBox& to, int mode, const PictRegion& region);
    short finish();  // after the last piece

    const TVK_BITMAP& picture() const { return m_picture; }
    bool isResampled() const { return m_isResampled; }  // not all pieces have this picture's resolution

private:
    struct Place;

    short begin(TVK_BITMAP* piece);
    void copy(const TVK_BITMAP& piece, const Place& place);
    void mix(const TVK_BITMAP& piece, const Place& place, int mode, const PictRegion& region);

    const PictBox m_frame;
    const double m_scaleX, m_scaleY;
    int m_width = 0, m_height = 0;
    OwnedBitmap m_picture;
    bool m_hasAlpha = false, m_isResampled = false;
};
