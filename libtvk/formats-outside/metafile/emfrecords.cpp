/*
 * Copies an enhanced metafile record by record and merges runs of bitmap strips into single
 * records on the way. readStrip picks out the records that can be merged, and the JoinedEmf
 * constructor holds them back for as long as each follows the one before. Another record, or the
 * end of the input, first makes it write the held rows as one bitmap, so the drawing order stays
 * the same. The flags and bitmapPlace are worked out in the same pass. SaveEmf builds its file
 * with the two tvkPut functions too.
 */
#include <algorithm>
#include <optional>

#include "libtvk/formats-outside/metafile/emf.h"
#include "libtvk/formats/bmp/layout.h"

namespace {

// Rows of a bitmap that a record draws unscaled.
struct Strip {
    // 64 bits wide, so that a 32-bit place plus a height cannot overflow.
    int64_t x, y;
    Dib bitmap;

    bool follows(const Strip& above) const
    {
        const Dib& other = above.bitmap;
        return x == above.x && y == above.y + other.height && bitmap.width == other.width &&
               bitmap.bits == other.bits && bitmap.colours == other.colours &&
               !memcmp(bitmap.table, other.table, 4 * size_t(bitmap.colours));
    }
};

// Returns nothing for a record that cannot be joined, which the constructor then copies as it is.
// Sizes are compared as unsigned numbers, so a negative height fails the test against the bitmap's
// own.
std::optional<Strip> readStrip(uint32_t type, ByteReader& record)
{
    if (type != EmfSetDiBitsToDevice && type != EmfStretchDiBits)
        return {};
    Strip strip = {int32_t(record.at(24).le32()), int32_t(record.le32()), {}};
    Dib& bitmap = strip.bitmap;
    const uint32_t sourceX = record.le32(), sourceY = record.le32();
    const uint32_t width = record.le32(), height = record.le32();
    const uint32_t header = record.le32(), rows = record.at(56).le32();
    const bool hasOwnColours = record.at(64).le32() == 0;
    bool isUnscaled;
    if (type == EmfSetDiBitsToDevice)  // from the first row on, and all of them
        isUnscaled = record.le32() == 0 && record.le32() == height;
    else
        isUnscaled = record.le32() == emfCopySource && record.le32() == width && record.le32() == height;
    if (!isUnscaled || !hasOwnColours || sourceX || sourceY || !bitmap.readHeader(record.at(header)) ||
        width != uint32_t(bitmap.width) || height < 1 || height > uint32_t(bitmap.height) ||
        (bitmap.isTopFirst && height > 1))
        return {};
    // The record may draw fewer rows than the header declares. From here on the height counts the
    // drawn ones, as follows() and putJoined() expect.
    bitmap.height = int(height);
    return bitmap.readRows(record.at(rows)) ? std::optional(strip) : std::nullopt;
}

// Expects at least one strip, each following the one before. Rows are stored from the bottom up,
// so the lowest strip goes first. Strips at y = 0, 16 and 32 with 16, 16 and 8 rows make a bitmap
// of 32 + 8 - 0 = 40 rows.
void putJoined(ByteWriter& out, const std::vector<Strip>& strips)
{
    Dib whole = strips.front().bitmap;
    whole.height = int(strips.back().y + strips.back().bitmap.height - strips.front().y);
    tvkPutEmfBitmap(out, int(strips.front().x), int(strips.front().y), whole);
    for (auto strip = strips.rbegin(); strip != strips.rend(); ++strip)
        out.put(strip->bitmap.rows, whole.rowBytes() * size_t(strip->bitmap.height));
}

}  // namespace

void tvkPutEmfBitmap(ByteWriter& out, int x, int y, const Dib& bitmap)
{
    const uint32_t left = uint32_t(x), top = uint32_t(y);
    const uint32_t width = uint32_t(bitmap.width), height = uint32_t(bitmap.height);
    const uint32_t colours = DibColorCount(bitmap.bits, 0),
                   given = std::min(colours, uint32_t(bitmap.colours));
    const uint32_t headerBytes = windowsHeaderSize + 4 * colours,
                   pixelBytes = uint32_t(bitmap.rowBytes() * height);
    const uint32_t pixelPlace = emfBitmapRecordSize + headerBytes;
    // The 20 fields fill the 80 bytes of emfBitmapRecordSize. The stated length includes the
    // pixels, so the caller must append exactly pixelBytes. The bounds are inclusive: 100 columns
    // from x = 10 end at 109.
    for (const uint32_t field : {uint32_t(EmfStretchDiBits),
                                 pixelPlace + pixelBytes,
                                 left,
                                 top,
                                 left + width - 1,
                                 top + height - 1,
                                 left,
                                 top,
                                 0u,
                                 0u,
                                 width,
                                 height,
                                 emfBitmapRecordSize,
                                 headerBytes,
                                 pixelPlace,
                                 pixelBytes,
                                 0u,
                                 emfCopySource,
                                 width,
                                 height})
        out.le32(field);
    tvkPutBitmapHeader(out, {bitmap.width, bitmap.height, bitmap.bits, Plain, int(pixelBytes), 0, 0});
    out.put(bitmap.table, 4 * given);
    out.fill(0, 4 * (colours - given));
}

void tvkPutEmfEnd(ByteWriter& out)
{
    for (const uint32_t field : {uint32_t(EmfEnd), emfEndSize, 0u, 16u, emfEndSize})  // no palette
        out.le32(field);
}

JoinedEmf::JoinedEmf(const uint8_t* data, size_t size)
{
    ByteReader in(data, size);
    ByteWriter out;
    std::vector<Strip> strips;
    uint32_t records = 1;  // counts the end record
    bool hasPlus = false, hasOthers = false, isBare = true, isInPath = false;
    const auto endBitmap = [&] {
        if (strips.empty())
            return;
        // This and the next line need the state before putJoined: bitmapPlace is still 0 for the
        // first bitmap, and the bitmap's header will start 80 bytes after the present end.
        isBare &= bitmapPlace == 0 && strips.front().x == 0 && strips.front().y == 0;
        bitmapPlace = out.size() + emfBitmapRecordSize;
        putJoined(out, strips);
        ++records;
        strips.clear();
    };
    for (;;) {
        const uint8_t* const start = in.data();
        const uint32_t type = in.le32(), length = in.le32();
        // A length below 8 would wrap around in the subtraction, so it is tested first.
        isCut = length < 8 || length % 4 != 0 || !in.take(length - 8);
        if (isCut || type == EmfEnd)
            break;
        ByteReader record(start, length);
        const std::optional<Strip> strip = readStrip(type, record);
        if (!strip || (!strips.empty() && !strip->follows(strips.back())))
            endBitmap();
        hasOthers |= type != EmfHeader && type != EmfComment;
        if (strip) {
            strips.push_back(*strip);
            continue;
        }
        hasPlus |= type == EmfComment && record.at(12).accept("EMF+");
        const bool isBackground = type == EmfSelectObject || type == EmfRectangle || type == EmfBitBlt;
        // A comment anywhere, or any record copied after the bitmap, clears this.
        isBare &= bitmapPlace == 0 && (type == EmfHeader || isBackground);
        out.put(start, length);
        ++records;
        isInPath = type == EmfBeginPath || (isInPath && type != EmfEndPath);
        if (isInPath && (type == EmfPolygon || type == EmfPolygon16)) {
            out.le32(EmfCloseFigure);
            out.le32(8);
            ++records;
        }
    }
    endBitmap();
    tvkPutEmfEnd(out);
    isOnlyPlus = hasPlus && !hasOthers;
    isOnlyBitmap = isBare && bitmapPlace > 0;

    // The header states the file's size at 48 and the number of records at 52. Joining and the
    // added records may have changed both.
    const size_t totalsPlace = 48;
    ByteWriter totals;
    totals.le32(uint32_t(out.size()));
    totals.le32(records);
    file.assign(out.data(), out.data() + out.size());
    // A header of 90 bytes, for example, is not a multiple of 4 and ends the loop at once. The
    // file then holds just the 20-byte end record, with no room for totals.
    if (file.size() >= emfHeaderSize)
        memcpy(&file[totalsPlace], totals.data(), totals.size());
}
