// Pictures in memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "libtvk/api/metadata.h"
#include "libtvk/api/result.h"

enum tvkPixelType {
    tvkTypeBit = 1,   // most significant bit first, a set bit is white
    tvkTypeGrey = 2,  // levels from 0 to ColorUsed - 1
    tvkTypePalette = 4,
    tvkTypeRgb = 16,
    tvkTypeRgba = 32,
    tvkTypeBgr = 64,
    tvkTypeAbgr = 128,
    tvkTypeBgra = 256,
    tvkTypeArgb = 512,
    tvkTypeCmyk = 1024,

    tvkThreeByteTypes = tvkTypeRgb | tvkTypeBgr,
    tvkAlphaTypes = tvkTypeRgba | tvkTypeAbgr | tvkTypeBgra | tvkTypeArgb,
    tvkFourByteTypes = tvkAlphaTypes | tvkTypeCmyk,
    tvkTrueColourTypes = tvkThreeByteTypes | tvkFourByteTypes,
};

// The order in which pixels are stored. With no flag set, the top row comes first and runs left to right.
enum tvkOrigin {
    OriginRight = 0x01,    // from right to left
    OriginBottom = 0x10,   // bottom row first
    OriginColumns = 0x80,  // columns stored as rows; in files only, never in a bitmap
};

const int tvkColorMapSize = 1028;      // red, green, blue and alpha planes of 256 bytes, then four bytes
const int tvkColorMapHasAlpha = 1024;  // offset of the byte that is non-zero when the alpha plane is valid

struct TVK_BITMAP {
    int Width, Height;
    int BytesPerLine;
    int Type;               // one tvkPixelType
    uint16_t BytePerPixel;  // 1 for one bit per pixel too
    uint16_t BitsPerComponent;
    uint16_t ComponentsPerPixel;
    uint16_t Pack;    // the length of a row is padded to a multiple of this many bytes
    uint16_t Origin;  // tvkOrigin
    int Xdpi, Ydpi;
    int16_t ColorUsed;
    int16_t TransparentIndex;  // -1 for none
    unsigned char* ColorMap;   // tvkColorMapSize bytes, palette pictures only
    unsigned char* Data;
    _tvk_metadatentry* Metadata;
    char* Comment;
    bool DataNotOwned;
};

inline unsigned char* tvkRow(const TVK_BITMAP* bitmap, int y)
{
    return bitmap->Data + ptrdiff_t(y) * bitmap->BytesPerLine;
}

// These two return 1 on success and 0 when out of memory.
int tvkAllock(TVK_BITMAP* bitmap, int type, int pack, int width, int height);
int tvkAllockEx(TVK_BITMAP* bitmap, int type, int pack, int width, int height, int bitsPerComponent);
// A bitmap with the model's size, row alignment and extended data; tvkOk or tvkNoMemory.
short tvkAllockSame(TVK_BITMAP* to, int type, const TVK_BITMAP* model);
void* tvkColorMapAllock(int type);
void tvkFree(TVK_BITMAP* bitmap);
void tvkCopyExtendedData(TVK_BITMAP* to, const TVK_BITMAP* from);
short tvkCopy(const TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
short tvkGetClippingRect(const TVK_BITMAP* bitmap, const int rect[4], int out[4]);

inline int tvkGetBitAtBuffer(const unsigned char* row, int x)
{
    return row[x >> 3] >> (7 - (x & 7)) & 1;
}
inline void tvkSetBitAtBuffer(unsigned char* row, int x)
{
    row[x >> 3] |= 0x80 >> (x & 7);
}
inline void tvkCleanAndSetBitAtBuffer(unsigned char* row, int x, int bit)
{
    row[x >> 3] = (row[x >> 3] & ~(0x80 >> (x & 7))) | (bit ? 0x80 >> (x & 7) : 0);
}

void* tvkMemoryAlloc(size_t size);
void tvkMemoryFree(void* memory);

// Byte positions inside a true-colour pixel; alpha is -1 when there is none.
void GetComponentIndex(const TVK_BITMAP* bitmap, int* red, int* green, int* blue, int* alpha);
