// Walks over the strips or tiles of a page and hands their rows on.
#include <algorithm>

#include "libtvk/formats/tiff/blocks.h"

namespace {

const int64_t pieceBytes = 1 << 18;  // of uncompressed rows, which need not all be in memory at once

// Rows of one strip or tile.
struct Piece {
    size_t block;  // of the first plane
    int firstRow;  // inside the block
    int x, y;      // in the picture
    int pixels, rows;
};

class PageReader {
public:
    PageReader(_tvk_iostream_* stream, const _tiff_state& tiff, const TiffSamples& samples,
               _ld_fileio* context, const _ld_info& info)
        : tiff_(tiff), samples_(samples), context_(context), info_(info), blocks_(stream, tiff)
    {
    }

    short read()
    {
        if (const short failure = blocks_.start())
            return failure;
        if (!makeRoom())
            return tvkNoMemory;
        if (showsAllContrast())
            eachPiece(&PageReader::findLevels);
        const short result = eachPiece(&PageReader::deliver);
        if (blocks_.damaged())
            context_->PictureFlags |= tvkPictureIncomplete;
        return result == tvkOk && blocks_.checksumFailed() ? short(tvkReadError) : result;
    }

private:
    bool storesYCbCr() const { return tiff_.Photometric == TiffYCbCr && tiff_.Compression != TiffJpeg; }

    // Instruments often use a small part of the range.
    bool showsAllContrast() const
    {
        const bool fine = samples_.bits == 16 || (samples_.bits == 32 && samples_.isFloat);
        if (!fine || tiff_.Compression != TiffUncompressed || tiff_.SamplesPerPixel > 1)
            return false;
        return tiff_.StackFlag ||
               (tiff_.Photometric == TiffBlackIsZero && !tiff_.TileWidth && !tiff_.MaxSampleValue);
    }

    bool makeRoom()
    {
        const int width = tiff_.blockWidth();
        rowBytes_ = (int64_t(width) * samples_.step * samples_.bits + 7) / 8;
        pieceRows_ = std::min(tiff_.RowsPerStrip, info_.Height);
        if (tiff_.Compression == TiffUncompressed)
            pieceRows_ = int(std::min<int64_t>(pieceRows_, std::max<int64_t>(pieceBytes / rowBytes_, 1)));
        if (rowBytes_ > tvkMemoryLimit)
            return false;
        if (storesYCbCr()) {
            pieceRows_ = (pieceRows_ + tiff_.YCbCr.down - 1) / tiff_.YCbCr.down * tiff_.YCbCr.down;
            colourBytes_ = (int64_t(tiff_.YCbCr.samplesInRow(width)) * tiff_.BitsPerSample + 7) / 8;
            colours_.reset(tvkPixelsAllock(colourBytes_ * (pieceRows_ / tiff_.YCbCr.down)));
            if (!colours_)
                return false;
        }
        if (samples_.separate)
            planes_ = 1 + *std::max_element(samples_.places, samples_.places + samples_.channels);
        planeBytes_ = rowBytes_ * pieceRows_;
        size_t step;
        inPlace_ = placeOf(&step) && int64_t(step) == rowBytes_;
        if (!inPlace_ && planeBytes_ <= tvkMemoryLimit)
            rows_.reset(tvkPixelsAllock(planeBytes_ * planes_));
        return inPlace_ || rows_;
    }

    // The bitmap's next row when it takes stored rows as they are, else null.
    unsigned char* placeOf(size_t* step) const
    {
        const bool same = samples_.bits == 8 && samples_.isWhole() && !samples_.alphaMultiplied &&
                          !tiff_.TileWidth && !storesYCbCr();
        unsigned char* const place = same ? tvkRowPlace(context_, step) : nullptr;
        return place == info_.Buffer ? nullptr : place;
    }

    short eachPiece(short (PageReader::*use)(const Piece&))
    {
        const int width = tiff_.blockWidth();
        Piece piece = {};
        for (int top = 0; top < info_.Height; top += tiff_.RowsPerStrip) {
            const int rows = std::min(tiff_.RowsPerStrip, info_.Height - top);
            for (piece.x = 0; piece.x < info_.Width; piece.x += width, ++piece.block) {
                piece.pixels = std::min(width, info_.Width - piece.x);
                for (piece.firstRow = 0; piece.firstRow < rows; piece.firstRow += pieceRows_) {
                    piece.y = top + piece.firstRow;
                    piece.rows = std::min(pieceRows_, rows - piece.firstRow);
                    if (const short stop = (this->*use)(piece))
                        return stop;
                }
            }
        }
        return tvkOk;
    }

    size_t blocksPerPlane() const
    {
        const int width = tiff_.blockWidth(), height = tiff_.RowsPerStrip;
        return size_t((info_.Width + width - 1) / width) * size_t((info_.Height + height - 1) / height);
    }

    // Answers how many rows there are.
    int decode(const Piece& piece, unsigned char* rows)
    {
        if (storesYCbCr())
            return decodeYCbCr(piece, rows);
        int whole = piece.rows;
        for (int plane = 0; plane < planes_; ++plane) {
            unsigned char* const first = rows + plane * planeBytes_;
            const TiffRoom room = {first, size_t(rowBytes_ * piece.rows), size_t(rowBytes_),
                                   tiff_.blockWidth()};
            const size_t bytes = blocks_.read(piece.block + size_t(plane) * blocksPerPlane(),
                                              uint64_t(piece.firstRow) * uint64_t(rowBytes_), room);
            whole = std::min(whole, int(bytes / room.rowBytes));
            for (int y = 0; y < whole; ++y)
                TiffApplyPredictor(first + y * rowBytes_, room.rowBytes, samples_);
        }
        return whole;
    }

    // The last blocks may reach below the picture.
    int decodeYCbCr(const Piece& piece, unsigned char* rows)
    {
        const int down = tiff_.YCbCr.down;
        const size_t size = size_t(colourBytes_ * ((piece.rows + down - 1) / down));
        const TiffRoom room = {colours_.get(), size, size, tiff_.blockWidth()};
        const size_t bytes =
            blocks_.read(piece.block, uint64_t(piece.firstRow / down) * uint64_t(colourBytes_), room);
        const int whole = int(bytes / size_t(colourBytes_));
        for (int i = 0; i < whole; ++i) {
            unsigned char* const blocks = room.data + i * colourBytes_;
            finishColours(blocks);
            TiffYCbCrToRgb(blocks, rows + i * down * rowBytes_, room.pixels, tiff_.YCbCr);
        }
        return std::min(whole * down, piece.rows);
    }

    // Makes one row of blocks plain bytes.
    void finishColours(unsigned char* blocks) const
    {
        TiffSamples stored = samples_;
        stored.bits = tiff_.BitsPerSample;
        stored.bigEndian = tiff_.BigEndian;
        stored.predictor = tiff_.Predictor;
        const int64_t part =
            colourBytes_ / tiff_.YCbCr.down;  // the predictor starts again for each pixel row
        for (int i = 0; i < tiff_.YCbCr.down; ++i)
            TiffApplyPredictor(blocks + i * part, size_t(part), stored);
        if (stored.bits == 16)
            for (int64_t i = 0; i < colourBytes_ / 2; ++i)
                blocks[i] = blocks[2 * i + 1];
    }

    short findLevels(const Piece& piece)
    {
        const int rows = decode(piece, rows_.get());
        for (int y = 0; y < rows; ++y)
            tvkFindTiffLevels(&rows_[size_t(y * rowBytes_)], piece.pixels, samples_, &levels_);
        return tvkOk;
    }

    short deliver(const Piece& piece)
    {
        size_t step;
        unsigned char* const rows = inPlace_ ? placeOf(&step) : rows_.get();
        const int whole = decode(piece, rows);
        for (int y = 0; y < whole; ++y)
            if (const short stop = deliverRow(piece, y, rows + y * rowBytes_))
                return stop;
        return whole < piece.rows ? blocks_.failure() : short(tvkOk);
    }

    short deliverRow(const Piece& piece, int y, const unsigned char* row)
    {
        size_t step;
        unsigned char* const to = tiff_.TileWidth ? info_.Buffer : tvkRowPlace(context_, &step);
        if (!inPlace_)
            tvkConvertTiffRow(row, size_t(planeBytes_), to, piece.pixels, samples_, levels_);
        if (tiff_.TileWidth)
            return ReadTiledBlock(context_, -1, piece.y + y, 1, piece.x, piece.pixels);
        return ReadBlock(context_, -1, -1, 1);
    }

    const _tiff_state& tiff_;
    const TiffSamples& samples_;
    _ld_fileio* const context_;
    const _ld_info& info_;
    TiffBlocks blocks_;
    TiffLevels levels_ = {};

    int pieceRows_ = 0, planes_ = 1;
    int64_t rowBytes_ = 0, planeBytes_ = 0;
    bool inPlace_ = false;  // rows are decoded into the bitmap
    PixelBlock rows_;
    int64_t colourBytes_ = 0;  // one row of blocks with shared colours
    PixelBlock colours_;
};

}  // namespace

short tvkReadTiffRows(_tvk_iostream_* stream, const _tiff_state& tiff, const TiffSamples& samples,
                      _ld_fileio* context, const _ld_info& info)
{
    return PageReader(stream, tiff, samples, context, info).read();
}
