// The common base of the readers of specialist formats. A reader describes its picture in a Raster and then
// calls one of the functions below. These reject decompression bombs (and, for weakly recognised formats,
// files too short for their uncompressed rows), stop at the end of the data, never report a truncated file as
// complete, and leave the stream just past the last byte used.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/formats-special/shared/bytesink.h"

// The layout of a picture's stored rows, and its palette.
class Raster : public _ld_info {
public:
    // The values may come unchecked from a file: impossible ones are rejected later. Rows have no padding.
    Raster(const char* description, int64_t width, int64_t height, int64_t bits, int64_t planes = 1,
           uint32_t flags = 0);

    void padRowsTo(int unit);  // in bytes; each plane is padded
    bool sidesWithin(int largest) const;
    int64_t storedBytes() const;  // of all rows
    // Reports the file's bits per sample when the reader reduces them to 8.
    void setFileDepth(int bits);

    // `kind` is a tvkPaletteKind. At most 256 colours are kept; missing ones are black.
    void setPalette(const void* colours, size_t count, int kind = PaletteRgb, int bits = 8);
    void readPalette(ByteReader& in, size_t count, int kind = PaletteRgb, int bits = 8);
    void setPalette(std::initializer_list<uint32_t> colours) { setColours(colours.begin(), colours.size()); }
    void setColours(const uint32_t* colours, size_t count);  // 0xRRGGBB
    // Instead of a palette: the highest level, or a set bit, is black.
    void invert();

    // Replace InitializeReadBlock and ExitReadBlock in readers that deliver rows themselves. The stream is
    // the one that holds the pixels.
    short begin(const _tvk_iostream_* stream, _ld_fileio* context);
    void end(_ld_fileio* context) const;
    void lendPalette(RowFeeder& rows) const;  // instead of end(), since a RowFeeder ends the load itself

private:
    int m_paletteKind = 0;
    int m_paletteBits = 0;
    std::vector<uint8_t> m_palette;
};

// Converts a row from the file's layout to the one that the Raster describes.
typedef std::function<void(ByteReader& stored, uint8_t* row)> RowChange;

// The position of uncompressed rows in the file. Steps are in bytes; 0 takes the step from the Raster.
struct StoredRows {
    StoredRows(int64_t offset, int64_t rowStep = 0, RowChange change = {})
        : offset(offset), rowStep(rowStep), change(std::move(change))
    {
    }

    int64_t offset;
    int64_t rowStep;
    RowChange change;
    int64_t planeStep = 0;  // between separate planes
};

// Whether the file is long enough for all pixels. Padding after the last row may be missing.
bool holdsRows(const _tvk_iostream_* stream, const Raster& raster, const StoredRows& rows);
short readStoredRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const StoredRows& rows);
// For formats recognised by their file size: the rows must start at the current position of `head` and end
// exactly at the end of the file.
short readRowsToEnd(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const ByteReader& head);

// For compressed data whose codes may cross row boundaries. The callback decodes one or more codes and is
// called until the picture is full or the data end. It must read nothing once rows.done().
typedef std::function<void(ByteReader& in, RowFeeder& rows)> CodeDecoder;
short readCodes(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                const CodeDecoder& decode);

// For rows that are compressed separately. The callback decodes one row; bytes that it does not write are 0.
// Its loop must end at in.cut().
typedef std::function<void(ByteReader& in, ByteSink& row)> RowDecoder;
short readCodedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                    const RowDecoder& decode);
void decodePackBits(ByteReader& in, ByteSink& row);

// For rows built from data that the reader already holds. The callback fills the zeroed row y, or returns
// false if its data are missing. With separate planes, y keeps counting through all planes.
typedef std::function<bool(int y, uint8_t* row)> RowMaker;
short makeRows(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const RowMaker& make);

// For pictures that can only be decoded as a whole. The callback fills a zeroed buffer with all rows, in the
// layout that the Raster describes, and returns false if data are missing or damaged. It is not called when
// only file information is requested.
typedef std::function<bool(ByteReader& in, ByteSink& picture)> PictureDecoder;
short readWholePicture(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                       const PictureDecoder& decode);

// For readers that do their own decoding: the file from `offset` on, or an empty reader when only file
// information is requested.
ByteReader pixelData(_tvk_iostream_* stream, const _ld_fileio* context, int64_t offset);
// Turns tvkOk into tvkReadError if the data were truncated.
inline short unlessCut(short result, bool cut)
{
    return result == tvkOk && cut ? short(tvkReadError) : result;
}
// Seeks to an offset taken from a file. An offset out of range goes to the end of the file.
void seekTo(_tvk_iostream_* stream, int64_t offset);
// Moves the stream back by the bytes that `in` has buffered but not consumed.
void giveBack(_tvk_iostream_* stream, const ByteReader& in);
