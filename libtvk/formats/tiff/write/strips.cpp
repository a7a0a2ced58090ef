/*
 * Turns the rows of a strip into the bytes that the page's compression asks for; tvkTiffStripCoder
 * picks the coder. The plain, PackBits and fax coders write during add, while the zlib coder needs
 * the whole strip at once and writes it in finish. The coders copy what they need from the page
 * but keep the stream's pointer, so the stream must outlive them.
 */
#include "libtvk/formats/tiff/write/strips.h"

#include <libdeflate.h>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/fax/encoder.h"
#include "libtvk/formats/tiff/write/writer.h"

namespace {

class PlainCoder : public TiffStripCoder {
public:
    PlainCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : m_rowBytes(size_t(page.StripRowBytes)), m_stream(stream)
    {
    }

    short add(unsigned char* rows, int count) override
    {
        const size_t size = m_rowBytes * size_t(count);
        return fwrite(rows, 1, size, m_stream->File) == size ? tvkOk : tvkWriteError;
    }

private:
    const size_t m_rowBytes;
    _tvk_iostream_* const m_stream;
};

class PackBitsCoder : public TiffStripCoder {
public:
    PackBitsCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : m_rowBytes(page.StripRowBytes), m_stream(stream)
    {
    }

    short add(unsigned char* rows, int count) override
    {
        // Each row is packed by itself, since in TIFF no run may cross from one row into the next.
        for (int i = 0; i < count; ++i, rows += m_rowBytes)
            if (const short failure = PlanePackbits(m_stream, rows, m_rowBytes, nullptr))
                return failure;
        return tvkOk;
    }

private:
    const int m_rowBytes;
    _tvk_iostream_* const m_stream;
};

struct CompressorRelease {
    void operator()(libdeflate_compressor* packer) const { libdeflate_free_compressor(packer); }
};

class _tiff_zip_encoder : public TiffStripCoder {
public:
    // Relies on the order in which the members are declared: m_most needs m_packer, and m_packed
    // needs m_most. libdeflate accepts a null compressor for the bound, so a failed allocation can
    // wait for the test of m_ready.
    _tiff_zip_encoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : m_rowBytes(size_t(page.StripRowBytes)),
          m_packer(libdeflate_alloc_compressor(usualLevel)),
          m_most(libdeflate_zlib_compress_bound(m_packer.get(), m_rowBytes * size_t(page.RowsPerStrip))),
          m_packed(tvkPixelsAllock(int64_t(m_most))),
          m_stream(stream)
    {
        // A strip that arrives in one piece needs no copy.
        if (page.RowsPerStrip > page.RowsPerBlock)
            m_strip.reset(tvkPixelsAllock(int64_t(m_rowBytes) * page.RowsPerStrip));
        m_ready = m_packer && m_packed && (m_strip || page.RowsPerStrip <= page.RowsPerBlock);
    }

    short start(int) override
    {
        m_size = 0;
        return m_ready ? tvkOk : tvkNoMemory;
    }
    short add(unsigned char* rows, int count) override
    {
        const size_t size = m_rowBytes * size_t(count);
        // Without m_strip this only remembers the caller's rows, which must stay unchanged until
        // finish. That works because writeStrip then calls add just once for a strip.
        m_whole = m_strip ? m_strip.get() : rows;
        if (m_strip)
            memcpy(&m_strip[m_size], rows, size);
        m_size += size;
        return tvkOk;
    }
    short finish() override
    {
        // m_most is the bound for a full strip, so a shorter last strip fits as well. libdeflate
        // returns 0 if the output does not fit.
        const size_t size = libdeflate_zlib_compress(m_packer.get(), m_whole, m_size, m_packed.get(), m_most);
        return size > 0 && fwrite(m_packed.get(), 1, size, m_stream->File) == size ? tvkOk : tvkWriteError;
    }

private:
    static constexpr int usualLevel = 6;

    const size_t m_rowBytes;
    const std::unique_ptr<libdeflate_compressor, CompressorRelease> m_packer;
    const size_t m_most;
    const PixelBlock m_packed;
    PixelBlock m_strip;
    const unsigned char* m_whole = nullptr;
    size_t m_size = 0;
    bool m_ready;
    _tvk_iostream_* const m_stream;
};

class FaxCoder : public TiffStripCoder {
public:
    FaxCoder(const _tiff_writer& page, _tvk_iostream_* stream)
        : m_rowBytes(page.StripRowBytes),
          m_encoder(FaxCompression(page.Compression), page.Options2D, page.Width),
          m_stream(stream)
    {
    }

    short add(unsigned char* rows, int count) override
    {
        for (int i = 0; i < count; ++i, rows += m_rowBytes) {
            // The rows come with ones for white, while photometricOf declares fax pages as white
            // is zero. The flip happens in the caller's buffer, which add may change.
            for (int x = 0; x < m_rowBytes; ++x)
                rows[x] ^= 0xFF;
            m_encoder.Fax3Encode(rows);
        }
        m_encoder.bytes().writeTo(m_stream);
        return tvkOk;
    }
    short finish() override
    {
        m_encoder.Fax3PostEncode();
        m_encoder.bytes().writeTo(m_stream);
        return tvkOk;
    }

private:
    const int m_rowBytes;
    Fax3Encoder m_encoder;
    _tvk_iostream_* const m_stream;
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
            return std::make_unique<_tiff_zip_encoder>(page, stream);
        case TiffJpeg:
            return tvkTiffJpegCoder(page, quality, stream);
        case TiffGroup3:
        case TiffGroup4:
            return std::make_unique<FaxCoder>(page, stream);
        // TiffUncompressed ends up here.
        default:
            return std::make_unique<PlainCoder>(page, stream);
    }
}
