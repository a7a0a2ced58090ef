/*
 * Packs the rows of a TIFF page being written, strip by strip, with one coder class for each kind
 * of coding. tvkTiffStripCoder chooses the coder by the page's Compression; a strip then passes
 * through start, add and finish. The plain and PackBits coders write to the stream during add, the
 * fax coder during add and finish, and the Deflate coder only in finish, when it has the whole
 * strip. Failures come back as result codes.
 */
#include "libtvk/formats/tiff/strips.h"

#include <libdeflate.h>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/fax/encoder.h"
#include "libtvk/formats/tiff/writer.h"

namespace {

class PlainCoder : public TiffStripCoder {
public:
    PlainCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : rowBytes_(size_t(page.StripRowBytes)), stream_(stream)
    {
    }

    short add(unsigned char* rows, int count) override
    {
        const size_t size = rowBytes_ * size_t(count);
        return fwrite(rows, 1, size, stream_->File) == size ? tvkOk : tvkWriteError;
    }

private:
    const size_t rowBytes_;
    _tvk_iostream_* const stream_;
};

class PackBitsCoder : public TiffStripCoder {
public:
    PackBitsCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : rowBytes_(page.StripRowBytes), stream_(stream)
    {
    }

    // Each row is packed by a call of its own, so that no run crosses the end of a row, as TIFF
    // demands.
    short add(unsigned char* rows, int count) override
    {
        for (int i = 0; i < count; ++i, rows += rowBytes_)
            if (const short failure = PlanePackbits(stream_, rows, rowBytes_, nullptr))
                return failure;
        return tvkOk;
    }

private:
    const int rowBytes_;
    _tvk_iostream_* const stream_;
};

struct CompressorRelease {
    void operator()(libdeflate_compressor* packer) const { libdeflate_free_compressor(packer); }
};

class DeflateCoder : public TiffStripCoder {
public:
    // Members are initialised in the order of their declaration, which matters here: most_ needs
    // packer_, and packed_ needs most_. The bound is that of a full strip, so a shorter last strip
    // fits too. A constructor cannot return a code, so ready_ keeps the outcome for start.
    DeflateCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : rowBytes_(size_t(page.StripRowBytes)),
          packer_(libdeflate_alloc_compressor(usualLevel)),
          most_(libdeflate_zlib_compress_bound(packer_.get(), rowBytes_ * size_t(page.RowsPerStrip))),
          packed_(tvkPixelsAllock(int64_t(most_))),
          stream_(stream)
    {
        // A strip that arrives in one piece needs no copy.
        if (page.RowsPerStrip > page.RowsPerBlock)
            strip_.reset(tvkPixelsAllock(int64_t(rowBytes_) * page.RowsPerStrip));
        ready_ = packer_ && packed_ && (strip_ || page.RowsPerStrip <= page.RowsPerBlock);
    }

    short start(int) override
    {
        size_ = 0;
        return ready_ ? tvkOk : tvkNoMemory;
    }
    // With 16 rows in a strip and 8 in a block, the second call appends at 8 * rowBytes_. Without
    // strip_, a strip must come in a single call, and the caller's rows must stay unchanged until
    // finish reads them through whole_.
    short add(unsigned char* rows, int count) override
    {
        const size_t size = rowBytes_ * size_t(count);
        whole_ = strip_ ? strip_.get() : rows;
        if (strip_)
            memcpy(&strip_[size_], rows, size);
        size_ += size;
        return tvkOk;
    }
    short finish() override
    {
        // libdeflate returns 0 when the result does not fit into most_ bytes.
        const size_t size = libdeflate_zlib_compress(packer_.get(), whole_, size_, packed_.get(), most_);
        return size > 0 && fwrite(packed_.get(), 1, size, stream_->File) == size ? tvkOk : tvkWriteError;
    }

private:
    static constexpr int usualLevel = 6;

    const size_t rowBytes_;
    const std::unique_ptr<libdeflate_compressor, CompressorRelease> packer_;
    const size_t most_;
    const PixelBlock packed_;
    PixelBlock strip_;
    const unsigned char* whole_ = nullptr;
    size_t size_ = 0;
    bool ready_;
    _tvk_iostream_* const stream_;
};

class FaxCoder : public TiffStripCoder {
public:
    FaxCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : rowBytes_(page.StripRowBytes),
          encoder_(FaxCompression(page.Compression), page.Options2D, page.Width),
          stream_(stream)
    {
    }

    short add(unsigned char* rows, int count) override
    {
        for (int i = 0; i < count; ++i, rows += rowBytes_) {
            // The bits are flipped in the caller's own buffer, 0xF0 becoming 0x0F, so the rows
            // cannot be used again as they were.
            for (int x = 0; x < rowBytes_; ++x)
                rows[x] ^= 0xFF;
            encoder_.add(rows);
        }
        encoder_.bytes().writeTo(stream_);
        return tvkOk;
    }
    short finish() override
    {
        encoder_.finish();
        encoder_.bytes().writeTo(stream_);
        return tvkOk;
    }

private:
    const int rowBytes_;
    Fax3Encoder encoder_;
    _tvk_iostream_* const stream_;
};

}  // namespace

TiffStripCoderPointer tvkTiffStripCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream)
{
    switch (page.Compression) {
        case TiffPackBits:
            return std::make_unique<PackBitsCoder>(page, stream);
        case TiffLzw:
            return tvkTiffLzwCoder(page, stream);
        case TiffOldDeflate:
            return std::make_unique<DeflateCoder>(page, stream);
        case TiffJpeg:
            return tvkTiffJpegCoder(page, quality, stream);
        case TiffGroup3:
        case TiffGroup4:
            return std::make_unique<FaxCoder>(page, stream);
        default:
            return std::make_unique<PlainCoder>(page, stream);
    }
}
