// Commodore 64 files other than screen dumps: clip art, printed pages, GeoPaint documents and GoDot pictures.
#include <algorithm>

#include "libtvk/formats-special/homecomputer/screenmemory.h"

namespace {

// The loaders find the picture's size in header bytes, in the file size or in constants, set up a
// Raster with it and hand over the pixels. Plain rows go straight from the stream through
// readStoredRows. Pictures kept as cells of 8 bytes are first gathered in memory, unpacked where
// they are packed, and then passed to readCells. A loader that tests its file returns
// tvkNotRecognised before anything is drawn. The table at the end ties the loaders to names,
// extensions and signatures.
short LoadPrintMaster(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 7);
    if (!head.accept("PwU\0\x34\0\xB4") && !head.accept("PwX\0\x34\0\xB4"))
        return tvkNotRecognised;
    Raster raster("Print Master", 88, 52, 1);
    raster.invert();
    // 88 pixels fill only 11 bytes, but the rows lie 12 bytes apart, hence the explicit distance.
    return readStoredRows(stream, context, raster, {8, 12});
}

short LoadPrintShop(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The size alone tells the two kinds apart: 2 + 88 * 52 / 8 = 574 bytes, or 2 + 48 * 45 / 8 =
    // 272.
    const bool large = stream->Size == 574;
    if (!large && stream->Size != 272)
        return tvkNotRecognised;
    Raster raster("Print Shop", large ? 88 : 48, large ? 52 : 45, 1);
    raster.invert();
    return readStoredRows(stream, context, raster, 2);
}

short LoadNewsroom(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 10);
    const int top = head.at(4).u8(), bottom = head.u8(), left = head.u8(), right = head.u8();
    const int count = head.u8(), flag = head.u8();
    // Rounds up to a multiple of 8: left 0 and right 83 make 84 pixels, which are stored as 88.
    const auto wholeCells = [](int pixels) { return (pixels + 7) / 8 * 8; };
    Raster raster("NewsRoom", wholeCells(right - left + 1), wholeCells(bottom - top), 1);
    // The start of the rows depends on the header: a count of 2 gives byte 52, a count and flag of
    // 0 give 26, and a count of 0 with another flag gives 10, right after the bytes read here.
    return readStoredRows(stream, context, raster, count > 0 || flag == 0 ? 26 + 13 * count : 10);
}

short LoadPrintFox(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int stored = 1, escape = 0x9B;
    const size_t longestFile = 2 << 20;  // enough for the largest page
    ByteReader in(stream, longestFile);
    const int kind = in.u8();
    int rows = kind == 'G' ? 50 : 25, columns = kind == 'G' ? 80 : 40;
    if (kind == 'P') {
        // Both sizes are single bytes, so a page has at most 255 * 255 cells, or 520200 bytes once
        // unpacked.
        rows = in.u8();
        columns = in.u8();
        in.skip(size_t(4 * rows + 2));
    } else if (kind != 'G' && kind != 'B' && kind != stored) {
        return tvkNotRecognised;
    }
    Raster raster("Printfox/Pagefox", 8 * columns, 8 * rows, 1);
    raster.invert();
    const size_t size = size_t(raster.storedBytes());
    if (kind == stored) {
        // Stored cells must be there in full; a shorter file is not recognised.
        const uint8_t* const cells = in.take(size);
        giveBack(stream, in);
        return cells ? readCells(stream, context, raster, cells, size) : short(tvkNotRecognised);
    }
    // A text file may start with one of these letters too, but contains no runs.
    if (!std::count(in.data(), in.data() + in.left(), escape))
        return tvkNotRecognised;
    const std::vector<uint8_t> cells =
        unpackRuns(in, size, escape, kind == 'P' ? Run::CountOr256Value : Run::WordCountValue);
    giveBack(stream, in);
    return readCells(stream, context, raster, cells.data(), cells.size());
}

// The colours that follow the cells are not used.
void unpackGeoRecord(ByteReader& in, ByteSink& cells)
{
    while (cells.wants(in) && in.left() > 1) {
        const size_t code = in.u8();
        // Above 128, one byte is repeated; from 65 to 127, a pattern of 8 bytes; up to 64, the
        // bytes are copied once. So 131 writes one byte 3 times, 67 writes 24 bytes, and 5 copies
        // 5.
        const size_t size = code > 128 ? 1 : code == 128 ? 0 : code > 64 ? 8 : code;
        if (const uint8_t* const bytes = in.take(size))
            cells.repeat(bytes, size, code > 128 ? code - 128 : code > 64 ? code - 64 : 1);
    }
}

// A GEOS file, in blocks of 254 bytes. The directory entry, the info block and the index are followed by the
// records, each with two rows of cells.
short LoadGeopaint(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t block = 254, records = 45, recordBytes = 2 * 640;
    ByteReader index(stream, 3 * block);
    if (!index.at(21).accept("\1\7") || index.at(3 * block).cut())
        return tvkNotRecognised;
    index.at(2 * block);
    ByteReader in = pixelData(stream, context, 3 * block);
    // Starts as zeros, so a record that is absent or ends early leaves blank rows. 45 records of
    // 1280 bytes make 57600, just what 640 x 720 pixels need.
    std::vector<uint8_t> cells(records * recordBytes);
    size_t sound = 0;
    for (; sound < cells.size(); sound += recordBytes) {
        const size_t blocks = index.u8(), usedOfLast = index.u8();
        // An absent record takes no space in the file, but still counts as two rows of the
        // picture.
        if (blocks == 0)
            continue;
        const size_t size = (blocks - 1) * block + usedOfLast;
        // The record gets a reader of its own, so `in` stays at the record's first block until the
        // skip below.
        ByteReader record(in.data(), std::min(size, in.left()));
        ByteSink out(&cells[sound], recordBytes);
        unpackGeoRecord(record, out);
        // The stored byte count of the last block is one too high.
        if (!out.full() && in.left() + 1 < size)
            break;
        // Records start on whole blocks: with 3 blocks and 101 in the last, 609 bytes are unpacked
        // but 762 skipped.
        in.skip(blocks * block);
    }
    Raster raster("GeoPaint", 640, 720, 1);
    raster.invert();
    return readCells(stream, context, raster, cells.data(), sound);
}

const uint32_t GoDotPalette[16] = {0x000000, 0x0000AA, 0x664400, 0x333333, 0x880000, 0xCC44CC,
                                   0xDD8855, 0x777777, 0x0088FF, 0xFF7777, 0x00CC55, 0xBBBBBB,
                                   0xAAFFEE, 0xEEEE77, 0xAAFF66, 0xFFFFFF};

short LoadGoDot(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 8);
    const bool isClip = head.accept("GOD1");
    if (!isClip && !head.accept("GOD0"))
        return tvkNotRecognised;
    const int columns = isClip ? head.at(6).u8() : 40, rows = isClip ? head.u8() : 25;
    Raster raster(isClip ? "GoDot clip" : "GoDot", 8 * columns, 8 * rows, 4);
    raster.setColours(GoDotPalette, 16);
    // The position is 4 after the signature alone, and 8 once a clip's two size bytes are read.
    ByteReader in = pixelData(stream, context, int64_t(head.position()));
    const std::vector<uint8_t> cells =
        unpackRuns(in, size_t(raster.storedBytes()), 0xAD, Run::CountOr256Value);
    return readCells(stream, context, raster, cells.data(), cells.size());
}

}  // namespace

extern const FormatRows c64PrintFormats = {
    formatRow("pm", "Print Master", "pm").reads(LoadPrintMaster),
    formatRow("psa", "Print Shop", "psa,psb").exactSize().reads(LoadPrintShop),
    formatRow("nsr", "NewsRoom", "nsr,ph,bn").signature("\0\xA0").weak().reads(LoadNewsroom).byContent(),
    formatRow("prx", "Printfox/Pagefox", "bs,pg,gb").weak().reads(LoadPrintFox),
    formatRow("geo", "GeoPaint", "geo").signature("Paint Image", 254 + 75).reads(LoadGeopaint),
    formatRow("god", "GoDot", "4bt,4bit,clp").signature("GOD").reads(LoadGoDot).byContent(),
};
