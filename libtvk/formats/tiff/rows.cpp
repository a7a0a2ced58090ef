// Walks over the strips or tiles of a page and delivers their rows.
#include <algorithm>
#include <cmath>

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
        : m_tiff(tiff), m_samples(samples), m_context(context), m_info(info), m_blocks(stream, tiff)
    {
    }

    // Runs in a set order: makeRoom() settles the piece size and the buffers that decode() writes
    // to, chooseLevels() may then walk over the whole picture once or twice, and the last walk
    // delivers the rows with the levels found. A failure of that walk is returned as it is; a
    // failed checksum counts when the rows themselves went well, so they have been delivered by
    // then.
    short read()
    {
        if (const short failure = m_blocks.start())
            return failure;
        if (!makeRoom())
            return tvkNoMemory;
        if (mayBeMeasured())
            chooseLevels();
        const short result = eachPiece([&](const Piece& piece) { return TiffPutRows(piece); });
        if (m_blocks.damaged())
            m_context->PictureFlags |= tvkPictureIncomplete;
        return result == tvkOk && m_blocks.checksumFailed() ? short(tvkReadError) : result;
    }

private:
    bool storesYCbCr() const { return m_tiff.Photometric == TiffYCbCr && m_tiff.Compression != TiffJpeg; }

    // Whether the samples may be something else than the tones of a picture.
    bool mayBeMeasured() const
    {
        // Palettes, CMYK and YCbCr have higher numbers than RGB in TIFF, so they are turned away
        // here.
        if (m_tiff.Photometric > TiffRgb)
            return false;
        if (m_samples.isFloat || m_samples.isSigned || m_samples.bits == 32)
            return true;
        if (m_samples.bits != 16)
            return false;
        const bool isGrey = m_tiff.Photometric == TiffBlackIsZero && m_tiff.SamplesPerPixel == 1;
        return (m_tiff.StackFlag && m_tiff.SamplesPerPixel == 1) ||
               ((m_tiff.IsMap || isGrey) && !m_tiff.MaxSampleValue && !m_tiff.HasProfile);
    }

    SampleKind kindOfSamples() const
    {
        // Instruments often use only a small part of the range. Their files are plain, or say what was
        // measured.
        const bool areColours = m_tiff.colours() == 3;
        const bool isPlain = m_tiff.Compression == TiffUncompressed && !m_tiff.TileWidth;
        // Colours of floats are shares of white also in a map, whose dark places must fit those around them.
        const bool areInstruments = areColours ? m_tiff.IsMap && !m_samples.isFloat : m_tiff.IsMap || isPlain;
        SampleKind kind = {};
        // The highest number of the type: 65535 for 16 bits, also when they are signed. The
        // contrast is a share of it, about 16384 for instruments and 4096 for others.
        kind.white = m_samples.isFloat ? 1 : std::ldexp(1, m_samples.bits) - 1;
        kind.contrast = kind.white / (areInstruments ? 4 : 16);
        kind.mayBePale = areColours || !areInstruments;
        kind.areNumbers = m_samples.isSigned || m_tiff.StackFlag;
        kind.areColours = areColours;
        kind.areUnlimited = m_samples.isFloat || areColours;
        kind.haveProfile = m_tiff.HasProfile;
        return kind;
    }

    // Measures the picture in a walk of its own, before a row is delivered, because the levels
    // must be the same for the whole picture. measure() may end the walk early with tvkStopped,
    // which is no failure, so the result isn't looked at.
    void chooseLevels()
    {
        SampleMeasurements found(kindOfSamples());
        TiffSigns signs;
        eachPiece([&](const Piece& piece) { return measure(piece, &found, &signs); });
        // The numbers found were read with the wrong sign, so they are dropped and the walk starts
        // again. With isSigned cleared this branch can't be taken a second time, which ends the
        // recursion.
        if (m_samples.isSigned && signs.areWrong(m_samples.bits)) {
            m_samples.isSigned = false;
            // Must be asked again: 8-bit samples are measured when signed but not as ordinary
            // greys, and valueOf() has no case for unsigned bytes. They keep the initial m_levels.
            if (mayBeMeasured())
                chooseLevels();
            return;
        }
        m_levels = found.choose();
        if (m_levels.areMeasured)
            m_context->PictureFlags |= tvkPictureHoldsMore;
    }

    bool makeRoom()
    {
        const int width = m_tiff.blockWidth();
        // Rounded up to whole bytes: 10 pixels of one 1-bit sample take 2 bytes.
        m_rowBytes = (int64_t(width) * m_samples.step * m_samples.bits + 7) / 8;
        m_pieceRows = std::min(m_tiff.RowsPerStrip, m_info.Height);
        // Rows of 3000 bytes give pieces of 262144 / 3000 = 87 rows, and a row longer than
        // pieceBytes still makes a piece of one. Compressed blocks aren't divided, so their pieces
        // start at row 0 of the block.
        if (m_tiff.Compression == TiffUncompressed)
            m_pieceRows = int(std::min<int64_t>(m_pieceRows, std::max<int64_t>(pieceBytes / m_rowBytes, 1)));
        if (m_rowBytes > tvkMemoryLimit)
            return false;
        if (storesYCbCr()) {
            // Rounded up to whole rows of blocks, so that each piece starts at a block: 87 rows
            // become 88 when down is 2. It also leaves room in m_rows for the rows that the last
            // blocks write beyond the piece.
            m_pieceRows = (m_pieceRows + m_tiff.YCbCr.down - 1) / m_tiff.YCbCr.down * m_tiff.YCbCr.down;
            m_colourBytes = (int64_t(m_tiff.YCbCr.samplesInRow(width)) * m_tiff.BitsPerSample + 7) / 8;
            m_colours.reset(tvkPixelsAllock(m_colourBytes * (m_pieceRows / m_tiff.YCbCr.down)));
            if (!m_colours)
                return false;
        }
        // Planes are read up to the highest one that a channel uses: places 0, 1 and 2 make three
        // planes.
        if (m_samples.separate)
            m_planes = 1 + *std::max_element(m_samples.places, m_samples.places + m_samples.channels);
        m_planeBytes = m_rowBytes * m_pieceRows;
        size_t step;
        // decode() puts rows m_rowBytes apart, so a bitmap whose rows have another distance can't
        // take them directly. The choice is made once, before chooseLevels() may clear isSigned;
        // signed samples therefore stay in m_rows even if they turn out to be ordinary greys.
        m_inPlace = placeOf(&step) && int64_t(step) == m_rowBytes;
        if (!m_inPlace && m_planeBytes <= tvkMemoryLimit)
            m_rows.reset(tvkPixelsAllock(m_planeBytes * m_planes));
        return m_inPlace || m_rows;
    }

    // The bitmap's next row if stored rows can be decoded straight into it, else null.
    unsigned char* placeOf(size_t* step) const
    {
        // These are the rows that need no conversion at all: a stored byte is already the channel
        // byte at the same position. Tiles are left out because their rows cover just a part of a
        // bitmap row.
        const bool same = m_samples.bits == 8 && !m_samples.isSigned && m_samples.isWhole() &&
                          !m_samples.alphaMultiplied && !m_tiff.TileWidth && !storesYCbCr();
        unsigned char* const place = same ? tvkRowPlace(m_context, step) : nullptr;
        return place == m_info.Buffer ? nullptr : place;
    }

    // Calls use for the pieces from top to bottom, and from left to right within a row of tiles,
    // until one returns something other than tvkOk. In a picture of 1000 x 500 with tiles of 256 x
    // 256, block 5 starts at x = 256, y = 256 and has 244 rows inside the picture; block 7, the
    // last, has 232 pixels in a row.
    template <class Use>
    short eachPiece(const Use& use)
    {
        const int width = m_tiff.blockWidth();
        // Lives outside the loops because block counts on through the whole picture.
        Piece piece = {};
        for (int top = 0; top < m_info.Height; top += m_tiff.RowsPerStrip) {
            const int rows = std::min(m_tiff.RowsPerStrip, m_info.Height - top);
            for (piece.x = 0; piece.x < m_info.Width; piece.x += width, ++piece.block) {
                piece.pixels = std::min(width, m_info.Width - piece.x);
                for (piece.firstRow = 0; piece.firstRow < rows; piece.firstRow += m_pieceRows) {
                    piece.y = top + piece.firstRow;
                    piece.rows = std::min(m_pieceRows, rows - piece.firstRow);
                    if (const short stop = use(piece))
                        return stop;
                }
            }
        }
        return tvkOk;
    }

    // The planes' blocks follow one another in the list. The picture of 1000 x 500 above has 4 x 2
    // = 8 tiles per plane, so tile 5 of plane 2 is entry 21.
    size_t blocksPerPlane() const
    {
        const int width = m_tiff.blockWidth(), height = m_tiff.RowsPerStrip;
        return size_t((m_info.Width + width - 1) / width) * size_t((m_info.Height + height - 1) / height);
    }

    // Returns the number of complete rows decoded.
    int decode(const Piece& piece, unsigned char* rows)
    {
        if (storesYCbCr())
            return decodeYCbCr(piece, rows);
        int whole = piece.rows;
        for (int plane = 0; plane < m_planes; ++plane) {
            unsigned char* const first = rows + plane * m_planeBytes;
            const TiffRoom room = {first, size_t(m_rowBytes * piece.rows), size_t(m_rowBytes),
                                   m_tiff.blockWidth()};
            const size_t bytes = m_blocks.read(piece.block + size_t(plane) * blocksPerPlane(),
                                               uint64_t(piece.firstRow) * uint64_t(m_rowBytes), room);
            // The plane with the fewest complete rows decides, since a row needs its samples from
            // all planes. Rows cut off in the middle aren't counted.
            whole = std::min(whole, int(bytes / room.rowBytes));
            for (int y = 0; y < whole; ++y)
                TiffApplyPredictor(first + y * m_rowBytes, room.rowBytes, m_samples);
        }
        return whole;
    }

    // The last blocks may reach below the picture.
    int decodeYCbCr(const Piece& piece, unsigned char* rows)
    {
        const int down = m_tiff.YCbCr.down;
        const size_t size = size_t(m_colourBytes * ((piece.rows + down - 1) / down));
        const TiffRoom room = {m_colours.get(), size, size, m_tiff.blockWidth()};
        const size_t bytes =
            m_blocks.read(piece.block, uint64_t(piece.firstRow / down) * uint64_t(m_colourBytes), room);
        const int whole = int(bytes / size_t(m_colourBytes));
        for (int i = 0; i < whole; ++i) {
            unsigned char* const blocks = room.data + i * m_colourBytes;
            finishColours(blocks);
            TiffYCbCrToRgb(blocks, rows + i * down * m_rowBytes, room.pixels, m_tiff.YCbCr);
        }
        return std::min(whole * down, piece.rows);
    }

    // Undoes the predictor in one row of YCbCr blocks, and reduces it to 8 bits.
    void finishColours(unsigned char* blocks) const
    {
        // m_samples describes the rows after conversion, so the format of the stored samples is
        // taken from m_tiff instead.
        TiffSamples stored = m_samples;
        stored.bits = m_tiff.BitsPerSample;
        stored.bigEndian = m_tiff.BigEndian;
        stored.predictor = m_tiff.Predictor;
        const int64_t part =
            m_colourBytes / m_tiff.YCbCr.down;  // the predictor starts again for each pixel row
        for (int i = 0; i < m_tiff.YCbCr.down; ++i)
            TiffApplyPredictor(blocks + i * part, size_t(part), stored);
        // The samples are in the processor's order now, with the high byte second. Packing them in
        // place works from the front, as byte 2 * i + 1 is read before anything is written there.
        if (stored.bits == 16)
            for (int64_t i = 0; i < m_colourBytes / 2; ++i)
                blocks[i] = blocks[2 * i + 1];
    }

    short measure(const Piece& piece, SampleMeasurements* found, TiffSigns* signs)
    {
        // Samples of 16 or 32 bits and signed ones are refused by placeOf(), so m_rows exists
        // whenever they are measured.
        const int rows = decode(piece, m_rows.get());
        for (int y = 0; y < rows; ++y) {
            const unsigned char* const row = &m_rows[size_t(y * m_rowBytes)];
            tvkMeasureTiffRow(row, size_t(m_planeBytes), piece.pixels, m_samples, m_tiff.NoData, found);
            if (m_samples.isSigned)
                tvkCompareTiffSigns(row, size_t(m_planeBytes), piece.pixels, m_samples, signs);
        }
        return found->isPicture() ? short(tvkStopped) : short(tvkOk);
    }

    short TiffPutRows(const Piece& piece)
    {
        size_t step;
        // The place is asked for again with each piece, because it moves on as rows are delivered.
        unsigned char* const rows = m_inPlace ? placeOf(&step) : m_rows.get();
        const int whole = decode(piece, rows);
        // The complete rows of a damaged piece are still delivered before the failure is returned.
        for (int y = 0; y < whole; ++y)
            if (const short stop = deliverRow(piece, y, rows + y * m_rowBytes))
                return stop;
        return whole < piece.rows ? m_blocks.failure() : short(tvkOk);
    }

    short deliverRow(const Piece& piece, int y, const unsigned char* row)
    {
        size_t step;
        // Strips come in the order of the picture's rows, so each goes to the next place. Tiles
        // jump back up for the next one on the right, so their rows pass through the buffer and
        // are delivered with their coordinates.
        unsigned char* const to = m_tiff.TileWidth ? m_info.Buffer : tvkRowPlace(m_context, &step);
        if (!m_inPlace)
            tvkConvertTiffRow(row, size_t(m_planeBytes), to, piece.pixels, m_samples, m_levels);
        if (m_samples.areIndexes)
            lookUpColours(to, piece.pixels);
        if (m_tiff.TileWidth)
            return ReadTiledBlock(m_context, -1, piece.y + y, 1, piece.x, piece.pixels);
        return ReadBlock(m_context, -1, -1, 1);
    }

    void lookUpColours(unsigned char* row, int pixels) const
    {
        // Expects four bytes a pixel with the index in the first three, and leaves alpha alone.
        // The map holds 256 reds, then the greens and the blues, so index 5 finds its green at
        // entry 256 + 5 = 261. Fewer than 768 entries would not do.
        for (int i = 0; i < 4 * pixels; ++i)
            if (i % 4 < 3)
                row[i] = (unsigned char)(m_tiff.ColorMap[size_t(i % 4 << 8 | row[i])] >> 8);
    }

    const _tiff_state& m_tiff;
    // A copy, since chooseLevels() may clear isSigned.
    TiffSamples m_samples;
    _ld_fileio* const m_context;
    const _ld_info& m_info;
    TiffBlocks m_blocks;
    SampleLevels m_levels = {};

    int m_pieceRows = 0, m_planes = 1;
    // m_planeBytes is the distance between planes in m_rows. It follows from m_pieceRows and stays
    // the same for a shorter last piece.
    int64_t m_rowBytes = 0, m_planeBytes = 0;
    bool m_inPlace = false;  // rows are decoded into the bitmap
    PixelBlock m_rows;
    int64_t m_colourBytes = 0;  // one row of subsampled YCbCr blocks
    PixelBlock m_colours;
};

}  // namespace

short tvkReadTiffRows(_tvk_iostream_* stream, const _tiff_state& tiff, const TiffSamples& samples,
                      _ld_fileio* context, const _ld_info& info)
{
    return PageReader(stream, tiff, samples, context, info).read();
}
