// Shared scaffolding for picture operations, so that each one supplies only its arithmetic:
//
//     short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
//     {
//         return tvkRedraw(from, to, rect, Pixels::Colours,
//                          [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) { ... });
//     }
//
// If `to` is given, the result goes there and `from` is unchanged; if it is null, the result replaces `from`.
// On failure both are unchanged. Results keep the resolution, comment, metadata, colour map and transparent
// index.
#pragma once

#include <functional>

#include "libtvk/api/bitmap.h"
#include "libtvk/core/bitmap/ownedbitmap.h"
#include "libtvk/core/exceptions.h"

// A rectangle that lies inside the picture.
struct Area {
    int x, y, width, height;
};

// The pixel formats that an operation accepts. Other pictures are converted first, and the result has the
// converted type.
enum class Pixels {
    AsStored,  // every picture
    Shallow,   // up to 8 bits per component; deeper pictures are reduced to 8
    // These refuse one-bit pictures, with tvkNeverSuitable:
    Bytes,    // for moving pixels: a byte may be an index
    Colours,  // for mixing, comparing and counting bytes: 256 opaque greys, or true colour (CMYK too)
    Rgb,      // red, green and blue in any order, with alpha when it was transparent; CMYK is tvkUnsuitable
};

// Clips the rectangle to the picture. Returns tvkUnsuitable if they do not overlap.
short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area);

// Maps display row y (0 is the top) to the stored row, and vice versa: some pictures are stored bottom-up.
int tvkSeenRow(const TVK_BITMAP& picture, int y);

// Allocates a picture with the source's row alignment, resolution, comment and metadata. Its pixels are
// undefined.
short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result);

// Reduces the picture to 8 bits per component by dropping the low bits.
short tvkCutToBytes(TVK_BITMAP* from, TVK_BITMAP* to);

// Runs `work` under tvkCatch, so it may use std::vector and the like. So may the callbacks of all the
// functions below.
template <class Work>
short tvkTry(const Work& work)
{
    return tvkCatch([&] {
        work();
        return short(tvkOk);
    });
}

// For multi-step operations: converts the picture as `pixels` requires, then calls work(source, target),
// which follows the same from/to convention.
typedef std::function<short(TVK_BITMAP* source, TVK_BITMAP* target)> Operation;
short tvkWith(Pixels pixels, TVK_BITMAP* from, TVK_BITMAP* to, const Operation& work);

inline short tvkInBytes(TVK_BITMAP* from, TVK_BITMAP* to, const Operation& work)
{
    return tvkWith(Pixels::Shallow, from, to, work);
}
inline short tvkInColours(TVK_BITMAP* from, TVK_BITMAP* to, const Operation& work)
{
    return tvkWith(Pixels::Colours, from, to, work);
}

// For results of another type or size: build(result) writes all pixels.
short tvkBuild(TVK_BITMAP* from, TVK_BITMAP* to, int type, int width, int height,
               const std::function<void(TVK_BITMAP& result)>& build);

// For pixels that depend on several pixels of the source: redraw reads the source and writes the area of the
// result. With a rectangle the result begins as a copy of the source, without one all its bytes are 0.
short tvkRedraw(
    TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
    const std::function<void(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area)>& redraw);

// For pixels that depend on nothing but themselves: `change` modifies them in place, in the source or in its
// copy. It must allocate all its memory before it modifies any.
short tvkChange(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                const std::function<void(TVK_BITMAP& picture, const Area& area)>& change);
