/*
 * Decodes JPEG strips with one libjpeg decompressor that lives as long as the object. Tables read
 * by JpegInitialize stay in it for the strips that follow, so that call has to come first. The
 * libjpeg steps go through run(), which reports failure as false.
 */
#include "libtvk/formats/jpeg/memory.h"
#include "libtvk/formats/tiff/codecs.h"

namespace {

// Sets the colour spaces from the TIFF tags; libjpeg's own guesses would be wrong.
void setColours(jpeg_decompress_struct* jpeg, bool isYCbCr)
{
    if (isYCbCr && jpeg->num_components == 3) {
        jpeg->jpeg_color_space = JCS_YCbCr;
        jpeg->out_color_space = JCS_RGB;
    } else if (jpeg->jpeg_color_space == JCS_YCCK) {
        jpeg->out_color_space = JCS_CMYK;
    } else {
        // Equal colour spaces turn conversion off. This has to happen after the header is read,
        // which sets the defaults, and before the output dimensions are computed from them.
        jpeg->jpeg_color_space = jpeg->out_color_space = JCS_UNKNOWN;
    }
}

}  // namespace

bool _tiff_jpeg_state::JpegInitialize(const TiffCoded& tables)
{
    jpeg_decompress_struct& jpeg = m_decoder.jpeg;
    // FALSE lets libjpeg accept a stream that has tables but no picture.
    return tables.size == 0 || m_decoder.run([&] {
        my_jpeg_stdio_src(&jpeg, tables.data, tables.size);
        jpeg_read_header(&jpeg, FALSE);
    });
}

size_t _tiff_jpeg_state::JpegDecode(const TiffCoded& coded, const TiffRoom& room, int mostRows, bool isYCbCr)
{
    jpeg_decompress_struct& jpeg = m_decoder.jpeg;
    const int rows = int(room.size / room.rowBytes);
    const bool read = m_decoder.run([&] {
        my_jpeg_stdio_src(&jpeg, coded.data, coded.size);
        jpeg_read_header(&jpeg, TRUE);
        setColours(&jpeg, isYCbCr);
        jpeg_calc_output_dimensions(&jpeg);
    });
    const int height = int(jpeg.output_height);
    // A taller picture is allowed, and its extra rows stay unread. The row size must match
    // exactly, since rows are written rowBytes apart.
    const bool fits = read && int(jpeg.output_width) == room.pixels && height >= rows && height <= mostRows &&
                      size_t(jpeg.output_components) * jpeg.output_width == room.rowBytes;
    size_t done = 0;
    if (fits && m_decoder.run([&] { jpeg_start_decompress(&jpeg); })) {
        m_decoder.readRows(room.data, room.rowBytes, rows);
        done = jpeg.output_scanline;
        if (rows == height)  // leftover coded data indicate damage
            m_decoder.run([&] { jpeg_consume_input(&jpeg); });
    }
    // Aborting keeps the tables but drops the picture, also after a failure, so that the next
    // header can be read.
    m_decoder.run([&] { jpeg_abort_decompress(&jpeg); });
    return done * room.rowBytes;
}
