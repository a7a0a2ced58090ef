// Memory for pictures.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// The most that one picture, one row buffer or one copy of a file may take. Sizes come from files that
// anybody may have written: whatever is above ends with tvkNoMemory. 2 GiB hold a picture of 700 megapixels.
extern int64_t tvkMemoryLimit;

// Pixel rows. Fresh memory costs as much as decoding a part of the picture, so each thread keeps the blocks
// that it releases for its next pictures. The contents are undefined.
unsigned char* tvkPixelsAllock(int64_t size);
void tvkPixelsFree(unsigned char* pixels);
// The block, or a larger one with undefined contents in its place. Null when out of memory: the block stays.
unsigned char* tvkPixelsEnlarge(unsigned char* pixels, int64_t size);
// Behind a bitmap's rows: filters load a few pixels at a time and may look past the last one.
const int tvkPixelsSlack = 64;

struct PixelRelease {
    void operator()(unsigned char* pixels) const { tvkPixelsFree(pixels); }
};
// A block that goes with its owner; null when out of memory: PixelBlock rows(tvkPixelsAllock(size));
typedef std::unique_ptr<unsigned char[], PixelRelease> PixelBlock;

// As tvkAllockEx, with undefined pixels: for results that are written whole.
int tvkAllockRaw(struct TVK_BITMAP* bitmap, int type, int pack, int width, int height,
                 int bitsPerComponent = 8);
// The same for a bitmap that has everything but its size from the model, also colours and metadata.
int tvkAllockLike(struct TVK_BITMAP* bitmap, const struct TVK_BITMAP* model, int width, int height);
// Writers hand out whole rows: what lies behind the last pixel must not be old memory.
void tvkClearPadding(struct TVK_BITMAP* bitmap);
// Copies a part of a row to a row of another bitmap of the same type.
void tvkCopyPixels(const struct TVK_BITMAP* from, int fromX, int fromY, struct TVK_BITMAP* to, int toX,
                   int toY, int count);
// Replaces what to holds, or when there is no to, what from holds (released first), by the result of an
// operation.
void tvkHandOver(struct TVK_BITMAP* from, struct TVK_BITMAP* to, const struct TVK_BITMAP& result);
