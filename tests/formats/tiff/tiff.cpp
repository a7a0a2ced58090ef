/*
 * Builds small TIFF files in memory, loads them and compares the pixels, metadata, flags and error
 * texts with what is expected. Two tables pair finished files with their pixels and hand them to
 * CaseRows, and the tests further down make their own files and read them through Loaded. Strips,
 * JPEG data and lower directories have to be added to a TiffFile before the directory that points
 * to them, because adding them is what yields their offsets. The layout helpers write one
 * formula's samples in many arrangements, so that the loaded pictures can be compared with each
 * other.
 */
#include <gtest/gtest.h>
#include <algorithm>

#include "libtvk/core/exif/exif.h"
#include "libtvk/core/module.h"
#include "libtvk/formats/tiff/data.h"
#include "libtvk/formats/tiff/directory.h"
#include "tests/formats/cases.h"
#include "tests/formats/tifffile.h"

namespace {

// ---- Rows of the common tables ----

std::vector<Colour> greys(const std::vector<int>& levels)
{
    // Each level becomes an opaque colour with equal red, green and blue, so a row can list one
    // number for a pixel even when the file is a bit or an RGB picture.
    std::vector<Colour> colours;
    for (const int level : levels)
        colours.push_back({level, level, level, 255});
    return colours;
}

// The height isn't passed: it is the number of pixels divided by the width, so pixels must hold
// whole rows. Six pixels with a width of 2 make a picture of 3 rows. The flags are those the load
// is expected to report, none by default.
ReaderCase reader(const char* what, const Bytes& file, int type, int width, const std::vector<Colour>& pixels,
                  uint32_t flags = 0)
{
    return {"tiff", what, file, type, width, int(pixels.size()) / width, pixels, false, flags};
}

// "#" is black.
const char faxPicture[] =
    "...####....."
    "..#####....."
    "............"
    "####......##";

// Every fax coding describes the same picture, so only the codes differ. In the codes the spaces
// merely part the runs: "1000 011 1100" is 3 white, 4 black and 5 white, the 12 pixels of the
// first row. A row begins with a white run, so the last one, which starts black, needs 00110101, a
// white run of length 0.
ReaderCase faxReader(const char* what, int compression, int options, const char* codes)
{
    std::vector<int> levels;
    for (const char* dot = faxPicture; *dot; ++dot)
        levels.push_back(*dot == '#' ? 0 : 255);
    // White is 0 in the file, as is usual for fax, while the expected levels say 255 for white;
    // the reader has to turn the bits around.
    const Page page = {12, 4, 1, 1, TiffWhiteIsZero, uint32_t(compression)};
    const Bytes bytes = file(page, bits(codes), {{TiffT4Options, Long, {uint32_t(options)}}});
    return reader(what, bytes, tvkTypeBit, 12, greys(levels));
}

// Splits a JPEG file for TIFF's way of sharing tables: either the quantisation and Huffman tables
// alone, or the file without them. Both halves start with the two bytes of the start marker, so
// each is a JPEG stream of its own.
Bytes jpegTables(const Bytes& jpeg, bool without)
{
    Bytes tables = jpeg.substr(0, 2), rest = tables;
    size_t at = 2;
    // The condition is tested after a segment was copied, so the scan header (DA) still goes to
    // rest, and at then points to the coded data behind it.
    for (char marker = 0; marker != '\xDA';) {
        marker = jpeg[at + 1];
        // The stored length is big-endian and counts its own two bytes but not the two of the
        // marker, hence the 2 at the end: length bytes 0 and 67 mean a segment of 69 bytes. The
        // masks with 255 undo the sign that a char may have.
        const size_t length = size_t((jpeg[at + 2] & 255) << 8 | (jpeg[at + 3] & 255)) + 2;
        (marker == '\xDB' || marker == '\xC4' ? tables : rest) += jpeg.substr(at, length);
        at += length;
    }
    // The tables need an end marker added, whereas the other half still has the one at the end of
    // the original data.
    return without ? rest + jpeg.substr(at) : tables + "\xFF\xD9";
}

// The same grey picture of 8 x 2 pixels in both ways TIFF can hold JPEG. The newer way puts the
// shared tables in a field and the rest in the strip; the old way stores the JPEG file whole and
// points to it. The fields in more are added to either, and are taken by value so that they can be
// extended here.
Bytes jpegFile(bool old, std::vector<Field> more = {})
{
    JpegFile picture = {8, 2, 100};
    picture.channels = 1;
    const Bytes jpeg = makeJpeg(picture);
    Page page = {8, 2, 8, 1, TiffBlackIsZero, TiffJpeg};
    if (!old) {
        more.push_back({TiffJpegTables, jpegTables(jpeg, false), Undefined});
        return file(page, jpegTables(jpeg, true), more);
    }
    // The page has to be changed before fieldsOf reads it, or the file would still claim the newer
    // coding.
    page.compression = TiffOldJpeg;
    TiffFile tiff;
    more.push_back({TiffJpegInterchangeFormat, Long, {tiff.add(jpeg)}});
    return tiff.with(fieldsOf(page, more));
}

// The bare tables of a JPEG file, each in a place of its own: those with this marker whose id is in this half
// of its byte.
uint32_t addTable(TiffFile* tiff, const Bytes& tables, const char* marker, char kind)
{
    // Byte 4 of a segment holds the table's id, behind two bytes of marker and two of length. Its
    // upper half is 0 for a DC table and 1 for an AC table, which share the marker C4. The table
    // asked for must be present, since the search doesn't stop for a missing one.
    size_t at = tables.find(marker);
    while (tables[at + 4] >> 4 != kind)
        at = tables.find(marker, at + 1);
    // The length counts its own two bytes and the id, so 3 come off: a usual AC table with length
    // 181 leaves 178 bytes. Only the low length byte is read, which limits this to segments
    // shorter than 256 bytes that hold one table.
    return tiff->add(tables.substr(at + 5, size_t(tables[at + 3] & 255) - 3));
}

// The tables in one place or each in its own, and strips that each begin anew.
ReaderCase oldJpegInStrips(bool hasBareTables)
{
    TiffFile tiff;
    Bytes tables;
    std::vector<uint32_t> places, sizes;
    std::vector<int> levels;
    // Three JPEG files of 2 x 8 pixels become the three strips of one picture of 2 x 24. Each has
    // a level of its own, so a strip that is lost, repeated or out of order shows.
    for (const int level : {40, 200, 120}) {
        const Bytes jpeg = makeJpeg({2, 8, level, 1});
        // The first strip keeps its scan header; the later ones skip it and hold coded data alone.
        // The header of a scan with one channel is 10 bytes long: 2 of marker and 8 of content.
        const size_t scan = jpeg.rfind("\xFF\xDA"), start = places.empty() ? scan : scan + 10;
        // Overwritten in each round, so the tables of the last JPEG serve all three strips. That
        // holds as long as makeJpeg uses the same tables whatever the level.
        tables = jpeg.substr(0, scan);
        // The end marker, 2 bytes, is left out, because the strips are parts of one stream.
        sizes.push_back(uint32_t(jpeg.size() - 2 - start));
        places.push_back(tiff.add(jpeg.substr(start, sizes.back())));
        levels.insert(levels.end(), 2 * 8, level);
    }
    std::vector<Field> fields = {
        {TiffStripOffsets, Long, places}, {TiffStripByteCounts, Long, sizes}, {TiffRowsPerStrip, Short, {8}}};
    // Both lists are built, so the file contains the tables in both forms, but its directory
    // points only to the form that was chosen.
    const std::vector<Field> bare = {{TiffJpegQTables, Long, {addTable(&tiff, tables, "\xFF\xDB", 0)}},
                                     {TiffJpegDcTables, Long, {addTable(&tiff, tables, "\xFF\xC4", 0)}},
                                     {TiffJpegAcTables, Long, {addTable(&tiff, tables, "\xFF\xC4", 1)}}};
    const std::vector<Field> whole = {{TiffJpegInterchangeFormat, Long, {tiff.add(tables)}},
                                      {TiffJpegInterchangeLength, Long, {uint32_t(tables.size())}}};
    for (const Field& field : hasBareTables ? bare : whole)
        fields.push_back(field);
    return reader(hasBareTables ? "old JPEG with bare tables" : "old JPEG in strips",
                  tiff.with(fieldsOf({2, 24, 8, 1, TiffBlackIsZero, TiffOldJpeg}, fields)), tvkTypeGrey, 2,
                  greys(levels));
}

ReaderCase blocksBelowThePicture()
{
    // The picture has 3 rows while blocks are 2 rows high, so the second row of blocks reaches one
    // row below it. The width is even and a whole number of blocks.
    const int width = 24;
    Bytes blocks;
    // A block is four brightness values and then two of colour; \200 is 128, which means no
    // colour, so the pixels come out grey. The upper blocks give 1 2 over 3 4 and the lower ones 5
    // 6 over 7 7. The sevens lie outside, and must not turn up in the result.
    for (const char* const block : {"\1\2\3\4\200\200", "\5\6\7\7\200\200"})
        for (int x = 0; x < width; x += 2)
            blocks += block;
    std::vector<int> levels;
    // Row 0 alternates 1 and 2, row 1 has 3 and 4, row 2 has 5 and 6. For i = 49, row 2 and an odd
    // column, this is 2 * 2 + 1 + 1 = 6.
    for (int i = 0; i < 3 * width; ++i)
        levels.push_back(i / width * 2 + i % 2 + 1);
    return reader("colours in blocks that reach below the picture", file({width, 3, 8, 3, TiffYCbCr}, blocks),
                  tvkTypeRgb, width, greys(levels));
}

// These two fields must stay above the tables, because objects at namespace level are initialised
// in the order of their definition and the tables copy them while being built. fileOf uses this
// one as well.
const Field differences = {TiffPredictor, Short, {TiffPredictDifferences}};
const Field floats = {TiffSampleFormat, Short, {TiffFloatSamples}};

// Data with null bytes need Bytes with a length, since a plain literal would end at the first one.
// Pixels are worked out by hand: \x1B is 00 01 10 11, which with white as 0 gives 255, 170 and 85,
// the last pair being padding. The elevations are -2, 100, 196 and the -9999 that means no value;
// the range is taken without that one, so 100 becomes 102 / 198 * 255 = 131, and the empty place
// is shown as 0.
const CaseRows rows(
    {},
    {
        reader("grey, 2 bits, white is 0", file({3, 1, 2, 1, TiffWhiteIsZero}, "\x1B"), tvkTypeGrey, 3,
               greys({255, 170, 85})),
        reader("palette, PackBits",
               file({3, 1, 1, 1, TiffPalette, TiffPackBits}, Bytes("\0\x40", 2),
                    {{TiffColorMap, Short, {0xFFFF, 0, 0, 0x8080, 0, 0}}}),
               tvkTypePalette, 3, {{255, 0, 0, 255}, {0, 128, 0, 255}, {255, 0, 0, 255}}),
        reader("palette with values of 8 bits",
               file({1, 1, 1, 1, TiffPalette}, "\x80", {{TiffColorMap, Short, {0, 255, 0, 128, 0, 0}}}),
               tvkTypePalette, 1, {{255, 128, 0, 255}}),
        reader("palette with transparency",
               file({2, 1, 8, 2, TiffPalette}, Bytes("\0\377\1\7", 4),
                    {{TiffColorMap, Short, {0x6000, 0xC000}}, {TiffExtraSamples, Short, {TiffPlainAlpha}}}),
               tvkTypeRgba, 2, {{0x60, 0, 0, 255}, {0xC0, 0, 0, 7}}),
        oldJpegInStrips(false),
        oldJpegInStrips(true),
        reader("12 bits", file({3, 1, 12}, "\x12\x34\x56\x78\x90"), tvkTypeGrey, 3,
               greys({0x12, 0x45, 0x78})),
        reader("10 of 16 bits",
               file({2, 1, 16}, Bytes("\xFF\3\4\2", 4), {{TiffMaxSampleValue, Short, {1023}}}), tvkTypeGrey,
               2, greys({255, 129})),
        reader("16 bits with all their contrast", file({3, 1, 16}, Bytes("\0\1\200\1\0\2", 6)), tvkTypeGrey,
               3, greys({0, 127, 255}), tvkPictureHoldsMore),
        reader("16 bits of a scan, which keeps its tones", file({3, 1, 16}, Bytes("\0\x20\0\x80\0\xE0", 6)),
               tvkTypeGrey, 3, greys({0x20, 0x80, 0xE0})),
        reader("16 bits of a dark photograph",
               file({3, 1, 16}, Bytes("\0\x10\0\x18\0\x20", 6), {{TiffIccProfile, "profile", Undefined}}),
               tvkTypeGrey, 3, greys({0x10, 0x18, 0x20})),
        reader("floats of a photograph", file({2, 1, 32}, Bytes("\0\0\x80\x3E\0\0\x40\x3F", 8), {floats}),
               tvkTypeGrey, 2, greys({63, 191})),
        reader("floats, Deflate with predictor",
               file({2, 1, 32, 1, TiffBlackIsZero, TiffDeflate},
                    deflated(Bytes("\x3F\0\xC1\x80\x80\0\0\0", 8)),
                    {floats, {TiffPredictor, Short, {TiffPredictFloats}}}),
               tvkTypeGrey, 2, greys({127, 255})),
        reader("colours of floats, Deflate with predictor",
               file({1, 1, 32, 3, TiffRgb, TiffDeflate},
                    deflated(Bytes("\x3F\x3F\x3E\xC1\x41\x42\0\x80\x80\0\0\0", 12)),
                    {floats, {TiffPredictor, Short, {TiffPredictFloats}}}),
               tvkTypeRgb, 1, {{127, 255, 63, 255}}),
        reader("floats of 64 bits",
               file({2, 1, 64}, Bytes("\0\0\0\0\0\0\xE0\x3F\0\0\0\0\0\0\xC0\x3F", 16), {floats}), tvkTypeGrey,
               2, greys({127, 31})),
        reader("floats of 16 bits", file({2, 1, 16}, Bytes("\0\x38\0\x30", 4), {floats}), tvkTypeGrey, 2,
               greys({127, 31})),
        reader("elevations, with a place that has none",
               file({4, 1, 32, 1, TiffBlackIsZero, TiffPackBits},
                    packedBits(Bytes("\0\0\0\xC0\0\0\xC8\x42\0\0\x44\x43\0\x3C\x1C\xC6", 16), 16),
                    {floats, {TiffNoData, "-9999"}}),
               tvkTypeGrey, 4, greys({0, 131, 255, 0}), tvkPictureHoldsMore),
        reader("heights below and above the sea, with a place that has none",
               file({4, 1, 16, 1, TiffBlackIsZero, TiffPackBits},
                    packedBits(Bytes("\x9C\xFF\0\0\x64\0\0\x80", 8), 8),
                    {{TiffSampleFormat, Short, {TiffSignedSamples}}}),
               tvkTypeGrey, 4, greys({0, 127, 255, 0}), tvkPictureHoldsMore),
        reader("bits that are called signed",
               file({3, 1, 1}, "\x40", {{TiffSampleFormat, Short, {TiffSignedSamples}}}), tvkTypeBit, 3,
               greys({0, 255, 0})),
        reader("an index from -1 to 1",
               file({4, 1, 32, 1, TiffBlackIsZero, TiffPackBits},
                    packedBits(Bytes("\0\0\x80\xBF\0\0\0\0\0\0\0\x3F\0\0\x80\x3F", 16), 16), {floats}),
               tvkTypeGrey, 4, greys({0, 127, 191, 255}), tvkPictureHoldsMore),
        reader("a bright picture of floats",
               file({4, 1, 32, 1, TiffBlackIsZero, TiffPackBits},
                    packedBits(Bytes("\0\0\0\x3F\0\0\0\x3F\0\0\0\0\0\0\xC8\x42", 16), 16), {floats}),
               tvkTypeGrey, 4, greys({127, 127, 0, 255})),
        reader("LZW with predictor",
               file({2, 1, 8, 3, TiffRgb, TiffLzw}, lzw("\1\2\3\1\1\376"), {differences}), tvkTypeRgb, 2,
               {{1, 2, 3, 255}, {2, 3, 1, 255}}),
        reader("the first LZW", file({4, 1, 8, 1, TiffBlackIsZero, TiffLzw}, lzw("\7\7\7\7", true)),
               tvkTypeGrey, 4, greys({7, 7, 7, 7})),
        reader("four samples of 4 bits", file({1, 1, 4, 4, TiffRgb}, "\x12\x3F"), tvkTypeRgba, 1,
               {{17, 34, 51, 255}}),
        reader("colours of 10 bits", file({1, 1, 10, 3, TiffRgb}, "\x40\x20\x0F\xFC"), tvkTypeRgb, 1,
               {{64, 128, 255, 255}}),
        reader("colours multiplied by alpha",
               file({3, 1, 8, 4, TiffRgb}, Bytes("\62\0\144\144\1\2\3\0\1\2\3\377", 12),
                    {{TiffExtraSamples, Short, {TiffMultipliedAlpha}}}),
               tvkTypeRgba, 3, {{127, 0, 255, 100}, {0, 0, 0, 0}, {1, 2, 3, 255}}),
        reader("an empty fourth sample", file({1, 1, 8, 4, TiffRgb}, Bytes("\1\2\3\0", 4)), tvkTypeRgba, 1,
               {{1, 2, 3, 255}}),
        reader("colours in blocks of 2 x 2", file({2, 2, 8, 3, TiffYCbCr}, "\144\144\144\144\200\310"),
               tvkTypeRgb, 2, std::vector<Colour>(4, {200, 48, 100, 255})),
        reader("video levels",
               file({2, 2, 8, 3, TiffYCbCr}, "\xEB\xEB\xF\xF\x80\x80",
                    {{TiffReferenceBlackWhite, Rational, {15, 1, 235, 1, 128, 1, 240, 1, 128, 1, 240, 1}}}),
               tvkTypeRgb, 2, greys({255, 255, 0, 0})),
        blocksBelowThePicture(),
        reader("ThunderScan", file({4, 1, 4, 1, TiffBlackIsZero, TiffThunderscan}, "\xC5\x8F\1"), tvkTypeGrey,
               4, greys({85, 102, 85, 85})),
        reader("brightness as a logarithm",
               file({2, 1, 16, 1, TiffLogL, TiffSgiLog}, Bytes("\2\x40\x3E\x80\0", 5)), tvkTypeGrey, 2,
               greys({255, 128})),
        reader("colours as logarithms, 32 bits",
               file({2, 1, 16, 3, TiffLogLuv, TiffSgiLog}, Bytes("\2\x41\0\x80\0\x80\x56\x80\xC2", 9)),
               tvkTypeRgb, 2, greys({255, 0})),
        reader("colours as logarithms, 24 bits",
               file({2, 1, 16, 3, TiffLogLuv, TiffSgiLog24}, "\xC0\x3F\xA1\xA0\x3F\xA1"), tvkTypeRgb, 2,
               greys({255, 128})),
        reader("JPEG with common tables", jpegFile(false), tvkTypeGrey, 8, greys(std::vector<int>(16, 100))),
        reader("JPEG called floats", jpegFile(false, {floats}), tvkTypeGrey, 8,
               greys(std::vector<int>(16, 100))),
        reader("a whole JPEG file", jpegFile(true), tvkTypeGrey, 8, greys(std::vector<int>(16, 100))),
        reader("a whole JPEG file, turned", jpegFile(true, {{TiffOrientation, Short, {6}}}), tvkTypeGrey, 2,
               greys(std::vector<int>(16, 100))),
        faxReader("fax rows without marks", TiffCcittRle, 0,
                  "1000 011 1100 00000 0111 0011 1100 0000 001000 00 00110101 011 1110 11"),
        faxReader("fax Group 3", TiffGroup3, 0,
                  "000000000001 1000 011 1100  0000000000000001 0111 0011 1100  000000000001 001000"
                  "000000000001 00110101 011 1110 11"),
        faxReader("fax Group 3, two-dimensional", TiffGroup3, 1,
                  "000000000001 1 1000 011 1100  000000000001 0 010 1 1  000000000001 0 0001 1"
                  "000000000001 0 001 00110101 011 000010 1"),
        faxReader("fax Group 4", TiffGroup4, 0,
                  "001 1000 011 1  010 1 1  0001 1  001 00110101 011 000010 1 000000000001 000000000001"),
        reader("fax rows that end black, with a white run of no pixels",
               file({6, 3, 1, 1, TiffWhiteIsZero, TiffGroup4},
                    bits("001 00110101 010 1  1 001 0010 00110101  1 1")),
               tvkTypeBit, 6, greys({0, 255, 255, 255, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})),
    });

// ---- Every way to store the same samples ----

struct Layout {
    // One way to arrange samples in a file. Bits must be 8 or 16, because blockOf writes whole
    // bytes and takes its values from 16 bits. The field separate puts each channel in planes of
    // its own.
    bool bigEndian, separate;
    uint32_t bits, compression;
    uint32_t tileWidth, rows;  // the first is 0 for strips
    // What the directory says about rows, while the blocks are cut by rows itself. They differ
    // only when a file is meant to make a false claim. It must follow rows, from which it takes
    // its default.
    uint32_t claimedRows = rows;
};

// Samples of 16 bits; the highest and the lowest are there.
uint32_t sampleAt(uint32_t x, uint32_t y, uint32_t channel)
{
    // The first three pixels near the corner are the same in every channel, the rest mix position
    // and channel so that a swapped block, row or plane is noticed. With 0 and 0xFFFF in the
    // picture, stretching the contrast covers the full range at either depth. For example, (2, 0)
    // in channel 0 is 2042, which is 7 in 8 bits.
    return x + y == 0   ? 0
           : x + y == 1 ? 0xFFFF
                        : (x * 1021 + y * 7919 + channel * 30011 + x * y * 13) & 0xFFFF;
}

Bytes blockOf(const TiffFile& tiff, const Page& page, const Layout& layout, uint32_t left, uint32_t top,
              uint32_t plane)
{
    // Tiles are written in full size even where they reach beyond the page, and carry the
    // formula's values there. Strips are as wide as the page and the last one is cut short: 47
    // rows in strips of 10 leave 7.
    const uint32_t width = layout.tileWidth ? layout.tileWidth : page.width;
    const uint32_t rows = layout.tileWidth ? layout.rows : std::min(layout.rows, page.height - top);
    // With separate planes a block has one channel, the one called plane. Otherwise it has all of
    // them, and plane must be 0.
    const uint32_t channels = layout.separate ? 1 : page.samples;
    const bool differences = layout.compression == TiffLzw || layout.compression == TiffDeflate;
    Bytes block;
    for (uint32_t y = top; y < top + rows; ++y)
        for (uint32_t x = left; x < left + width; ++x)
            for (uint32_t c = plane; c < plane + channels; ++c) {
                const uint32_t shift = 16 - layout.bits;
                // The sample is reduced to the stored depth before the difference is taken,
                // because the reader adds up stored values. Each channel is compared with the same
                // channel one pixel to the left, beginning anew in every row of the block. From
                // (1, 0) to (2, 0) in 8 bits, 7 - 255 is stored as 8, and 255 + 8 gives 7 again
                // once cut to a byte.
                uint32_t value = sampleAt(x, y, c) >> shift;
                if (differences && x > left)
                    value -= sampleAt(x - 1, y, c) >> shift;
                block += tiff.number(value, int(layout.bits / 8));
            }
    switch (layout.compression) {
        case TiffLzw:
            return lzw(block);
        case TiffDeflate:
            return deflated(block);
        case TiffPackBits:
            // PackBits codes each row by itself, so it needs the bytes in a row: 61 pixels of 4
            // channels with 16 bits are 488.
            return packedBits(block, width * channels * layout.bits / 8);
        default:
            return block;
    }
}

// Cuts the page into blocks and writes a file whose directory lists them. The bits and compression
// of the page passed in don't matter, as the layout's replace them.
Bytes fileOf(Page page, const Layout& layout)
{
    TiffFile tiff(layout.bigEndian);
    std::vector<uint32_t> places, sizes;
    // The order of the loops is the order in which TIFF numbers its blocks: left to right, then
    // down, then the next plane. A page of 61 x 47 in tiles of 16 x 16 has 4 x 3 = 12 of them, or
    // 48 with four separate planes. For strips the innermost loop runs once.
    for (uint32_t plane = 0; plane < (layout.separate ? page.samples : 1); ++plane)
        for (uint32_t y = 0; y < page.height; y += layout.rows)
            for (uint32_t x = 0; x < page.width; x += layout.tileWidth ? layout.tileWidth : page.width) {
                const Bytes block = blockOf(tiff, page, layout, x, y, plane);
                places.push_back(tiff.add(block));
                sizes.push_back(uint32_t(block.size()));
            }
    page.bits = layout.bits;
    page.compression = layout.compression;
    const bool tiled = layout.tileWidth > 0;
    // Strips and tiles use different tags for the same three facts; only the tile width has no
    // counterpart.
    std::vector<Field> fields =
        fieldsOf(page, {{tiled ? TiffTileOffsets : TiffStripOffsets, Long, places},
                        {tiled ? TiffTileByteCounts : TiffStripByteCounts, Long, sizes},
                        {tiled ? TiffTileLength : TiffRowsPerStrip, Long, {layout.claimedRows}},
                        {TiffPlanarConfiguration, Short, {layout.separate ? 2u : 1u}}});
    if (tiled)
        fields.push_back({TiffTileWidth, Long, {layout.tileWidth}});
    // This must name the same codings as the test for differences in blockOf. Otherwise the reader
    // would add up plain samples, or show differences as if they were samples.
    if (layout.compression == TiffLzw || layout.compression == TiffDeflate)
        fields.push_back(differences);
    return tiff.with(fields);
}

// For the test with damaged files: the layouts that the rows above lack.
ReaderCase layoutReader(const char* what, const Layout& layout)
{
    // The 8 bits are only a placeholder, since fileOf takes the depth from the layout. At 16 bits
    // the upper byte is expected, which is what the shift by 8 below computes.
    const Page page = {3, 3, 8, 3, TiffRgb};
    std::vector<Colour> pixels;
    for (uint32_t i = 0; i < page.width * page.height; ++i) {
        const auto level = [&](uint32_t c) { return int(sampleAt(i % page.width, i / page.width, c) >> 8); };
        pixels.push_back({level(0), level(1), level(2), 255});
    }
    return reader(what, fileOf(page, layout), tvkTypeRgb, int(page.width), pixels);
}

// The last layout has two strips in each of three planes, but claims strips of 2^31 rows, by which
// each plane would have just one. The reader must still find the third row.
const CaseRows layoutRows({}, {layoutReader("tiles", {true, false, 16, TiffLzw, 2, 2}),
                               layoutReader("planes of tiles", {false, true, 8, TiffUncompressed, 4, 2}),
                               layoutReader("planes of strips", {true, true, 8, TiffPackBits, 0, 2}),
                               layoutReader("planes of strips that claim to hold all rows",
                                            {false, true, 8, TiffUncompressed, 0, 2, 1u << 31})});

TEST(Tiff, ReadsTheSamePictureFromEveryLayout)
{
    // The kinds take different paths: grey is stretched, RGB keeps its fourth sample as alpha, and
    // CMYK is converted to RGB with its fifth sample left out.
    const struct {
        Page page;
        int type;
    } kinds[] = {{{61, 47, 8, 1, TiffBlackIsZero}, tvkTypeGrey},
                 {{61, 47, 8, 4, TiffRgb}, tvkTypeRgba},
                 {{61, 47, 8, 5, TiffCmyk}, tvkTypeRgb}};
    // Width and rows of a block: strips of 10 rows, tiles smaller than the page, and one tile
    // larger than the page, whose surplus must be dropped.
    const uint32_t places[][2] = {{0, 10}, {16, 16}, {128, 64}};
    for (const auto& kind : kinds) {
        // One plain strip of 8 bits is the measure for the 96 other layouts of each kind.
        const Loaded expected(fileOf(kind.page, {false, false, 8, TiffUncompressed, 0, 47}));
        ASSERT_EQ(expected.picture.Type, kind.type);
        // If the measure itself were wrong, layouts with the same mistake would still agree with
        // it. So its last pixel is checked against the formula, though only for RGBA, the kind
        // whose samples arrive unchanged.
        for (uint32_t c = 0; kind.type == tvkTypeRgba && c < 4; ++c)
            EXPECT_EQ(colourAt(expected.picture, 60, 46)[c], int(sampleAt(60, 46, c) >> 8));
        for (const uint32_t compression : {TiffUncompressed, TiffLzw, TiffDeflate, TiffPackBits})
            for (const uint32_t bits : {8, 16})
                for (const auto& place : places)
                    for (const bool bigEndian : {false, true})
                        for (const bool separate : {false, true}) {
                            SCOPED_TRACE(testing::Message()
                                         << "type " << kind.type << ", compression " << compression << ", "
                                         << bits << " bits, " << place[0] << " x " << place[1] << ", "
                                         << bigEndian << separate);
                            const Loaded found(fileOf(
                                kind.page, {bigEndian, separate, bits, compression, place[0], place[1]}));
                            // A failed ASSERT leaves the whole test, so pixels are never compared
                            // for a file that didn't load.
                            ASSERT_EQ(found.result, tvkOk);
                            // Uncompressed grey is stretched, which rounds it another way.
                            EXPECT_EQ(difference(expected.picture, found.picture, kind.type == tvkTypeGrey),
                                      "");
                        }
    }
}

TEST(Tiff, CarriesMetadata)
{
    // The Exif directory is pointed to with this type and the GPS directory with Long, so both
    // kinds of pointer have to be followed.
    const Type directoryOffset = Type(13);
    for (const bool bigEndian : {false, true}) {
        SCOPED_TRACE(bigEndian);
        TiffFile tiff(bigEndian);
        // The lower directories come first because the main one has to name their offsets.
        const uint32_t photo = tiff.addDirectory({{34855, Short, {400}}, {37500, "maker's own", Undefined}});
        const uint32_t gps = tiff.addDirectory(
            {{1, "S"}, {2, Rational, {33, 1, 51, 1, 0, 1}}, {3, "E"}, {4, Rational, {151, 1, 12, 1, 0, 1}}});
        const Loaded loaded(
            tiff.with(fieldsOf({1, 1}, {{TiffStripOffsets, Long, {tiff.add("x")}},
                                        {TiffImageDescription, "Said of it"},
                                        {TiffMake, "Abc"},
                                        {TiffCopyright, "Somebody"},
                                        {TiffXResolution, Rational, {11811, 100}},
                                        {TiffYResolution, Rational, {11811, 100}},
                                        {TiffResolutionUnit, Short, {TiffPerCentimetre}},
                                        {TiffXmp, "<?xpacket begin='' ?>", Byte},
                                        {TiffIptc, "\x1C\2\5 a title of 16 or more", Undefined},
                                        {TiffIccProfile, "profile", Undefined},
                                        {TiffExifDirectory, directoryOffset, {photo}},
                                        {TiffGpsDirectory, Long, {gps}}})));
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_STREQ(loaded.picture.Comment, "Said of it");
        // The resolution is 11811 / 100 = 118.11 dots per centimetre; times 2.54 this is 299.9994,
        // which has to be rounded rather than cut to 299.
        EXPECT_EQ(loaded.picture.Xdpi, 300);
        EXPECT_EQ(loaded.block(tvkMetaXmp), "<?xpacket begin='' ?>");
        EXPECT_EQ(loaded.block(tvkMetaIcc), "profile");
        const Bytes iptc = loaded.block(tvkMetaIptc);
        // IPTC data come back wrapped as a Photoshop resource. The header takes 26 bytes, and the
        // last of its four length bytes is \x19, or 25: 3 bytes of IPTC head and 22 of text. The
        // comparison ends after that head, at 29 bytes.
        EXPECT_EQ(iptc.substr(0, 29), Bytes("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0\x19\x1C\2\5", 29));

        unsigned iso = 0;
        double latitude = 0, longitude = 0;
        EXPECT_TRUE(EXIFGetISO(loaded.info.Metadata, &iso));
        EXPECT_EQ(iso, 400u);
        EXPECT_TRUE(EXIFGetGPS(loaded.info.Metadata, &latitude, &longitude));
        // South makes it negative: 33 degrees and 51 minutes are 33 + 51 / 60 = 33.85.
        EXPECT_DOUBLE_EQ(latitude, -33.85);
        char* const copyright = EXIFSearch(loaded.info.Metadata, tvkExifIfd0, TiffCopyright);
        EXPECT_STREQ(copyright, "Somebody");
        // The string that EXIFSearch returns belongs to the caller.
        free(copyright);
    }
}

TEST(Tiff, CountsPages)
{
    TiffFile tiff;
    const Field strips[] = {{TiffStripOffsets, Long, {tiff.add("\1")}},
                            {TiffStripOffsets, Long, {tiff.add("\2")}}};
    // The 10 only fills the place of the next offset, as the first directory doesn't exist yet. It
    // is replaced below.
    const uint32_t second = tiff.addDirectory(fieldsOf({1, 1}, {strips[1]}), 10);
    const uint32_t first = tiff.addDirectory(fieldsOf({1, 1}, {strips[0]}), second);
    Bytes ring = tiff.startingAt(first);
    // Closes the chain into a ring, which the reader must notice instead of counting forever. The
    // next offset stands behind the 2 bytes of the entry count and 7 entries of 12 bytes. The 7 is
    // the number of fields that fieldsOf makes here, so it has to change if fieldsOf does.
    ring.replace(second + 2 + 12 * 7, 4, tiff.number(first, 4));
    // Page 2 doesn't exist in a file of two pages; the first one is shown instead.
    const int shown[] = {1, 2, 1};
    for (int page = 0; page < 3; ++page) {
        const Loaded loaded(ring, page);
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(loaded.info.NumberOfImages, 2);
        EXPECT_EQ(colourAt(loaded.picture, 0, 0)[0], shown[page]);
    }
}

// Some programs call every page a thumbnail.
TEST(Tiff, CountsNoThumbnailsOfPages)
{
    // A reduced picture isn't counted if a full one stands in front of it and is at least as wide.
    // With no full picture before it, or when it is wider, it is a page: widths 2 and then 4 give
    // two pages, 4 and then 2 give one. A mask is not counted either.
    const struct {
        std::vector<std::pair<uint32_t, uint32_t>> kinds;  // and widths
        int pages;
    } table[] = {
        {{{0, 4}, {TiffReducedPicture, 2}, {TiffMask, 4}}, 1},
        {{{0, 4}, {TiffReducedPicture, 2}, {0, 4}, {TiffReducedPicture, 2}}, 2},
        {{{TiffReducedPicture, 2}, {0, 4}}, 2},
        {{{TiffReducedPicture, 4}, {TiffReducedPicture, 4}}, 2},
        {{{0, 2}, {TiffReducedPicture, 4}}, 2},
        {{{0, 20}, {TiffReducedPicture, 2}}, 1},
        {{{0, 2}, {TiffReducedPicture, 2}, {TiffReducedPicture, 1}}, 1},
    };
    for (const auto& row : table) {
        TiffFile tiff;
        const Field strip = {TiffStripOffsets, Long, {tiff.add("abcd")}};
        uint32_t next = 0;
        // The chain is built from its end, since each directory stores the offset of the next. The
        // initial 0 marks the last one.
        for (auto page = row.kinds.rbegin(); page != row.kinds.rend(); ++page)
            next = tiff.addDirectory(
                fieldsOf({page->second, 1}, {strip, {TiffNewSubfileType, Long, {page->first}}}), next);
        const Loaded loaded(tiff.startingAt(next));
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(loaded.info.NumberOfImages, row.pages) << &row - table;
    }
}

// A file of a microscope: two channels, and a preview that is no page.
TEST(Tiff, TakesChannelsForPages)
{
    TiffFile tiff;
    Bytes facts(64, '\0');
    // The first number marks the block as what the reader looks for. The 2 at byte 20 is the
    // number of channels, which returns below as "DimensionChannels: 2".
    facts.replace(0, 4, tiff.number(0x0400494C, 4)).replace(20, 4, tiff.number(2, 4));
    const Page page = {1, 1, 8, 2};
    const uint32_t preview = tiff.addDirectory(
        fieldsOf(page, {{TiffNewSubfileType, Long, {1}}, {TiffStripOffsets, Long, {tiff.add("\3"), 0}}}));
    // Each channel is a plane with a single pixel, 1 or 2, so the pixel tells which one was shown.
    // The preview holds 3, and would give itself away.
    const uint32_t strips[] = {tiff.add("\1"), tiff.add("\2")};
    const Bytes microscope = tiff.startingAt(
        tiff.addDirectory(fieldsOf(page, {{TiffPlanarConfiguration, Short, {TiffSeparatePlanes}},
                                          {TiffStripOffsets, Long, {strips[0], strips[1]}},
                                          {TiffLsmInformation, facts, Byte}}),
                          preview));
    for (int channel = 0; channel < 2; ++channel) {
        const Loaded loaded(microscope, channel);
        ASSERT_EQ(loaded.result, tvkOk);
        EXPECT_EQ(loaded.info.NumberOfImages, 2);
        EXPECT_EQ(colourAt(loaded.picture, 0, 0)[0], channel + 1);
        EXPECT_STREQ(loaded.info.Infos[3], "DimensionChannels: 2");
    }
}

// What doesn't fit together must be refused before it is decoded.
TEST(Tiff, AnswersForEveryCodingAtEveryDepth)
{
    // Enough for the largest of these pictures: 2 pixels of 4 samples with 64 bits are 64 bytes. A
    // refusal is therefore due to the combination and not to missing data.
    const Bytes data(64, '\1');
    int read = 0;
    const auto load = [&](const Page& page, uint32_t format, uint32_t predictor) {
        const Loaded loaded(file(page, page.compression == TiffDeflate ? deflated(data) : data,
                                 {{TiffSampleFormat, Short, {format}}, {TiffPredictor, Short, {predictor}}}));
        // Either answer is accepted for a single combination. What counts is that each load
        // returns, without a crash or a read outside its buffers, which a memory checker would
        // report.
        read += loaded.result == tvkOk;
    };
    for (const uint32_t bits : {0, 1, 2, 4, 7, 8, 12, 16, 24, 32, 64})
        for (const uint32_t samples : {0, 1, 3, 4})
            for (const uint32_t photometric : {TiffBlackIsZero, TiffRgb, TiffPalette, TiffYCbCr})
                for (uint32_t format = 1; format <= TiffFloatSamples; ++format)
                    for (uint32_t predictor = 0; predictor <= TiffPredictFloats; ++predictor)
                        for (const uint32_t compression : {TiffUncompressed, TiffDeflate})
                            load({2, 1, bits, samples, photometric, compression}, format, predictor);
    // Guards against a test that passes because everything is refused.
    EXPECT_GT(read, 0);
}

TEST(Tiff, SaysWhyItDeclines)
{
    const Field make = {TiffMake, "Camera"};
    // The maker's name changes the answer for an unknown compression, since such a file is
    // probably a camera's raw picture. A compression that can be named, such as ZSTD, is still
    // reported by its name.
    const struct {
        Page page;
        std::vector<Field> more;
        const char* reason;
    } refused[] = {
        {{1, 1, 8, 1, TiffBlackIsZero, 50000}, {}, "TIFF : ZSTD compression is not supported !"},
        {{1, 1, 8, 1, TiffBlackIsZero, 9}, {}, "TIFF : Bad data compression algorithm !"},
        {{1, 1, 8, 1, TiffBlackIsZero, 9}, {make}, "This kind of camera raw file is not supported"},
        {{1, 1, 8, 1, TiffBlackIsZero, 50000}, {make}, "TIFF : ZSTD compression is not supported !"},
        {{1, 1, 8, 1, 4}, {}, "TIFF : Bad photometric interpretation !"},
        {{1, 1, 10}, {}, "TIFF : Bad bits per sample!"},
        {{1, 1, 4, 4, TiffPalette}, {{TiffColorMap, Short, {1, 2, 3}}}, "TIFF : Bad bits per sample!"},
        {{1, 1, 24}, {floats}, "TIFF : Bad bits per sample!"},
        {{1, 1, 32}, {{TiffSampleFormat, Short, {TiffComplexIntegers}}}, "TIFF : Bad bits per sample!"},
        {{1, 1, 32, 3, TiffLab}, {floats}, "TIFF : Bad bits per sample!"},
        {{1, 1, 4, 3, TiffRgb, TiffDeflate},
         {floats, {TiffPredictor, Short, {TiffPredictFloats}}},
         "TIFF : Bad bits per sample!"},
        {{1, 1, 8, 1, TiffBlackIsZero, TiffGroup4}, {}, "TIFF : Bad bits per sample!"},
        {{1, 1, 8, 1, TiffBlackIsZero, TiffLzw}, {}, "TIFF : Bad LZW codes !"},
    };
    for (const auto& row : refused) {
        // Eight null bytes serve as the strip. For the last row they matter, as they are no valid
        // LZW codes.
        const Loaded loaded(file(row.page, Bytes(8, '\0'), row.more));
        EXPECT_EQ(loaded.result, tvkNotRecognised) << row.reason;
        EXPECT_STREQ(loaded.info.ErrorText, row.reason);
    }
    // BigTIFF has the number 43 where TIFF has 42, which in ASCII is a plus sign instead of an
    // asterisk.
    EXPECT_STREQ(Loaded("II+" + Bytes(13, '\0')).info.ErrorText, "TIFF : BigTIFF files are not supported !");
}

// Damaged files give what lies in front of the damage, and never a success.
TEST(Tiff, MissesRowsOfCutStrips)
{
    Bytes rows;
    // The lowest bit is set so that no sample is 0, and a 0 in the loaded picture can only be a
    // row that was never read. The cubes repeat little, so the compressed strips stay long enough
    // to be cut in a useful place.
    for (int i = 0; i < 400; ++i)
        rows += char(i * i * i >> 4 | 1);
    const std::pair<int, Bytes> strips[] = {{TiffUncompressed, rows},
                                            {TiffLzw, lzw(rows)},
                                            {TiffDeflate, deflated(rows)},
                                            {TiffPackBits, packedBits(rows, 4)}};
    for (const auto& strip : strips) {
        SCOPED_TRACE(strip.first);
        // The strip begins at a fixed place that the directory can name in advance. Header and
        // directory must fit into these 200 bytes, because resize would cut off what goes beyond
        // them.
        const uint32_t place = 200;
        Bytes cut = TiffFile().with(fieldsOf({4, 100, 8, 1, TiffBlackIsZero, uint32_t(strip.first)},
                                             {{TiffStripOffsets, Long, {place}}}));
        cut.resize(place);
        // Uncompressed, half of the strip is 200 bytes or 50 rows. Row 10 must survive in every
        // coding and row 99 must be missing.
        cut += strip.second.substr(0, strip.second.size() / 2);
        EXPECT_EQ(Loaded(cut).result, tvkReadError);
        const Loaded kept(cut, 0, tvkLoadDamaged);
        ASSERT_EQ(kept.result, tvkOk);
        EXPECT_TRUE(kept.info.PictureFlags & tvkPictureIncomplete);
        // Column 3 of row 10 is sample 10 * 4 + 3 = 43. Its value is 79507 >> 4 = 4969, of which
        // the low byte is 105.
        EXPECT_EQ(colourAt(kept.picture, 3, 10)[0], rows[43] & 255);
        EXPECT_EQ(colourAt(kept.picture, 3, 99)[0], 0);
    }
    // An offset of 0 points to the file's own header, so it can't be the place of a strip.
    EXPECT_EQ(Loaded(TiffFile().with(fieldsOf({4, 2}, {{TiffStripOffsets, Long, {0}}}))).result,
              tvkReadError);
}

// The source of such a picture must not be deleted.
// Scanned documents, whose JPEG data do not say how large a page is.
TEST(Tiff, OldJpegPicturesHaveTheResolutionOfTheirPage)
{
    const Loaded loaded(
        jpegFile(true, {{TiffXResolution, Rational, {300, 1}}, {TiffYResolution, Rational, {200, 1}}}));
    ASSERT_EQ(loaded.result, tvkOk);
    // The two values differ, so that exchanged axes would be noticed.
    EXPECT_EQ(loaded.picture.Xdpi, 300);
    EXPECT_EQ(loaded.picture.Ydpi, 200);
}

TEST(Tiff, TellsWhenThePictureIsNotAllOfTheFile)
{
    const Page packed = {4, 2, 8, 1, TiffBlackIsZero, TiffDeflate};
    const auto changed = [](Bytes strip) {
        // The changed byte keeps its length and still decodes to a full picture, so just the
        // checksum at the end of the data can reveal it. The letter must occur unchanged in the
        // compressed strip, or replace would throw.
        return strip.replace(strip.find('c'), 1, "C");
    };  // too short to be coded
    const Bytes jpeg = makeJpeg({8, 2, 100, 1});
    // The surplus goes in front of the end marker, where a decoder meets it after the last row.
    const Bytes leftOver = Bytes(jpeg).insert(jpeg.size() - 2, 100, 'x');
    // Neither field means much alone: a reduced picture with others below it is a camera's
    // preview, whereas the same pointer in a full picture raises no flag.
    const Field reduced = {TiffNewSubfileType, Long, {1}}, below = {TiffSubDirectories, Long, {8}};
    // The lower directory gives a size and no strip, so it is judged by its fields alone: 9 x 9
    // against the 1 x 1 above it. If it is marked as a thumbnail, its size doesn't matter.
    const auto withWiderBelow = [](uint32_t kind) {
        TiffFile tiff;
        const uint32_t wider = tiff.addDirectory(
            {{TiffNewSubfileType, Long, {kind}}, {TiffImageWidth, Long, {9}}, {TiffImageLength, Long, {9}}});
        return tiff.with(fieldsOf(
            {1, 1}, {{TiffStripOffsets, Long, {tiff.add("x")}}, {TiffSubDirectories, Long, {wider}}}));
    };
    // The offset of the next page is the only thing that varies. 1000 lies behind the end of this
    // tiny file and counts as a page that was cut off, while 0xCDCDCDCD is taken for memory that a
    // program never filled in.
    const auto withNextPageAt = [](uint32_t place) {
        TiffFile tiff;
        const std::vector<Field> fields = fieldsOf({1, 1}, {{TiffStripOffsets, Long, {tiff.add("x")}}});
        return tiff.startingAt(tiff.addDirectory(fields, place));
    };
    const struct {
        const char* what;
        Bytes file;
        uint32_t flags;
    } table[] = {
        {"a page that is cut off", withNextPageAt(1000), tvkPictureIncomplete},
        {"a place that was never set", withNextPageAt(0xCDCDCDCD), 0},
        {"a changed byte", file(packed, changed(deflated("abcdefgh"))), tvkPictureIncomplete},
        {"surplus rows", file(packed, deflated("abcdefghijkl")), 0},
        {"both", file(packed, changed(deflated("abcdefghijkl"))), tvkPictureIncomplete},
        {"JPEG data left over", file({8, 2, 8, 1, TiffBlackIsZero, TiffJpeg}, leftOver),
         tvkPictureIncomplete},
        {"a camera's preview", file({1, 1}, "x", {reduced, below}), tvkPicturePreview},
        {"a camera's JPEG preview", jpegFile(true, {reduced, below}), tvkPicturePreview},
        {"a preview and nothing else", file({1, 1}, "x", {reduced}), tvkPicturePreview},
        {"a map", file({1, 1}, "x", {{34264, "sixteen numbers", Undefined}}), tvkPictureHoldsMore},
        {"more bands than are shown", file({1, 1, 8, 5}, "abcde"), tvkPictureHoldsMore},
        {"alpha beside CMYK",
         file({1, 1, 8, 5, TiffCmyk}, "abcde", {{TiffExtraSamples, Short, {TiffPlainAlpha}}}),
         tvkPictureHoldsMore},
        {"smaller pictures below the real one", file({1, 1}, "x", {below}), 0},
        {"a larger picture below", withWiderBelow(0), tvkPicturePreview | tvkPictureHoldsMore},
        {"a larger thumbnail below", withWiderBelow(1), 0},
    };
    for (const auto& row : table) {
        // Damaged files are allowed here, since otherwise they would give an error instead of
        // flags to compare. The flags are compared as a whole, so one too many fails as well.
        const Loaded loaded(row.file, 0, tvkLoadDamaged);
        ASSERT_EQ(loaded.result, tvkOk) << row.what;
        EXPECT_EQ(loaded.info.PictureFlags, row.flags) << row.what;
    }
}

// A source may be deleted after the conversion, so everything that people would miss must be found.
TEST(Tiff, FindsWhatLiesBesideThePicture)
{
    const Bytes text(100, 'x');
    // The blocks follow a signature of 35 letters and a null byte, which is why the length of 36
    // is given.
    const auto layers = [](const Bytes& blocks) {
        return Field{TiffPhotoshopLayers, Bytes("Adobe Photoshop Document Data Block", 36) + blocks,
                     Undefined};
    };
    const auto block = [](const char* key, const Bytes& content) {
        // Signature and key are numbers of four bytes, so in a little-endian file their letters
        // run backwards: "ryaL" is Layr. Contents are padded to a multiple of 4 that the length
        // leaves out, as with the 5 bytes and 3 nulls in the first row; a reader that forgot the
        // padding would miss the layers behind them.
        return Bytes("MIB8") + key + le32(uint32_t(content.size())) + content;
    };
    const auto areas = [](const char* key) {
        const Bytes head = Bytes("JIJI") + key + le32(1);
        // The first field lists the sizes of the parts in the second: a head of 4 + 4 + 4 = 12
        // bytes, then 100 bytes of content. The key in the head decides whether the content would
        // be missed.
        return std::vector<Field>{{50838, Long, {uint32_t(head.size()), 100}},
                                  {50839, head + Bytes(100, 'x'), Byte}};
    };
    const auto withBelow = [](std::vector<Field> fields) {
        TiffFile tiff;
        const Field strip = {TiffStripOffsets, Long, {tiff.add("x")}};
        fields.push_back(strip);
        // Both directories share one strip, so the pictures are equal in size and only the fields
        // passed in decide whether the lower one counts.
        const uint32_t below = tiff.addDirectory(fieldsOf({1, 1}, fields));
        return tiff.with(fieldsOf({1, 1}, {strip, {TiffSubDirectories, Long, {below}}}));
    };
    const Field make = {TiffMake, "Camera"};
    const uint32_t more = tvkPictureHoldsMore;
    // The size and the maker decide about unknown fields. Three bytes are ignored and 100 are
    // reported; with a camera's name the 100 count as its own notes and yield another flag, but
    // 2^18 bytes are too many for notes and are reported again. A layer count of 0 means nothing
    // is lost, while a negative one still stands for layers.
    const struct {
        const char* what;
        Bytes file;
        uint32_t flags;
    } table[] = {
        {"layers",
         file({1, 1}, "x", {layers(block("ttaP", "abcde") + Bytes(3, '\0') + block("ryaL", le16(2)))}), more},
        {"deep layers that make a transparent picture", file({1, 1}, "x", {layers(block("61rL", le16(-1)))}),
         more},
        {"a paint program's notes", file({1, 1}, "x", {layers(block("onnA", le32(0) + le32(1)))}), more},
        {"what remains of layers", file({1, 1}, "x", {layers(block("ryaL", le16(0)) + block("ttaP", text))}),
         0},
        {"an office program's notes", file({1, 1}, "x", {{TiffPrivateAnnotations, text, Undefined}}), more},
        {"text found by a scanner", file({1, 1}, "x", {make, {37679, text, Undefined}}), more},
        {"something unknown", file({1, 1}, "x", {{65001, text, Undefined}}), more},
        {"something small", file({1, 1}, "x", {{65001, "abc", Undefined}}), 0},
        {"a camera's own notes", file({1, 1}, "x", {make, {65001, text, Undefined}}), tvkPictureFiner},
        {"measured areas", file({1, 1}, "x", areas(" ior")), more},
        {"a window's colours", file({1, 1}, "x", areas("stul")), 0},
        {"long things in a camera's picture",
         file({1, 1}, "x", {make, {65001, Bytes(1 << 18, 'x'), Undefined}}), more},
        {"slices with one directory", file({1, 1}, "x", {{TiffImageDescription, "ImageJ=1.5\nimages=2\n"}}),
         more},
        {"a volume", file({1, 1}, "x", {{32997, Long, {2}}}), more},
        {"one slice", file({1, 1}, "x", {{TiffImageDescription, "ImageJ=1.5\nimages=1\n"}}), 0},
        {"another picture below", withBelow({}), more},
        {"a thumbnail below", withBelow({{TiffNewSubfileType, Long, {TiffReducedPicture}}}), 0},
        {"a mask below", withBelow({{TiffNewSubfileType, Long, {TiffMask}}}), 0},
    };
    for (const auto& row : table) {
        const Loaded loaded(row.file);
        ASSERT_EQ(loaded.result, tvkOk) << row.what;
        EXPECT_EQ(loaded.info.PictureFlags, row.flags) << row.what;
    }
}

// Many programs don't say what a fourth sample is.
TEST(Tiff, TakesNoSelectionForTransparency)
{
    const Field unspecified = {TiffExtraSamples, Short, {TiffNoAlpha}};
    const Field photoshop = {TiffSoftware, "Adobe Photoshop Elements 2.0"};
    const auto channelNumber = [](int number) {
        // A Photoshop resource is big-endian even in a little-endian TIFF file: signature, id,
        // empty name, length and then the channel's number.
        return Field{TiffPhotoshop, "8BIM" + be16(1053) + be16(0) + be32(4) + be32(uint32_t(number)),
                     Undefined};
    };
    // The fourth sample is 4. It shows as alpha when it is taken for transparency, and is replaced
    // by 255 when it is a selection.
    const Colour opaque = {1, 2, 3, 255}, clear = {1, 2, 3, 4};
    const struct {
        const char* what;
        std::vector<Field> fields;
        Colour colour;
        bool isKept;  // the source
    } table[] = {
        {"a guess", {unspecified}, clear, true},
        {"a guess without any word", {}, clear, true},
        {"a selection", {unspecified, photoshop}, opaque, true},
        {"a selection, by its number", {unspecified, channelNumber(5)}, opaque, true},
        {"transparency", {{TiffExtraSamples, Short, {TiffPlainAlpha}}, photoshop}, clear, false},
        {"a program that never says it", {unspecified, {TiffSoftware, "GraphicsMagick 1.3"}}, clear, false},
    };
    // Each case is read with the samples side by side and in planes, since the fourth sample must
    // be judged alike in both.
    for (const auto& row : table)
        for (const uint32_t planes : {1, 2}) {
            std::vector<Field> fields = row.fields;
            fields.push_back({TiffPlanarConfiguration, Short, {planes}});
            TiffFile tiff;
            const uint32_t strip = tiff.add("\1\2\3\4");
            // The same four bytes serve both arrangements: one strip with the whole pixel, or four
            // strips of one byte that start one after the other.
            fields.push_back({TiffStripOffsets, Long,
                              planes == 1 ? std::vector<uint32_t>{strip}
                                          : std::vector<uint32_t>{strip, strip + 1, strip + 2, strip + 3}});
            const Loaded loaded(tiff.with(fieldsOf({1, 1, 8, 4, TiffRgb}, fields)));
            ASSERT_EQ(loaded.result, tvkOk) << row.what;
            EXPECT_EQ(colourAt(loaded.picture, 0, 0), row.colour) << row.what << planes;
            EXPECT_EQ(loaded.info.PictureFlags, row.isKept ? uint32_t(tvkPictureHoldsMore) : 0) << row.what;
        }
}

TEST(Tiff, PassesOverValuesThatAreCutOff)
{
    TiffFile tiff;
    // For now this is a single value, stored in the entry itself. It only becomes an offset once
    // the count is raised below.
    const Field lost = {34000, Long, {0x7FFFFFFF}};
    const uint32_t photo = tiff.addDirectory({lost, {34855, Short, {400}}});
    Bytes cut = tiff.with(fieldsOf(
        {1, 1}, {{TiffStripOffsets, Long, {tiff.add("x")}}, lost, {TiffExifDirectory, Long, {photo}}}));
    // Tag and type are the first 4 bytes of an entry and the count is the next 4. With a count of
    // 100000 the values take 400000 bytes and no longer fit the entry, so 0x7FFFFFFF is read as
    // their place, far behind the end. The loop changes the entry in the main directory and the
    // one in the photo's.
    const Bytes head = le16(lost.tag) + le16(Long);
    for (size_t at = cut.find(head); at != Bytes::npos; at = cut.find(head, at + 1))
        cut.replace(at + head.size(), 4, le32(100000));
    const Loaded loaded(cut);
    ASSERT_EQ(loaded.result, tvkOk);
    unsigned iso = 0;
    // The speed stands behind the damaged entry, so it is found only if that entry is skipped and
    // the rest of the directory is still read.
    EXPECT_TRUE(EXIFGetISO(loaded.info.Metadata, &iso));
}

TEST(Tiff, TakesNoMemoryForValuesBehindTheEnd)
{
    // A directory written by hand: the header says it begins at byte 8 and has one entry, which
    // claims 2^20 offsets behind the end of the file.
    const Bytes file = Bytes("II*\0\10\0\0\0\1\0", 10) + le16(TiffStripOffsets) + le16(Long) + le32(1 << 20) +
                       le32(0x7FFFFFFF) + le32(0);
    const MemoryStream stream(file.data(), file.size());
    TiffDirectory directory(stream, false);
    ASSERT_EQ(directory.read(8), tvkOk);
    // The limit of 2^28 is above the claimed count, so it isn't what keeps the result empty.
    // Capacity is checked rather than size, because a vector that reserved memory first and then
    // failed to read would be empty too.
    EXPECT_EQ(directory.numbers(TiffStripOffsets, 1 << 28).capacity(), 0u);
}

}  // namespace
