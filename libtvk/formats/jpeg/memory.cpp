/*
 * Compresses and decompresses whole pictures between buffers that the caller owns. Both directions
 * set up libjpeg in one run, pass the rows and finish in another, stopping at the first failure.
 * Compression reports failure as tvkCodecFailed, decompression as 0.
 */
#include "libtvk/formats/jpeg/memory.h"

#include <cstdlib>

#include "libtvk/api/result.h"
#include "libtvk/formats/jpeg/codec.h"

// Call it inside run, since libjpeg raises an error for empty data. The data are not copied.
void my_jpeg_stdio_src(jpeg_decompress_struct* jpeg, const void* data, size_t size)
{
    jpeg_mem_src(jpeg, static_cast<const unsigned char*>(data), size);
}

int CacheCompressJpeg(const unsigned char* pixels, int width, int height, int rowBytes, int16_t components,
                      unsigned char* output, int* size, int16_t quality)
{
    JpegEncoder encoder;
    jpeg_compress_struct& jpeg = encoder.jpeg;
    unsigned char* end = output;
    // The output must have this capacity: 100 rows of 300 bytes need 34096.
    unsigned long written = size_t(height) * size_t(rowBytes) + 4096;
    const bool isDone = encoder.run([&] {
        jpeg_mem_dest(&jpeg, &end, &written);
        jpeg.image_width = JDIMENSION(width);
        jpeg.image_height = JDIMENSION(height);
        jpeg.input_components = components == 1 ? 1 : 3;
        jpeg.in_color_space = components == 1 ? JCS_GRAYSCALE : JCS_RGB;
        // Depends on in_color_space and resets the quantisation tables, so it stands between the
        // two.
        jpeg_set_defaults(&jpeg);
        jpeg_set_quality(&jpeg, quality, TRUE);
        jpeg_start_compress(&jpeg, TRUE);
    }) && encoder.writeRows(pixels, size_t(rowBytes), height) &&
                        encoder.run([&] { jpeg_finish_compress(&jpeg); });
    if (end != output) {  // the output was too small, and libjpeg has allocated its own buffer
        free(end);
        return tvkCodecFailed;
    }
    *size = int(written);
    return isDone ? 1 : int(tvkCodecFailed);
}

int CacheDecompressJpeg(const unsigned char* data, int size, unsigned char* pixels, int width, int height,
                        int rowBytes)
{
    JpegDecoder decoder;
    jpeg_decompress_struct& jpeg = decoder.jpeg;
    const bool isStarted = decoder.run([&] {
        my_jpeg_stdio_src(&jpeg, data, size_t(size));
        jpeg_read_header(&jpeg, TRUE);
        // jpeg_read_header sets defaults for these, so they are changed only after it.
        jpeg.dct_method = JDCT_IFAST;
        jpeg.do_fancy_upsampling = FALSE;
        jpeg_start_decompress(&jpeg);
    });
    // The size comes from the data, so it is compared with the caller's buffer before any row is
    // written. Smaller pictures pass and leave the rest of the buffer untouched.
    if (!isStarted || jpeg.output_width > JDIMENSION(width) || jpeg.output_height > JDIMENSION(height) ||
        int64_t(jpeg.output_width) * jpeg.output_components > rowBytes)
        return 0;
    return decoder.readRows(pixels, size_t(rowBytes), height) &&
           decoder.run([&] { jpeg_finish_decompress(&jpeg); });
}
