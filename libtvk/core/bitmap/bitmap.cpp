// Bitmaps: allocation, release, copies.
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "libtvk/core/bitmap/bitruns.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"

namespace {

int bytesPerPixel(int type)
{
    if (type & (tvkTypeBit | tvkTypeGrey | tvkTypePalette))
        return 1;
    return type & tvkThreeByteTypes ? 3 : 4;
}

int singleType(int type)
{
    if (type == tvkTrueColourTypes || type == tvkThreeByteTypes)
        return tvkTypeRgb;
    return type == tvkFourByteTypes ? tvkTypeRgba : type;
}

int64_t bytesPerRow(int type, int pack, int width, int pixelBytes)
{
    const int64_t used = type == tvkTypeBit ? (int64_t(width) + 7) / 8 : int64_t(width) * pixelBytes;
    return (used + pack - 1) / pack * pack;
}

}  // namespace

int tvkAllockRaw(TVK_BITMAP* bitmap, int type, int pack, int width, int height, int bitsPerComponent)
{
    *bitmap = {};
    bitmap->TransparentIndex = -1;
    if (width < 1 || height < 1)
        return 0;
    type = singleType(type);
    pack = std::max(pack, 1);
    const int pixelBytes = bytesPerPixel(type);
    const int depthBytes = bitsPerComponent > 8 && type != tvkTypeBit ? 2 : 1;
    const int64_t rowBytes = bytesPerRow(type, pack, width, pixelBytes) * depthBytes;
    if (rowBytes > tvkMemoryLimit / height)
        return 0;
    unsigned char* const data = tvkPixelsAllock(rowBytes * height + tvkPixelsSlack);
    if (!data)
        return 0;
    unsigned char* const colorMap = static_cast<unsigned char*>(tvkColorMapAllock(type));
    if (type == tvkTypePalette && !colorMap) {
        tvkPixelsFree(data);
        return 0;
    }
    bitmap->Width = width;
    bitmap->Height = height;
    bitmap->BytesPerLine = int(rowBytes);
    bitmap->Type = type;
    bitmap->BytePerPixel = uint16_t(pixelBytes * depthBytes);
    bitmap->BitsPerComponent = type == tvkTypeBit ? 1 : uint16_t(std::max(bitsPerComponent, 8));
    bitmap->ComponentsPerPixel = uint16_t(pixelBytes);
    bitmap->Pack = uint16_t(pack);
    bitmap->ColorUsed = type == tvkTypeBit ? 2 : type & (tvkTypeGrey | tvkTypePalette) ? 256 : 0;
    bitmap->ColorMap = colorMap;
    bitmap->Data = data;
    return 1;
}

void tvkClearPadding(TVK_BITMAP* bitmap)
{
    const int used = bitmap->Type == tvkTypeBit ? bitmap->Width / 8 : bitmap->Width * bitmap->BytePerPixel;
    for (int y = 0; y < bitmap->Height && used < bitmap->BytesPerLine; ++y)
        memset(tvkRow(bitmap, y) + used, 0, size_t(bitmap->BytesPerLine - used));
}

void tvkCopyPixels(const TVK_BITMAP* from, int fromX, int fromY, TVK_BITMAP* to, int toX, int toY, int count)
{
    const unsigned char* const source = tvkRow(from, fromY);
    unsigned char* const target = tvkRow(to, toY);
    const size_t size = from->BytePerPixel;
    if (from->Type == tvkTypeBit)
        tvkCopyBits(source, fromX, target, toX, count);
    else
        memcpy(target + size_t(toX) * size, source + size_t(fromX) * size, size_t(count) * size);
}

int tvkAllockLike(TVK_BITMAP* bitmap, const TVK_BITMAP* model, int width, int height)
{
    if (!tvkAllockRaw(bitmap, model->Type, model->Pack, width, height, model->BitsPerComponent))
        return 0;
    tvkClearPadding(bitmap);
    if (bitmap->ColorMap && model->ColorMap)
        memcpy(bitmap->ColorMap, model->ColorMap, tvkColorMapSize);
    bitmap->ColorUsed = model->ColorUsed;
    bitmap->TransparentIndex = model->TransparentIndex;
    tvkCopyExtendedData(bitmap, model);
    return 1;
}

int tvkAllockEx(TVK_BITMAP* bitmap, int type, int pack, int width, int height, int bitsPerComponent)
{
    if (!tvkAllockRaw(bitmap, type, pack, width, height, bitsPerComponent))
        return 0;
    memset(bitmap->Data, 0, size_t(bitmap->BytesPerLine) * bitmap->Height);
    return 1;
}

int tvkAllock(TVK_BITMAP* bitmap, int type, int pack, int width, int height)
{
    return tvkAllockEx(bitmap, type, pack, width, height, 8);
}

short tvkAllockSame(TVK_BITMAP* to, int type, const TVK_BITMAP* model)
{
    if (!tvkAllock(to, type, model->Pack, model->Width, model->Height))
        return tvkNoMemory;
    tvkCopyExtendedData(to, model);
    return tvkOk;
}

void* tvkColorMapAllock(int type)
{
    return type == tvkTypePalette ? calloc(1, tvkColorMapSize) : nullptr;
}

void tvkFree(TVK_BITMAP* bitmap)
{
    if (!bitmap->DataNotOwned)
        tvkPixelsFree(bitmap->Data);
    free(bitmap->ColorMap);
    free(bitmap->Comment);
    tvkFreeMetadata(&bitmap->Metadata);
    bitmap->Data = nullptr;
    bitmap->ColorMap = nullptr;
    bitmap->Comment = nullptr;
    bitmap->DataNotOwned = false;
}

void tvkCopyExtendedData(TVK_BITMAP* to, const TVK_BITMAP* from)
{
    to->Origin = from->Origin;
    to->Xdpi = from->Xdpi;
    to->Ydpi = from->Ydpi;
    to->Comment = from->Comment ? MyStrdup(from->Comment) : nullptr;
    to->Metadata = tvkDuplicateMetadata(from->Metadata);
}

void tvkHandOver(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP& result)
{
    if (!to)
        tvkFree(from);
    *(to ? to : from) = result;
}

short tvkGetClippingRect(const TVK_BITMAP* bitmap, const int rect[4], int out[4])
{
    if (!rect || rect[2] == 0 || rect[3] == 0) {
        out[0] = out[1] = 0;
        out[2] = bitmap->Width;
        out[3] = bitmap->Height;
        return tvkOk;
    }
    const int64_t left = std::max(rect[0], 0), top = std::max(rect[1], 0);
    const int64_t right = std::min<int64_t>(int64_t(rect[0]) + rect[2], bitmap->Width);
    const int64_t bottom = std::min<int64_t>(int64_t(rect[1]) + rect[3], bitmap->Height);
    out[0] = int(left);
    out[1] = int(top);
    out[2] = int(std::max<int64_t>(right - left, 0));
    out[3] = int(std::max<int64_t>(bottom - top, 0));
    return left < right && top < bottom ? tvkOk : tvkUnsuitable;
}

short tvkCopy(const TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    if (!to)
        return tvkOk;
    int area[4];
    if (const short stop = tvkGetClippingRect(from, rect, area))
        return stop;
    TVK_BITMAP copy;
    if (!tvkAllockLike(&copy, from, area[2], area[3]))
        return tvkNoMemory;
    for (int y = 0; y < area[3]; ++y)
        tvkCopyPixels(from, area[0], area[1] + y, &copy, 0, y, area[2]);
    *to = copy;
    return tvkOk;
}
