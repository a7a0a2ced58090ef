// What the specialist readers share: a reader describes its picture in a Raster and ends with one of the
// functions below. They refuse bombs and files that are too short for a weak row, stop at the end of the
// data, never let a cut file pass as whole, and leave the stream behind the last byte used.
#pragma once

#include "libtvk/core/module.h"
#include "libtvk/formats-special/shared/bytesink.h"

// The stored rows of a picture, and its palette.
class Raster : public _ld_info {
public:
    // The numbers may come straight from a file: impossible ones are refused later. Rows have no padding.
    Raster(const char* description, int64_t width, int64_t height, int64_t bits, int64_t planes = 1,
           uint32_t flags = 0);

    void padRowsTo(int unit);  // bytes, of each plane
    bool sidesWithin(int largest) const;
    int64_t storedBytes() const;  // of all rows
    // The file has samples of so many bits, which the reader brings down to 8.
    void setFileDepth(int bits);

    // Colours of a tvkPaletteKind. At most 256 are kept, missing ones are black.
    void setPalette(const void* colours, size_t count, int kind = PaletteRgb, int bits = 8);
    void readPalette(ByteReader& in, size_t count, int kind = PaletteRgb, int bits = 8);
    void setPalette(std::initializer_list<uint32_t> colours) { setColours(colours.begin(), colours.size()); }
    void setColours(const uint32_t* colours, size_t count);  // 0xRRGGBB
    // Instead of a palette: the highest level, or a set bit, is black.
    void invert();

    // For readers that pass rows by themselves, in place of InitializeReadBlock and ExitReadBlock. The stream
    // is the one that holds the pixels.
    short begin(const _tvk_iostream_* stream, _ld_fileio* context);
    void end(_ld_fileio* context) const;
    void lendPalette(RowFeeder& rows) const;  // a feeder ends the load itself

private:
    int m_paletteKind = 0;
    int m_paletteBits = 0;
    std::vector<uint8_t> m_palette;
};

// Makes a row as the Raster describes it from one as the file holds it.
typedef std::function<void(ByteReader& stored, uint8_t* row)> RowChange;

// Where uncompressed rows lie. A step of 0 is what the Raster describes.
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

// Whether the file holds every byte that a pixel needs.
bool holdsRows(const _tvk_iostream_* stream, const Raster& raster, const StoredRows& rows);
short readStoredRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const StoredRows& rows);
// For formats known by their size: the rows begin where the header has been read to, and end with the file.
short readRowsToEnd(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const ByteReader& head);

// Codes that run on from row to row. The function decodes one or more of them and is called until the picture
// is full or the data end. It reads nothing once rows.done().
typedef std::function<void(ByteReader& in, RowFeeder& rows)> CodeDecoder;
short readCodes(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                const CodeDecoder& decode);

// Rows that are coded one by one. The function decodes one; what it leaves out is 0. Its loop must end at
// in.cut().
typedef std::function<void(ByteReader& in, ByteSink& row)> RowDecoder;
short readCodedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                    const RowDecoder& decode);
void decodePackBits(ByteReader& in, ByteSink& row);

// Rows made from data that the reader holds. The function fills row y, cleared beforehand, or returns false
// when its data are missing. With separate planes y counts on through all of them.
typedef std::function<bool(int y, uint8_t* row)> RowMaker;
short makeRows(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const RowMaker& make);

// A picture that can only be unpacked whole. The function gets room for all rows, cleared beforehand,
// and leaves them as the Raster describes them. It is not called when information alone is wanted, and
// returns false when data are missing or damaged.
typedef std::function<bool(ByteReader& in, ByteSink& picture)> PictureDecoder;
short readWholePicture(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                       const PictureDecoder& decode);

// For readers that decode by themselves: the file from the offset on, or nothing when information alone is
// wanted.
ByteReader pixelData(_tvk_iostream_* stream, const _ld_fileio* context, int64_t offset);
// The result of a picture that was delivered although a part of its data may be missing.
inline short unlessCut(short result, bool cut)
{
    return result == tvkOk && cut ? short(tvkReadError) : result;
}
// Moves to a place that a file names; behind the end is the end.
void seekTo(_tvk_iostream_* stream, int64_t offset);
// Gives back what a reader of the stream has not used.
void giveBack(_tvk_iostream_* stream, const ByteReader& in);
