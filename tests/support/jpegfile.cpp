/*
 * Compresses a described picture into a JPEG in memory and returns its bytes. One function takes
 * libjpeg through its whole cycle, and the order of the steps matters: defaults come before the
 * individual settings, markers between the start and the first row. Errors go to libjpeg's
 * standard handler, which ends the process.
 */
#include "tests/support/jpegfile.h"

#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

std::string makeJpeg(const JpegFile& file)
{
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    unsigned char* data = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&jpeg, &data, &size);
    jpeg.image_width = JDIMENSION(file.width);
    jpeg.image_height = JDIMENSION(file.height);
    jpeg.input_components = file.channels;
    jpeg.in_color_space = file.channels == 1   ? JCS_GRAYSCALE
                          : file.channels == 3 ? JCS_RGB
                          : file.channels == 4 ? JCS_CMYK
                                               : JCS_UNKNOWN;
    // Chooses defaults by in_color_space and resets the other parameters, so quality, density and
    // sampling have to be set afterwards.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, file.quality, TRUE);
    jpeg.density_unit = UINT8(file.densityUnit);
    jpeg.X_density = jpeg.Y_density = UINT16(file.density);
    jpeg.comp_info[0].h_samp_factor = file.across;
    jpeg.comp_info[0].v_samp_factor = file.down;
    if (file.progressive)
        jpeg_simple_progression(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    // libjpeg accepts extra markers only after the start and before the first row.
    for (const JpegMarker& marker : file.markers)
        jpeg_write_marker(&jpeg, marker.code, reinterpret_cast<const JOCTET*>(marker.content.data()),
                          unsigned(marker.content.size()));
    const size_t rowBytes = size_t(file.width) * file.channels;
    std::string samples = file.samples;
    if (samples.empty())
        samples.assign(rowBytes * size_t(file.height), char(file.level));
    // jpeg_write_scanlines advances next_scanline, which ends the loop. Given samples must
    // therefore cover rowBytes * height bytes.
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW row = reinterpret_cast<JSAMPROW>(&samples[jpeg.next_scanline * rowBytes]);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    const std::string made(reinterpret_cast<char*>(data), size);
    // With a null buffer at the start, jpeg_mem_dest allocates one by malloc and leaves it to the
    // caller, so it is freed once it has been copied.
    free(data);
    return made;
}
