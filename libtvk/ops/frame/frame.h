// What the operations on pictures have in common, so that each of them is only its refusals and its
// arithmetic:
//
//     short tvkMosaic(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int size)
//     {
//         if (from->Type == tvkTypeBit)
//             return tvkNeverSuitable;
//         return tvkRedraw(from, to, rect, [&](TVK_BITMAP& result, const Area& area) { ... });
//     }
//
// With a destination the result is built there and the source stays, without one it replaces the source. When
// an operation fails, both are as before.
#pragma once

#include "libtvk/api/bitmap.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/exceptions.h"

// A rectangle that lies inside the picture.
struct Area {
    int x, y, width, height;
};

// tvkUnsuitable when nothing of the rectangle lies inside.
short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area);

// The stored row that is seen at height y: some pictures are stored bottom row first.
int tvkSeenRow(const TVK_BITMAP& picture, int y);

// A picture with the source's row alignment, resolution, comment and metadata. Its pixels are undefined.
short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result);
// The same for a picture of the source's type, size and colours. With a rectangle it begins as a copy of the
// source, without one all bytes are 0.
short tvkStartRedraw(const TVK_BITMAP* from, const int rect[4], TVK_BITMAP* result);

// The picture with 8 bits a component. Of more bits the highest stay.
short tvkCutToBytes(TVK_BITMAP* from, TVK_BITMAP* to);

// The work may use std::vector and the like.
template <class Work>
short tvkTry(const Work& work)
{
    return tvkCatch([&] {
        work();
        return short(tvkOk);
    });
}

template <class Work>
short tvkFinish(TVK_BITMAP* from, TVK_BITMAP* to, TVK_BITMAP& result, const Work& work)
{
    if (const short stop = tvkTry(work)) {
        tvkFree(&result);
        return stop;
    }
    tvkHandOver(from, to, result);
    return tvkOk;
}

// For results of another type or size: build(result) writes all pixels.
template <class Build>
short tvkBuild(TVK_BITMAP* from, TVK_BITMAP* to, int type, int width, int height, const Build& build)
{
    TVK_BITMAP result;
    if (const short stop = tvkStartResult(from, type, width, height, &result))
        return stop;
    return tvkFinish(from, to, result, [&] { build(result); });
}

// For operations on bytes: work(picture) changes a copy that is cut to 8 bits a component.
template <class Work>
short tvkInBytes(TVK_BITMAP* from, TVK_BITMAP* to, const Work& work)
{
    TVK_BITMAP bytes;
    if (const short stop = tvkCutToBytes(from, &bytes))
        return stop;
    if (const short stop = work(&bytes)) {
        tvkFree(&bytes);
        return stop;
    }
    tvkHandOver(from, to, bytes);
    return tvkOk;
}

// For pixels that depend on several pixels of the source: redraw(result, area) reads the source and writes
// the area of the result.
template <class Redraw>
short tvkRedraw(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Redraw& redraw)
{
    Area area;
    if (const short stop = tvkClip(from, rect, &area))
        return stop;
    TVK_BITMAP result;
    if (const short stop = tvkStartRedraw(from, rect, &result))
        return stop;
    return tvkFinish(from, to, result, [&] { redraw(result, area); });
}

// For pixels that depend on nothing but themselves: change(picture, area) changes them where they lie, in the
// source or in its copy. It must not run out of memory.
template <class Change>
short tvkChange(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const Change& change)
{
    Area area;
    if (const short stop = tvkClip(from, rect, &area))
        return stop;
    if (to)
        if (const short stop = tvkCopy(from, to, nullptr))
            return stop;
    change(to ? *to : *from, area);
    return tvkOk;
}
