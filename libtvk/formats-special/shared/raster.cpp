#include "libtvk/formats-special/shared/raster.h"

#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/rowlayout.h"

namespace {

const int64_t largestSide = 399999;

int64_t zeroUnlessWithin(int64_t value, int64_t largest)
{
    return value > 0 && value <= largest ? value : 0;
}

size_t bytesPerColour(int kind)
{
    if (kind & (PaletteAtariSt | PaletteAtariSte | PaletteAtariTt))
        return 2;
    return kind & (PaletteRgba | PaletteAbgr | PaletteBgra) ? 4 : 3;
}

// The steps of StoredRows, with their defaults filled in.
struct Steps {
    Steps(const Raster& raster, const StoredRows& rows)
        : row(rows.rowStep > 0 ? rows.rowStep : tvkStoredRowBytes(raster)),
          plane(rows.planeStep > 0 ? rows.planeStep : row * raster.Height),
          needed(rows.change ? row : std::min<int64_t>(row, tvkStoredRowBytes(raster)))
    {
        if (!rows.change && (raster.NumberOfPlanes == 1 || raster.Flags & FlagSeparatePlanes))
            needed = std::min(needed, tvkStoredBytes(raster, raster.Width));
    }

    int64_t row, plane;
    int64_t needed;  // bytes of a row, without its padding
};

}  // namespace

Raster::Raster(const char* description, int64_t width, int64_t height, int64_t bits, int64_t planes,
               uint32_t flags)
{
    LoadInfoInit(this);
    tvkSetText(Description, description);
    Flags = flags;
    Width = int(zeroUnlessWithin(width, largestSide));
    Height = int(zeroUnlessWithin(height, largestSide));
    BitsPerPlane = int16_t(zeroUnlessWithin(bits, 32));
    NumberOfPlanes = int16_t(zeroUnlessWithin(planes, 32));
    padRowsTo(flags & FlagAtariPlanes ? 2 : 1);
}

void Raster::padRowsTo(int unit)
{
    const bool widened = BitsPerPlane > 8 || Flags & FlagBytePerPixel;
    BytesPerPlane = tvkPaddedBytes(Width, widened ? (BitsPerPlane + 7) / 8 * 8 : BitsPerPlane, unit);
}

bool Raster::sidesWithin(int largest) const
{
    return Width > 0 && Width <= largest && Height > 0 && Height <= largest;
}

int64_t Raster::storedBytes() const
{
    return int64_t(tvkStoredRowBytes(*this)) * tvkStoredRowCount(*this);
}

void Raster::setFileDepth(int bits)
{
    FileWidth = Width;
    FileHeight = Height;
    FileBitsPerPlane = bits;
    FileNumberOfPlanes =
        ComponentsPerPixel > 0 ? ComponentsPerPixel : NumberOfPlanes * ((BitsPerPlane + 7) / 8);
    FileBytesPerPlane = tvkPaddedBytes(int64_t(Width) * FileNumberOfPlanes, bits, 1);
}

void Raster::setPalette(const void* colours, size_t count, int kind, int bits)
{
    const uint8_t* const bytes = static_cast<const uint8_t*>(colours);
    const size_t size = bytesPerColour(kind);
    m_palette.assign(256 * size, 0);
    // Interleave separate tables: the core expects their length to match the depth, but in files it varies.
    for (size_t i = 0; i < std::min<size_t>(count, 256); ++i)
        for (size_t c = 0; c < size; ++c)
            m_palette[i * size + c] = bytes[kind & PaletteSeparate ? c * count + i : i * size + c];
    // Alpha is used only if it differs between colours, so the missing colours copy that of the first.
    const size_t alpha = kind & PaletteAbgr ? 0 : 3;
    for (size_t i = count; size == 4 && i < 256; ++i)
        m_palette[i * size + alpha] = m_palette[alpha];
    m_paletteKind = kind & ~PaletteSeparate;
    m_paletteBits = bits;
}

void Raster::readPalette(ByteReader& in, size_t count, int kind, int bits)
{
    if (const uint8_t* const colours = in.take(count * bytesPerColour(kind)))
        setPalette(colours, count, kind, bits);
}

void Raster::setColours(const uint32_t* colours, size_t count)
{
    ByteWriter bytes;
    for (size_t i = 0; i < count; ++i) {
        bytes.u8(int(colours[i] >> 16));
        bytes.be16(int(colours[i] & 0xFFFF));
    }
    setPalette(bytes.data(), count);
}

void Raster::invert()
{
    m_palette.clear();
    m_paletteKind = PaletteInvertBits;
}

short Raster::begin(const _tvk_iostream_* stream, _ld_fileio* context)
{
    return tvkIsBomb(*this, stream->Size) ? short(tvkNotRecognised) : InitializeReadBlock(context, this);
}

void Raster::end(_ld_fileio* context) const
{
    ExitReadBlock(context, m_paletteKind, m_paletteBits, m_palette.empty() ? nullptr : m_palette.data());
}

void Raster::lendPalette(RowFeeder& rows) const
{
    rows.setPalette(m_paletteKind, m_paletteBits, m_palette.empty() ? nullptr : m_palette.data());
}

bool holdsRows(const _tvk_iostream_* stream, const Raster& raster, const StoredRows& rows)
{
    if (raster.Height == 0 || rows.offset < 0 || rows.offset > stream->Size)
        return false;
    const Steps steps(raster, rows);
    const int planes = tvkStoredRowCount(raster) / raster.Height;
    const double lastRow = double(steps.plane) * (planes - 1) + double(steps.row) * (raster.Height - 1);
    return lastRow + double(steps.needed) <= double(stream->Size - rows.offset);
}

short readStoredRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const StoredRows& rows)
{
    if (rows.rowStep > tvkMemoryLimit || (context->WeakEvidence && !holdsRows(stream, raster, rows)))
        return tvkNotRecognised;
    const Steps steps(raster, rows);
    const int64_t rowBytes = tvkStoredRowBytes(raster);
    std::vector<uint8_t> stored;
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        if (y % raster.Height == 0)
            seekTo(stream, rows.offset + y / raster.Height * steps.plane);
        if (steps.needed > stream->Size)
            return false;
        if (rows.change)
            stored.resize(size_t(steps.row));
        const int64_t wanted = rows.change ? steps.row : std::min(steps.row, rowBytes);
        if (int64_t(fread(rows.change ? stored.data() : row, 1, size_t(wanted), stream->File)) < steps.needed)
            return false;
        tvkStreamSeekFromCurrent(stream, steps.row - wanted);
        if (rows.change) {
            ByteReader in(stored.data(), stored.size());
            rows.change(in, row);
        }
        return true;
    });
}

short readRowsToEnd(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const ByteReader& head)
{
    const int64_t offset = int64_t(head.position());
    if (head.cut() || stream->Size != offset + raster.storedBytes())
        return tvkNotRecognised;
    return readStoredRows(stream, context, raster, offset);
}

short readCodes(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                const CodeDecoder& decode)
{
    if (const short stop = raster.begin(stream, context))
        return stop;
    RowFeeder rows(context, raster);
    raster.lendPalette(rows);
    ByteReader in = pixelData(stream, context, offset);
    while (!rows.done() && !in.cut()) {
        const size_t before = in.position();
        decode(in, rows);
        if (in.position() == before)
            break;
    }
    giveBack(stream, in);
    return unlessCut(rows.result(), in.cut());
}

short readCodedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                    const RowDecoder& decode)
{
    ByteReader in = pixelData(stream, context, offset);
    const short result = makeRows(stream, context, raster, [&](int, uint8_t* row) {
        ByteSink sink(row, size_t(tvkStoredRowBytes(raster)));
        decode(in, sink);
        return !in.cut();
    });
    giveBack(stream, in);
    return result;
}

void decodePackBits(ByteReader& in, ByteSink& row)
{
    tvkUnpackBits(in, row.data(), int(row.size()));
}

short makeRows(const _tvk_iostream_* stream, _ld_fileio* context, Raster& raster, const RowMaker& make)
{
    if (const short stop = raster.begin(stream, context))
        return stop;
    const size_t rowBytes = size_t(tvkStoredRowBytes(raster));
    short result = tvkOk;
    for (int y = 0, count = tvkStoredRowCount(raster); y < count && result == tvkOk; ++y) {
        memset(raster.Buffer, 0, rowBytes);
        result = make(y, raster.Buffer) ? ReadBlock(context, y / raster.Height, -1, 1) : short(tvkReadError);
    }
    raster.end(context);
    return result;
}

short readWholePicture(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                       const PictureDecoder& decode)
{
    if (const short stop = raster.begin(stream, context))
        return stop;
    const PixelBlock block(tvkPixelsAllock(raster.storedBytes()));
    if (!block)
        return tvkNoMemory;
    ByteSink picture(block.get(), size_t(raster.storedBytes()));
    memset(picture.data(), 0, picture.size());
    ByteReader in = pixelData(stream, context, offset);
    const bool whole = decode(in, picture) && !in.cut();
    giveBack(stream, in);

    RowFeeder rows(context, raster);
    raster.lendPalette(rows);
    rows.put(picture.data(), picture.size());
    return unlessCut(rows.result(), !whole);
}

ByteReader pixelData(_tvk_iostream_* stream, const _ld_fileio* context, int64_t offset)
{
    seekTo(stream, offset);
    return ByteReader(stream, context->Bitmap ? size_t(tvkMemoryLimit) : 0);
}

void seekTo(_tvk_iostream_* stream, int64_t offset)
{
    fseeko(stream->File, offset < 0 ? stream->Size : std::min(offset, stream->Size), SEEK_SET);
}

void giveBack(_tvk_iostream_* stream, const ByteReader& in)
{
    tvkStreamSeekFromCurrent(stream, -int64_t(in.left()));
}
