/*
 * Compresses each strip of a page as a JPEG picture of its own with libjpeg. The constructor sets
 * up one compressor, which start, add and finish use again for strip after strip with the tables
 * held back. After the last strip, writeTables puts those tables into the stream once.
 */
#include "libtvk/formats/jpeg/codec.h"
#include "libtvk/formats/tiff/write/strips.h"
#include "libtvk/formats/tiff/write/writer.h"

namespace {

// Each strip is a JPEG picture without the tables, which are written once for all.
class _tiff_jpeg_encoder : public TiffStripCoder {
public:
    _tiff_jpeg_encoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream)
        : m_rowBytes(size_t(page.StripRowBytes)), m_stream(stream)
    {
        jpeg_compress_struct& jpeg = m_encoder.jpeg;
        const bool isGrey = page.Bits == 8;
        // A constructor can't return a failure, so m_ready keeps it until start reports
        // tvkCodecFailed.
        m_ready = m_encoder.run([&] {
            jpeg.image_width = JDIMENSION(page.Width);
            jpeg.input_components = isGrey ? 1 : 3;
            jpeg.in_color_space = isGrey ? JCS_GRAYSCALE : JCS_RGB;
            jpeg_set_defaults(&jpeg);
            jpeg_set_quality(&jpeg, quality, FALSE);
            // Must follow jpeg_set_defaults, which turns the JFIF header on for grey and YCbCr.
            jpeg.write_JFIF_header = jpeg.write_Adobe_marker = FALSE;
        });
    }

    short start(int rows) override
    {
        jpeg_compress_struct& jpeg = m_encoder.jpeg;
        jpeg.image_height = JDIMENSION(rows);
        const bool started = m_ready && m_encoder.run([&] {
            m_encoder.open(m_stream->File);
            // Marks every table as already sent. The FALSE in jpeg_start_compress keeps these
            // marks, where TRUE would clear them and repeat the tables in each strip.
            jpeg_suppress_tables(&jpeg, TRUE);
            jpeg_start_compress(&jpeg, FALSE);
        });
        return started ? tvkOk : tvkCodecFailed;
    }
    short add(unsigned char* rows, int count) override
    {
        return m_encoder.writeRows(rows, m_rowBytes, count) ? tvkOk : tvkWriteError;
    }
    short finish() override
    {
        return m_encoder.run([&] { jpeg_finish_compress(&m_encoder.jpeg); }) ? tvkOk : tvkWriteError;
    }

    short writeTables() override
    {
        jpeg_compress_struct& jpeg = m_encoder.jpeg;
        const bool written = m_encoder.run([&] {
            jpeg_suppress_tables(&jpeg, FALSE);
            // A grey picture uses only the first set, so the second is marked as sent to keep it
            // out of the output.
            if (jpeg.num_components == 1)  // the second set is for chroma
                jpeg.quant_tbl_ptrs[1]->sent_table = jpeg.dc_huff_tbl_ptrs[1]->sent_table =
                    jpeg.ac_huff_tbl_ptrs[1]->sent_table = TRUE;
            m_encoder.open(m_stream->File);
            jpeg_write_tables(&jpeg);
        });
        return written ? tvkOk : tvkWriteError;
    }

private:
    const size_t m_rowBytes;
    _tvk_iostream_* const m_stream;
    JpegEncoder m_encoder;
    bool m_ready;
};

}  // namespace

TiffStripCoderPointer tvkTiffJpegCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream)
{
    return std::make_unique<_tiff_jpeg_encoder>(page, quality, stream);
}
