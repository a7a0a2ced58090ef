// Michelin maps: a grid of tiles, each a GIF file. The picture is the bounding box of the tiles that are
// present, and uses the palette of the first tile.
#include <algorithm>

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/gif/lzw.h"

namespace {

// Palette index that fills every cell of a band before its tiles are copied in, so it shows
// wherever the grid has no tile or a tile could not be decoded.
const uint8_t emptyIndex = 175;

// Decodes tiles of one size, each with its own load context.
class TileReader {
public:
    TileReader(_tvk_iostream_* stream, int width, int height, Raster& map)
        : m_stream(stream), m_width(width), m_height(height), m_map(map)
    {
    }
    // The reader owns the index bitmap and frees it here. Copying is disabled because two readers
    // would free the same bitmap.
    ~TileReader() { tvkFree(&m_indexes); }
    TileReader(const TileReader&) = delete;
    TileReader& operator=(const TileReader&) = delete;

    // Returns null if the tile is damaged. The bitmap is valid until the next call.
    const TVK_BITMAP* read(uint32_t offset, uint32_t size)
    {
        seekTo(m_stream, offset);
        // This buffer serves only to parse the headers and colour tables. The compressed data is
        // read from the stream itself, so a tile may be larger than 64 KB.
        ByteReader in(m_stream, std::min<size_t>(size, 64 << 10));
        if (!in.accept("GIF"))
            return nullptr;
        // Byte 10 of a GIF holds the screen flags, and the global colour table, if there is one,
        // starts at byte 13.
        const int screenFlags = in.at(10).u8();
        readColours(in.at(13), screenFlags);
        while (in.accept("!"))
            // An extension: its label, then its sub-blocks.
            for (size_t block = 1; block > 0; block = in.u8())
                in.skip(block);
        const bool isImage = in.accept(",");
        // Passes the left and top position of the image. The tile's place comes from the grid
        // alone.
        in.skip(4);
        const int width = in.le16(), height = in.le16(), flags = in.u8();
        readColours(in, flags);
        const int codeSize = in.u8();
        // The size must match exactly, because LoadMichelin copies width by height pixels out of
        // the result without looking at the bitmap's own dimensions.
        if (!isImage || width != m_width || height != m_height || codeSize < 2 || codeSize > 9 ||
            !tvkIsLZWEnabled())
            return nullptr;
        // Set only once a tile's header has passed the checks, so the colours of a rejected tile
        // do not keep a later tile from supplying the palette. While it is false, a local table is
        // read after the global one.
        m_hasColours = true;
        // The buffer has read ahead of the code size byte, but the decoder continues from the
        // stream, so the unused bytes must be returned first.
        giveBack(m_stream, in);
        const int interlaced = 0x40;
        return decode(codeSize, flags & interlaced) ? &m_indexes : nullptr;
    }

private:
    void readColours(ByteReader& in, int flags)
    {
        const int hasTable = 0x80;
        // The low three flag bits n stand for 2 << n colours: 0 gives 2 entries and 7 gives 256,
        // which is 768 bytes. The table is skipped even when it is not wanted, as the next header
        // fields follow it.
        const size_t count = flags & hasTable ? size_t(2) << (flags & 7) : 0;
        if (m_hasColours || count == 0)
            in.skip(3 * count);
        else
            m_map.readPalette(in, count);
    }

    // Runs the GIF decoder with a private context, so that its output lands in m_indexes and
    // leaves the caller's bitmap and file information alone.
    bool decode(int codeSize, bool isInterlaced)
    {
        TVK_FILEINFO unused = {};
        _ld_fileio context = {};
        tvkDefaultLoadParams(&context.Params);
        context.Stream = m_stream;
        context.Bitmap = &m_indexes;
        context.Info = &unused;
        Raster tile("", m_width, m_height, 8);
        // Leaves by an exception and not by false, so that LoadMichelin does not take this for a
        // damaged tile and carry on.
        if (tile.begin(m_stream, &context))
            throw std::bad_alloc();
        RowFeeder rows(&context, tile);
        if (isInterlaced)
            rows.setOrder(tvkGifInterlace(m_height));
        DecodeGifLzw(m_stream, codeSize, rows);
        return rows.result() == tvkOk;
    }

    _tvk_iostream_* m_stream;
    int m_width, m_height;
    Raster& m_map;
    bool m_hasColours = false;
    TVK_BITMAP m_indexes = {};
};

struct Tile {
    int column, row;
    uint32_t offset, size;
};

short LoadMichelin(_tvk_iostream_* stream, _ld_fileio* context)
{
    // Room for the 16-byte header and the largest directory, 64 by 64 entries of 8 bytes.
    ByteReader head(stream, 16 + 64 * 64 * 8);
    const int width = int(head.le32()), height = int(head.le32()), columns = int(head.le32()),
              rows = int(head.le32());
    // Values from 2^31 up turn negative in the casts and fail the lower limits. The upper limits
    // keep each side of the picture within 64 * 512 = 32768 pixels.
    if (std::min(width, height) < 32 || std::max(width, height) > 512 || std::min(columns, rows) < 2 ||
        std::max(columns, rows) > 64)
        return tvkNotRecognised;
    std::vector<Tile> tiles;
    int left = columns, right = 0;
    for (int i = 0; i < columns * rows; ++i) {
        // Initialisers in braces are evaluated from left to right, so the offset is read before
        // the size. Absent tiles must be read too, to stay in step with the directory.
        const Tile tile = {i % columns, i / columns, head.le32(), head.le32()};
        if (tile.size == 0)
            continue;
        tiles.push_back(tile);
        left = std::min(left, tile.column);
        right = std::max(right, tile.column);
    }
    if (head.cut() || tiles.empty())
        return tvkNotRecognised;

    // The directory runs row by row, so the first and last tiles give the top and bottom rows;
    // left and right had to be tracked. With 4 columns and tiles at 5, 6 and 9, columns 1 to 2 and
    // rows 1 to 2 remain.
    const int top = tiles.front().row;
    Raster raster("Cartes Michelin", (right - left + 1) * width, (tiles.back().row - top + 1) * height, 8);
    const size_t rowBytes = size_t(raster.Width);
    TileReader reader(stream, width, height, raster);
    std::vector<uint8_t> band;
    // Shared by all calls of the row function and only moves forward, so rows must be requested
    // from top to bottom.
    auto next = tiles.begin();
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        if (y % height == 0)
            band.assign(rowBytes * size_t(height), emptyIndex);
        // The first line of a tile row consumes all tiles of that row; for its other lines the
        // loop ends at once and the band is reused.
        for (; next != tiles.end() && next->row == top + y / height; ++next) {
            const TVK_BITMAP* const tile = reader.read(next->offset, next->size);
            // A damaged tile does not end the load. Its area keeps the empty index.
            if (!tile)
                context->PictureFlags |= tvkPictureIncomplete;
            for (int line = 0; tile && line < height; ++line)
                std::copy_n(tvkRow(tile, line), width,
                            &band[size_t(line) * rowBytes + size_t((next->column - left) * width)]);
        }
        std::copy_n(&band[size_t(y % height) * rowBytes], rowBytes, row);
        return true;
    });
}

}  // namespace

// The signature is the high bytes of the column count, which is at most 64.
extern const FormatRows michelinFormats = {
    formatRow("mbig", "Cartes Michelin", "big").signature("\0\0\0", 9).reads(LoadMichelin),
};
