// Pixel helpers that work for every channel order.
#pragma once

#include <cstring>

#include "libtvk/ops/frame/frame.h"

const int tvkRgbTypes = tvkTrueColourTypes & ~tvkTypeCmyk;

// For up to 8 bits per component. A variable-length memcpy would cost a function call per pixel.
inline void tvkCopyPixel(const unsigned char* from, unsigned char* to, int size)
{
    if (size == 3)
        memcpy(to, from, 3);
    else if (size == 4)
        memcpy(to, from, 4);
    else
        *to = *from;
}

// Calls change(red, green, blue) with references to the bytes of every pixel of the area. In grey pictures
// all three refer to the same byte.
template <class Change>
void eachPixel(TVK_BITMAP& picture, const Area& area, const Change& change)
{
    int red, green, blue, alpha;
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    const int step = picture.BytePerPixel;
    for (int y = area.y; y < area.y + area.height; ++y) {
        unsigned char* pixel = tvkRow(&picture, y) + ptrdiff_t(area.x) * step;
        for (int x = 0; x < area.width; ++x, pixel += step)
            change(pixel[red], pixel[green], pixel[blue]);
    }
}
