/*
 * Writes the strips of a TIFF page as abbreviated JPEG pictures and their common tables as a
 * separate stream. One encoder, set up in the constructor, serves the whole page, so the tables
 * from writeTables fit each strip. writeTables must not be called between start and finish,
 * because libjpeg writes tables only while no picture is in progress.
 */
#include "libtvk/formats/jpeg/codec.h"
#include "libtvk/formats/tiff/strips.h"
#include "libtvk/formats/tiff/writer.h"

namespace {

// Each strip is a JPEG picture without the tables, which are written once for all.
class JpegCoder : public TiffStripCoder {
public:
    JpegCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream)
        : rowBytes_(size_t(page.StripRowBytes)), stream_(stream)
    {
        jpeg_compress_struct& jpeg = encoder_.jpeg;
        const bool isGrey = page.Bits == 8;
        ready_ = encoder_.run([&] {
            jpeg.image_width = JDIMENSION(page.Width);
            jpeg.input_components = isGrey ? 1 : 3;
            jpeg.in_color_space = isGrey ? JCS_GRAYSCALE : JCS_RGB;
            // The defaults depend on in_color_space, so that is set first; they also turn the JFIF
            // header on, so the markers are switched off afterwards.
            jpeg_set_defaults(&jpeg);
            jpeg_set_quality(&jpeg, quality, FALSE);
            jpeg.write_JFIF_header = jpeg.write_Adobe_marker = FALSE;
        });
    }

    short start(int rows) override
    {
        jpeg_compress_struct& jpeg = encoder_.jpeg;
        jpeg.image_height = JDIMENSION(rows);
        const bool started = ready_ && encoder_.run([&] {
            encoder_.open(stream_->File);
            // Marks the tables as already written. The FALSE passed to jpeg_start_compress keeps
            // these marks; TRUE would put the tables into every strip.
            jpeg_suppress_tables(&jpeg, TRUE);
            jpeg_start_compress(&jpeg, FALSE);
        });
        return started ? tvkOk : tvkCodecFailed;
    }
    short add(unsigned char* rows, int count) override
    {
        return encoder_.writeRows(rows, rowBytes_, count) ? tvkOk : tvkWriteError;
    }
    // libjpeg fails here if fewer rows were added than start announced.
    short finish() override
    {
        return encoder_.run([&] { jpeg_finish_compress(&encoder_.jpeg); }) ? tvkOk : tvkWriteError;
    }

    short writeTables() override
    {
        jpeg_compress_struct& jpeg = encoder_.jpeg;
        const bool written = encoder_.run([&] {
            jpeg_suppress_tables(&jpeg, FALSE);
            // libjpeg prepares both sets of tables even for grey pictures, and jpeg_write_tables
            // skips those marked as sent.
            if (jpeg.num_components == 1)  // the second ones are for colours
                jpeg.quant_tbl_ptrs[1]->sent_table = jpeg.dc_huff_tbl_ptrs[1]->sent_table =
                    jpeg.ac_huff_tbl_ptrs[1]->sent_table = TRUE;
            encoder_.open(stream_->File);
            jpeg_write_tables(&jpeg);
        });
        return written ? tvkOk : tvkWriteError;
    }

private:
    const size_t rowBytes_;
    _tvk_iostream_* const stream_;
    JpegEncoder encoder_;
    bool ready_;
};

}  // namespace

TiffStripCoderPointer tvkTiffJpegCoder(const _tiff_writer& page, int quality, _tvk_iostream_* stream)
{
    return std::make_unique<JpegCoder>(page, quality, stream);
}
