/*
 * Turns a stored row into the row that is delivered: packed bits, one byte per pixel, or three or
 * four channel bytes. tvkFindRowLayout chooses a finder for samples, planes or packed pixels, and
 * the finder sets the type, the pixel size, the channel order and a Convert function from the
 * first half of the code. With Merges set, Convert adds just the plane it is given, so the row
 * must keep what earlier planes wrote. tvkStoredBytes computes the size of the stored rows from
 * the same fields and flags.
 */
#include "libtvk/core/rows/rowlayout.h"

#include <algorithm>

#include "libtvk/core/fast.h"

namespace {

typedef const unsigned char* Stored;

void copyBits(const RowLayout&, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    // Rounded up to whole bytes: 10 pixels take 2, and the unused bits of the last byte are copied
    // as they are.
    memcpy(row, stored, size_t(pixels + 7) / 8);
}

void packBytes(const RowLayout&, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    // The loop writes nothing for zero pixels, so the row has to start cleared.
    memset(row, 0, size_t(pixels + 7) / 8);
    for (int x = 0; x < pixels; ++x)
        if (stored[x])
            tvkSetBitAtBuffer(row, x);
}

void copyBytes(const RowLayout& layout, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    memcpy(row, stored, size_t(pixels) * layout.PixelBytes);
}

// Damaged files can hold indexes beyond the last colour.
void maskBytes(const RowLayout&, const _ld_info& info, int, Stored stored, unsigned char* row, int pixels)
{
    const unsigned char mask = (unsigned char)((1 << info.BitsPerPlane) - 1);
    for (int x = 0; x < pixels; ++x)
        row[x] = stored[x] & mask;
}

void unpackBits(const RowLayout&, const _ld_info& info, int, Stored stored, unsigned char* row, int pixels)
{
    const int bits = info.BitsPerPlane, mask = (1 << bits) - 1;
    int at = 0;
    for (int x = 0; x < pixels; ++x, at += bits) {
        const Stored two = stored + (at >> 3);
        // Both bytes form a 16-bit window. With 3 bits, pixel 1 starts at bit 3 and has shift 10,
        // so the first byte is enough; pixel 2 starts at bit 6 and has shift 7, so it needs the
        // second byte too. Reading that byte only then keeps the last pixel from reaching past the
        // stored row.
        const int shift = 16 - (at & 7) - bits;
        // The second byte belongs to the pixel only when it does not end in the first.
        row[x] = (two[0] << 8 | (shift < 8 ? two[1] : 0)) >> shift & mask;
    }
}

void unpackNibbles(const RowLayout&, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    for (int x = 0; x + 1 < pixels; x += 2) {
        row[x] = stored[x / 2] >> 4;
        row[x + 1] = stored[x / 2] & 15;
    }
    // An odd last pixel has only the high half of its byte: with 5 pixels, the high half of byte
    // 2.
    if (pixels & 1)
        row[pixels - 1] = stored[pixels / 2] >> 4;
}

// Planes of single bits: the n-th plane holds bit n of the pixel's value, whose bytes are the channels.
void joinBitPlanes(const RowLayout& layout, const _ld_info& info, int, Stored stored, unsigned char* row,
                   int pixels)
{
    const int planes = info.NumberOfPlanes, size = layout.PixelBytes;
    const bool words = info.Flags & FlagAtariPlanes;
    // With FlagAtariPlanes the planes alternate in 2-byte words of 16 pixels. Otherwise each plane
    // has the whole row in one piece, BytesPerPlane long or, if that is 0, just long enough for
    // the pixels.
    const size_t planeStep = words ? 2 : info.BytesPerPlane ? info.BytesPerPlane : size_t(pixels + 7) / 8;
    // Eight planes make one channel byte, so of 24 planes, planes 8 to 15 go to the place in
    // Order[1].
    for (int lowest = 0; lowest < planes; lowest += 8) {
        unsigned char* const channel = row + layout.Order[lowest / 8];
        const int bits = std::min(planes - lowest, 8);
        for (int x = 0; x < pixels; x += 8) {
            // With words and 4 planes, pixel 24 gives 1 * 4 * 2 + 1 = 9: the second byte in the
            // second group of 8 bytes.
            const Stored byte = stored + (words ? (x >> 4) * planes * 2 + (x >> 3 & 1) : x >> 3);
            uint64_t levels = 0;
            for (int bit = 0; bit < bits; ++bit)
                levels |= tvkSpreadBits(byte[(lowest + bit) * planeStep]) << bit;
            // levels holds one byte for each of eight pixels, the leftmost lowest. The bound cuts
            // the last group short when the width is no multiple of 8.
            for (int i = x; i < std::min(x + 8, pixels); ++i, levels >>= 8)
                channel[ptrdiff_t(i) * size] = (unsigned char)levels;
        }
    }
}

// Merges one bit plane of a palette index, for planes that are delivered as separate rows.
void mergeIndexPlane(const RowLayout& layout, const _ld_info& info, int plane, Stored stored,
                     unsigned char* row, int pixels)
{
    // The bits are merged with OR, so the row must be zero before the first plane. With 1 bit per
    // plane, plane 10 has shift 10 and sets bit 2 of the channel in Order[1].
    const int bits = info.BitsPerPlane, mask = (1 << bits) - 1, shift = plane * bits;
    const int size = layout.PixelBytes;
    unsigned char* const channel = row + layout.Order[shift >> 3];
    for (int x = 0; x < pixels; ++x) {
        const int at = x * bits;
        const int value = stored[at >> 3] >> (8 - (at & 7) - bits) & mask;
        channel[ptrdiff_t(x) * size] |= (unsigned char)(value << (shift & 7));
    }
}

void mergeBytePlane(const RowLayout& layout, const _ld_info& info, int plane, Stored stored,
                    unsigned char* row, int pixels)
{
    const int size = layout.PixelBytes;
    // Of a 16-bit sample only the second byte is kept, which step - 1 selects.
    const int step = info.BitsPerPlane > 8 ? 2 : 1;
    unsigned char* const channel = row + layout.Order[plane & 3];
    for (int x = 0; x < pixels; ++x)
        channel[ptrdiff_t(x) * size] = stored[x * step + step - 1];
}

void joinBytePlanes(const RowLayout& layout, const _ld_info& info, int, Stored stored, unsigned char* row,
                    int pixels)
{
    // Two planes in a 3-byte pixel leave one channel that no plane writes; it must be zero rather
    // than old data.
    if (info.NumberOfPlanes < layout.PixelBytes)
        memset(row, 0, size_t(pixels) * layout.PixelBytes);
    for (int plane = 0; plane < info.NumberOfPlanes; ++plane)
        mergeBytePlane(layout, info, plane, stored + ptrdiff_t(plane) * info.BytesPerPlane, row, pixels);
}

void swapBgr(const RowLayout&, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    tvkSwapThree(stored, row, pixels);
}

void moveFour(const RowLayout& layout, const _ld_info&, int, Stored stored, unsigned char* row, int pixels)
{
    tvkMoveFour(stored, row, pixels, layout.Order);
}

// Widens a field to 8 bits by repeating its top bits below it, so that 0 stays 0 and the largest
// value becomes 255. With 5 bits, 31 gives 248 | 7 = 255 and 16 gives 128 | 4 = 132. bits must be
// from 4 to 8, or a shift count would be negative.
struct WordChannel {
    int shift, bits;
    unsigned char level(unsigned word) const
    {
        const unsigned value = word >> shift & ((1u << bits) - 1);
        return (unsigned char)(value << (8 - bits) | value >> (2 * bits - 8));
    }
};

void expandWords(const RowLayout&, const _ld_info& info, int, Stored stored, unsigned char* row, int pixels)
{
    // Without a flag the word is 5-5-5 with red on top. The first flag that matches wins, and a
    // branch changes only the fields that differ. With Flag5515, bit 5 lies between green and blue
    // and is ignored.
    WordChannel red = {10, 5}, green = {5, 5}, blue = {0, 5};
    if (info.Flags & Flag565)
        red = {11, 5}, green = {5, 6};
    else if (info.Flags & Flag555Bgr && info.BitsPerPlane == 15)
        red = {0, 5}, blue = {10, 5};
    else if (info.Flags & Flag4444)
        red = {12, 4}, green = {8, 4}, blue = {4, 4};
    else if (info.Flags & Flag4444Low)
        red = {8, 4}, green = {4, 4}, blue = {0, 4};
    else if (info.Flags & Flag5515)
        red = {11, 5}, green = {6, 5};
    for (int x = 0; x < pixels; ++x) {
        // The low byte comes first in the file, whatever the byte order of the machine.
        const unsigned word = stored[2 * x] | stored[2 * x + 1] << 8;
        row[3 * x] = red.level(word);
        row[3 * x + 1] = green.level(word);
        row[3 * x + 2] = blue.level(word);
    }
}

// Samples of 8 or 16 bits, one after another.
void joinSamples(const RowLayout& layout, const _ld_info& info, int, Stored stored, unsigned char* row,
                 int pixels)
{
    const int samples = info.ComponentsPerPixel, size = layout.PixelBytes;
    const int step = info.BitsPerPlane > 8 ? 2 : 1;
    for (int x = 0; x < pixels; ++x, row += size)
        for (int i = 0; i < samples; ++i, stored += step)
            row[layout.Order[i]] = stored[step - 1];
}

void joinGreyAndAlpha(const RowLayout&, const _ld_info& info, int, Stored stored, unsigned char* row,
                      int pixels)
{
    const int step = info.BitsPerPlane > 8 ? 2 : 1;
    for (int x = 0; x < pixels; ++x, row += 4, stored += 2 * step) {
        // Grey is repeated in three channels, and the second sample becomes the fourth.
        memset(row, stored[step - 1], 3);
        row[3] = stored[2 * step - 1];
    }
}

bool isPlain(const RowLayout& layout)
{
    // The fourth entry needs no test: in the tables of tvkChannelOrder it is 3 whenever the others
    // are 0, 1, 2.
    return layout.Order[0] == 0 && layout.Order[1] == 1 && layout.Order[2] == 2;
}

void setTrueColour(RowLayout* layout, const _ld_info& info, int channels)
{
    const bool cmyk = info.Flags & (FlagCmyk | FlagInvertedCmyk);
    layout->Type = channels < 4 ? tvkTypeRgb : cmyk ? tvkTypeCmyk : tvkTypeRgba;
    layout->PixelBytes = channels < 4 ? 3 : 4;
    const int* const order = tvkChannelOrder(info.Flags, channels, info.NumberOfPlanes > 1);
    std::copy(order, order + 4, layout->Order);
}

bool findSampleLayout(const _ld_info& info, RowLayout* layout)
{
    const int samples = info.ComponentsPerPixel;
    // Order has four entries, so joinSamples can't place more samples than that.
    if (samples > 4 || (info.BitsPerPlane != 8 && info.BitsPerPlane != 16))
        return false;
    if (samples == 1) {
        layout->Type = tvkTypeGrey;
        layout->PixelBytes = 1;
    } else {
        setTrueColour(layout, info, samples == 2 ? 4 : samples);
    }
    layout->Merges = info.Flags & FlagSeparatePlanes && samples > 1;
    layout->Convert = samples == 2 ? joinGreyAndAlpha : layout->Merges ? mergeBytePlane : joinSamples;
    // Grey with alpha in separate planes is refused, because joinGreyAndAlpha expects both samples
    // side by side in one row.
    return samples != 2 || !layout->Merges;
}

bool findPlaneLayout(const _ld_info& info, RowLayout* layout)
{
    const int planes = info.NumberOfPlanes, bits = info.BitsPerPlane, depth = planes * bits;
    layout->Merges = info.Flags & FlagSeparatePlanes;
    if (depth <= 8) {
        layout->Type = tvkTypeGrey;
        layout->PixelBytes = 1;
    } else if (depth == 24 || depth == 32) {
        setTrueColour(layout, info, depth / 8);
    } else if (planes == 2 && bits == 8) {  // two bands of a satellite or microscope: red and green
        setTrueColour(layout, info, 3);
    } else {
        return false;
    }
    // Where bits divides 8, no value crosses a byte boundary, which mergeIndexPlane relies on. Two
    // planes of 3 bits match no branch, so the result is false as long as Convert was null on
    // entry.
    if (bits == 8)
        layout->Convert = layout->Merges ? mergeBytePlane : joinBytePlanes;
    else if (layout->Merges && 8 % bits == 0)
        layout->Convert = mergeIndexPlane;
    else if (bits == 1)
        layout->Convert = joinBitPlanes;
    else if (8 % bits == 0)
        layout->Convert = [](const RowLayout& l, const _ld_info& i, int, Stored stored, unsigned char* row,
                             int n) {
            // mergeIndexPlane only adds bits, so the row is cleared once before all planes.
            memset(row, 0, size_t(n) * l.PixelBytes);
            for (int plane = 0; plane < i.NumberOfPlanes; ++plane)
                mergeIndexPlane(l, i, plane, stored + ptrdiff_t(plane) * i.BytesPerPlane, row, n);
        };
    return layout->Convert;
}

bool findChunkyLayout(const _ld_info& info, RowLayout* layout)
{
    const int bits = info.BitsPerPlane;
    if (bits == 1) {
        layout->Type = tvkTypeBit;
        layout->Convert = info.Flags & FlagBytePerPixel ? packBytes : copyBits;
    } else if (bits <= 8) {
        layout->Type = tvkTypeGrey;
        layout->PixelBytes = 1;
        // Indexes stored one to a byte are masked, packed ones are unpacked. For 4 bits
        // unpackNibbles gives the same result as unpackBits, but takes two pixels from each byte.
        layout->Convert = bits == 8                       ? copyBytes
                          : info.Flags & FlagBytePerPixel ? maskBytes
                          : bits == 4                     ? unpackNibbles
                                                          : unpackBits;
    } else if (bits >= 12 && bits <= 16) {
        layout->Type = tvkTypeRgb;
        layout->PixelBytes = 3;
        layout->Convert = expandWords;
    } else if (bits == 24 || bits == 32) {
        setTrueColour(layout, info, bits / 8);
        // Three channels can only be in plain or reversed order, so swapBgr needs no table. Four
        // channels have more orders, and moveFour reads them from Order.
        layout->Convert = isPlain(*layout) ? copyBytes : bits == 24 ? swapBgr : moveFour;
    }
    return layout->Convert;
}

}  // namespace

// Entry i is the place in the delivered pixel for stored channel i: with argb the first stored
// byte goes to place 3. FlagBgr reverses all four channels of a packed pixel, but leaves a fourth
// plane last. The tables are static, so the pointer stays valid.
const int* tvkChannelOrder(uint32_t flags, int channels, bool planes)
{
    static const int rgba[] = {0, 1, 2, 3}, bgra[] = {2, 1, 0, 3}, abgr[] = {3, 2, 1, 0},
                     argb[] = {3, 0, 1, 2};
    if (flags & FlagBgr)
        return channels == 4 && !planes ? abgr : bgra;
    if (flags & FlagBgra)
        return bgra;
    return channels == 4 && flags & FlagArgb ? argb : rgba;
}

bool tvkFindRowLayout(const _ld_info& info, RowLayout* layout)
{
    if (info.ComponentsPerPixel > 0)
        return findSampleLayout(info, layout);
    return info.NumberOfPlanes > 1 ? findPlaneLayout(info, layout) : findChunkyLayout(info, layout);
}

// Also true for 24 and 32 bits in plain order, but not for single bits, which copyBits handles.
bool tvkIsCopy(const RowLayout& layout)
{
    return layout.Convert == copyBytes;
}

int64_t tvkStoredBytes(const _ld_info& info, int64_t pixels)
{
    const bool separate = info.Flags & FlagSeparatePlanes;
    if (info.ComponentsPerPixel > 0)
        return pixels * (info.BitsPerPlane > 8 ? 2 : 1) * (separate ? 1 : info.ComponentsPerPixel);
    // Whole words of 16 pixels, with all planes counted: 20 pixels in 4 planes take 2 * 2 * 4 = 16
    // bytes.
    if (info.Flags & FlagAtariPlanes && info.NumberOfPlanes > 1)
        return (pixels + 15) / 16 * 2 * info.NumberOfPlanes;
    // Pixels of 9 to 16 bits count as two bytes, which is what expandWords reads for each.
    const int bits = info.Flags & FlagBytePerPixel && info.BitsPerPlane < 8 ? 8
                     : info.BitsPerPlane > 8 && info.BitsPerPlane <= 16     ? 16
                                                                            : info.BitsPerPlane;
    // Each plane is rounded up by itself: 10 pixels in 3 planes of 1 bit take 2 * 3 = 6 bytes, or
    // 2 when the planes are separate.
    return (pixels * bits + 7) / 8 * (separate ? 1 : info.NumberOfPlanes);
}

void tvkMirrorRow(unsigned char* row, int pixels, int pixelBytes)
{
    // Whole pixels change places, so the channels inside each keep their order. The middle pixel
    // of an odd width stays, and a width of 0 or 1 does nothing.
    for (ptrdiff_t left = 0, right = pixels - 1; left < right; ++left, --right)
        std::swap_ranges(row + left * pixelBytes, row + (left + 1) * pixelBytes, row + right * pixelBytes);
}

TVK_FAST
void tvkSwapThree(const unsigned char* from, unsigned char* to, int pixels)
{
    // The two rows must not be the same: the first assignment would overwrite the byte that the
    // third one reads.
    for (int x = 0; x < pixels; ++x) {
        to[3 * x] = from[3 * x + 2];
        to[3 * x + 1] = from[3 * x + 1];
        to[3 * x + 2] = from[3 * x];
    }
}

TVK_FAST
void tvkMoveFour(const unsigned char* from, unsigned char* to, int pixels, const int places[4])
{
    // Places become bit shifts. On a little-endian machine the low byte of in is the first stored
    // one, and {2, 1, 0, 3} moves it up by 16 bits to the third place.
    const int a = 8 * places[0], b = 8 * places[1], c = 8 * places[2], d = 8 * places[3];
    for (int x = 0; x < pixels; ++x) {
        uint32_t in;
        // Copying through a local avoids any need for aligned rows.
        memcpy(&in, from + 4 * x, 4);
        const uint32_t out = (in & 255) << a | (in >> 8 & 255) << b | (in >> 16 & 255) << c | in >> 24 << d;
        memcpy(to + 4 * x, &out, 4);
    }
}
