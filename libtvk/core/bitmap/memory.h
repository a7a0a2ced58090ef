// Memory for pictures.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// The size limit for one picture, one row buffer or one copy of a file. Sizes come from untrusted files;
// anything larger fails with tvkNoMemory. 2 GiB hold a picture of 700 megapixels.
extern int64_t tvkMemoryLimit;

// Allocates uninitialised pixel memory. Fresh memory costs a noticeable share of the decoding time, so each
// thread keeps released blocks for its next pictures.
unsigned char* tvkPixelsAllock(int64_t size);
void tvkPixelsFree(unsigned char* pixels);
// Returns the block, or a larger uninitialised one in its place. Null when out of memory; the block is then
// kept.
unsigned char* tvkPixelsEnlarge(unsigned char* pixels, int64_t size);
// Spare bytes after a bitmap's rows: filters load several pixels at once and may read past the last one.
const int tvkPixelsSlack = 64;

struct PixelRelease {
    void operator()(unsigned char* pixels) const { tvkPixelsFree(pixels); }
};
// An owning pointer, null when out of memory: PixelBlock rows(tvkPixelsAllock(size));
typedef std::unique_ptr<unsigned char[], PixelRelease> PixelBlock;

// Like tvkAllockEx, but with uninitialised pixels: for results that are overwritten completely.
int tvkAllockRaw(struct TVK_BITMAP* bitmap, int type, int pack, int width, int height,
                 int bitsPerComponent = 8);
// The same, taking everything but the size from the model, including the palette and the metadata.
int tvkAllockLike(struct TVK_BITMAP* bitmap, const struct TVK_BITMAP* model, int width, int height);
// Writers output whole rows, so the padding after the last pixel must not leak old memory.
void tvkClearPadding(struct TVK_BITMAP* bitmap);
// Copies a part of a row to a row of another bitmap of the same type.
void tvkCopyPixels(const struct TVK_BITMAP* from, int fromX, int fromY, struct TVK_BITMAP* to, int toX,
                   int toY, int count);
// Stores an operation's result in `to`. If that is null, frees `from` and stores the result there.
void tvkHandOver(struct TVK_BITMAP* from, struct TVK_BITMAP* to, const struct TVK_BITMAP& result);
