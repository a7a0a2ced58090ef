// Engineering drawings in square Group 4 tiles. Each row of the page is built from one row of every tile that
// it crosses, so no tile is ever decoded as a whole.
#include <algorithm>
#include <optional>

#include "libtvk/formats-special/fax/page.h"

namespace {

const int tileSide = 512, tileRowBytes = tileSide / 8, entrySize = 4;

// Rounds up so that a partly covered tile counts: 1024 pixels need 1535 / 512 = 2 tiles, 1025 need
// 3.
int tilesAlong(int pixels)
{
    return (pixels + tileSide - 1) / tileSide;
}

int tilesOf(const Raster& page)
{
    return tilesAlong(page.Width) * tilesAlong(page.Height);
}

struct Directory {
    int64_t offset;
    int count;
    int64_t firstTile;
    bool hasIndexes;   // otherwise the tiles are stored in page order
    bool hasBitOrder;  // otherwise the highest bit is first
};

struct Tile {
    int64_t offset = 0;
    size_t size = 0;
    FaxCoding coding = group4MsbFirst;
};

// Returns the tiles in page order; empty if the directory is missing or truncated.
std::vector<Tile> readDirectory(_tvk_iostream_* stream, const Directory& directory, int places)
{
    const int lowestBitFirst = 0x80;
    seekTo(stream, directory.offset);
    ByteReader in(stream, size_t(directory.count) * entrySize);
    if (in.size() < size_t(directory.count) * entrySize || directory.firstTile >= stream->Size)
        return {};
    // Places that no entry names keep size 0, which readTiles takes to mean that the tile is
    // absent.
    std::vector<Tile> tiles(size_t(places), Tile{});
    int64_t offset = directory.firstTile;
    for (int i = 0; i < directory.count; ++i) {
        const int index = in.u8(), flags = in.u8(), place = directory.hasIndexes ? index : i;
        // An entry holds no offset; it is the sum of the sizes before it. With the first tile at
        // 100 and sizes 30 and 50, the third starts at 180.
        const Tile tile = {offset, in.le16(),
                           directory.hasBitOrder && flags & lowestBitFirst ? group4LsbFirst : group4MsbFirst};
        // An index beyond the page is dropped, but its size must still be added below, or later
        // tiles would be read from the wrong offset. If two entries name one place, the last wins.
        if (place < places)
            tiles[size_t(place)] = tile;
        offset += int64_t(tile.size);
    }
    return tiles;
}

short readTiles(_tvk_iostream_* stream, _ld_fileio* context, Raster& page, const Directory& directory)
{
    const std::vector<Tile> tiles = readDirectory(stream, directory, tilesOf(page));
    const auto isAbsent = [](const Tile& tile) { return tile.size == 0; };
    if (std::all_of(tiles.begin(), tiles.end(), isAbsent))
        return tvkNotRecognised;
    // An absent tile is shown white, which is a guess.
    if (size_t(directory.count) != tiles.size() || std::any_of(tiles.begin(), tiles.end(), isAbsent))
        context->PictureFlags |= tvkPictureHoldsMore;

    page.Compression = CompressionGroup4;
    // One reader for each tile column, which keeps its place inside the tile between rows. Rows
    // must therefore be made from top to bottom, and a reader is replaced when the page enters the
    // next row of tiles.
    std::vector<std::optional<FaxRowReader>> band(size_t(tilesAlong(page.Width)));
    std::vector<uint8_t> decoded(band.size() * tileRowBytes);
    int64_t end = directory.offset + directory.count * entrySize;
    bool cut = false;
    const short result = makeRows(stream, context, page, [&](int y, uint8_t* row) {
        std::fill(decoded.begin(), decoded.end(), 0xFF);
        for (size_t column = 0; column < band.size(); ++column) {
            // With 3 tiles across, row 600 in column 1 lies in tile 600 / 512 * 3 + 1 = 4.
            const Tile& tile = tiles[size_t(y / tileSide) * band.size() + column];
            if (isAbsent(tile))
                continue;
            if (y % tileSide == 0) {
                seekTo(stream, tile.offset);
                const ByteReader in(stream, tile.size);
                band[column].emplace(in.data(), in.left(), tile.coding, tileSide);
                end = std::max(end, tile.offset + int64_t(tile.size));
            }
            // The other tiles must be decoded even after one was cut, since their readers have to
            // advance by a row; `|=` evaluates the call in either case.
            cut |= !readFaxRow(*band[column], &decoded[column * tileRowBytes], context);
        }
        std::copy_n(decoded.data(), page.BytesPerPlane, row);
        return true;
    });
    // Indexed tiles may be stored in any order, so the stream is left after the furthest one, not
    // after the last one decoded.
    seekTo(stream, end);
    return unlessCut(result, cut);
}

short LoadEdmics(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int mostIndexed = 252;
    ByteReader head(stream, 13);
    const uint32_t directory = head.le32();
    const int height = head.le16(), width = 8 * head.le16();
    const uint32_t firstTile = head.be32();
    const int stated = head.u8();
    if (head.cut())
        return tvkNotRecognised;
    Raster page = faxPage("Edmics Group 4", width, height);
    // A stated count of 0 means one entry for each tile of the page.
    const int count = stated ? stated : tilesOf(page);
    return readTiles(stream, context, page, {directory, count, firstTile, count <= mostIndexed, true});
}

short LoadTg4(_tvk_iostream_* stream, _ld_fileio* context)
{
    // An index is one byte and can tell 256 places apart; the tiles of larger pages are taken in
    // page order.
    const int mostIndexed = 256;
    ByteReader head(stream, 40);
    const int64_t directory = head.le32();
    const int height = head.le16(), width = 8 * head.le16(), dpi = head.at(38).le16();
    Raster page = faxPage("TG4", width, height, dpi, dpi);
    // The first tile directly follows the directory, so 8 tiles put it 8 * 4 = 32 bytes after the
    // directory's start.
    const int count = tilesOf(page);
    return readTiles(stream, context, page,
                     {directory, count, directory + count * entrySize, count <= mostIndexed, false});
}

}  // namespace

extern const FormatRows tiledPageFormats = {
    formatRow("c4", "Edmics", "c4").weak().reads(LoadEdmics),
    formatRow("tg4", "TG4", "tg4").signature("\4", 36).weak().reads(LoadTg4),
};
