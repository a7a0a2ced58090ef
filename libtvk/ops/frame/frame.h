// What the operations on pictures have in common, so that each of them is only its arithmetic:
//
//     short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
//     {
//         return tvkRedraw(from, to, rect, Pixels::Colours,
//                          [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) { ... });
//     }
//
// With a destination the result is built there and the source stays, without one it replaces the source. When
// an operation fails, both are as before. Results keep resolution, comment, metadata, colour map and
// transparent index.
#pragma once

#include <functional>

#include "libtvk/api/bitmap.h"
#include "libtvk/core/bitmap/ownedbitmap.h"
#include "libtvk/core/exceptions.h"

// A rectangle that lies inside the picture.
struct Area {
    int x, y, width, height;
};

// What an operation works on. Other pictures are converted for it, and the result has the new type.
enum class Pixels {
    AsStored,  // every picture
    Shallow,   // up to 8 bits a component; of more the highest stay
    // These refuse one-bit pictures, with tvkNeverSuitable:
    Bytes,    // for moving pixels: a byte may be an index
    Colours,  // for mixing, comparing and counting bytes: 256 opaque greys, or true colour (CMYK too)
    Rgb,      // red, green and blue in any order, with alpha when it was transparent; CMYK is tvkUnsuitable
};

// tvkUnsuitable when nothing of the rectangle lies inside.
short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area);

// The stored row that is seen at height y: some pictures are stored bottom row first.
int tvkSeenRow(const TVK_BITMAP& picture, int y);

// A picture with the source's row alignment, resolution, comment and metadata. Its pixels are undefined.
short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result);

// The picture with 8 bits a component. Of more bits the highest stay.
short tvkCutToBytes(TVK_BITMAP* from, TVK_BITMAP* to);

// The work may use std::vector and the like, here and in all that follows.
template <class Work>
short tvkTry(const Work& work)
{
    return tvkCatch([&] {
        work();
        return short(tvkOk);
    });
}

// For operations of several steps: work(source, target) is an operation itself, and gets such pixels only.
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

// For pixels that depend on nothing but themselves: change changes them where they lie, in the source or in
// its copy. It takes the memory that it needs before it begins.
short tvkChange(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Pixels pixels,
                const std::function<void(TVK_BITMAP& picture, const Area& area)>& change);
