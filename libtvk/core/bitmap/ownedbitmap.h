// A bitmap that frees its pixels, palette and metadata in its destructor.
#pragma once

#include <utility>

#include "libtvk/api/bitmap.h"
#include "libtvk/core/bitmap/memory.h"

// While it is empty, it can be passed as the destination of an operation.
struct OwnedBitmap : TVK_BITMAP {
    OwnedBitmap() : TVK_BITMAP() {}
    OwnedBitmap(OwnedBitmap&& other) noexcept : TVK_BITMAP(other.release()) {}
    OwnedBitmap& operator=(OwnedBitmap&& other) noexcept
    {
        std::swap<TVK_BITMAP>(*this, other);
        return *this;
    }
    ~OwnedBitmap() { tvkFree(this); }

    // Transfers ownership to the caller and leaves this empty.
    TVK_BITMAP release() { return std::exchange<TVK_BITMAP>(*this, {}); }

    // Returns it as an operation's result: it is moved to the destination, or without one replaces the
    // source.
    short handOver(TVK_BITMAP* from, TVK_BITMAP* to)
    {
        tvkHandOver(from, to, release());
        return tvkOk;
    }
};
