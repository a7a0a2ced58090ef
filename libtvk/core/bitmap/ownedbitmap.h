// A bitmap that releases its pixels, colours and metadata when it goes.
#pragma once

#include <utility>

#include "libtvk/api/bitmap.h"
#include "libtvk/core/bitmap/memory.h"

// Its address serves as the destination of an operation, as long as it is empty.
struct OwnedBitmap : TVK_BITMAP {
    OwnedBitmap() : TVK_BITMAP() {}
    OwnedBitmap(OwnedBitmap&& other) noexcept : TVK_BITMAP(other.release()) {}
    OwnedBitmap& operator=(OwnedBitmap&& other) noexcept
    {
        std::swap<TVK_BITMAP>(*this, other);
        return *this;
    }
    ~OwnedBitmap() { tvkFree(this); }

    // Leaves it empty; what it held is the caller's.
    TVK_BITMAP release() { return std::exchange<TVK_BITMAP>(*this, {}); }

    // As the result of an operation: it goes to the destination, or without one replaces the source.
    short handOver(TVK_BITMAP* from, TVK_BITMAP* to)
    {
        tvkHandOver(from, to, release());
        return tvkOk;
    }
};
