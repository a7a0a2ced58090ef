/*
 * Decodes a JPEG picture embedded at the stream's position and delivers it as if it were a picture
 * of the containing format. The header is read and checked first, then the description is adjusted
 * to the container, and only then are rows decoded. Calls into libjpeg that can fail go through
 * the decoder's run, whose error code becomes the result.
 */
#include "libtvk/formats/jpeg/data.h"

#include <algorithm>

#include <jerror.h>

#include "libtvk/formats/jpeg/jpeg.h"

namespace {

// Tells lack of memory from bad data. The second code means that libjpeg needed a temporary file
// and could not have one.
short refusal(const JpegDecoder& decoder)
{
    const bool noMemory = decoder.error() == JERR_OUT_OF_MEMORY || decoder.error() == JERR_NO_BACKING_STORE;
    return noMemory ? tvkNoMemory : tvkNotRecognised;
}

void keepMarkers(jpeg_decompress_struct* jpeg, bool metadata)
{
    // No marker's content is longer than this, so nothing is cut off.
    const unsigned whole = 0xFFFF;
    jpeg_save_markers(jpeg, JPEG_COM, whole);
    if (metadata)
        for (const int marker : {MarkerExif, MarkerIcc, MarkerIptc})
            jpeg_save_markers(jpeg, marker, whole);
}

// Chooses the smallest scale 1/n at which the picture is still as large as the wanted size.
void chooseScale(jpeg_decompress_struct* jpeg, const TVK_LOAD_PARAMS& params)
{
    if (!(params.Flags & tvkLoadReduced) || params.WantedWidth <= 0 || params.WantedHeight <= 0)
        return;
    // Rounds down: 4000 x 3000 for a wanted 900 x 700 gives min(4, 4) = 4, hence 1000 x 750. A
    // picture smaller than wanted gives 0, which becomes 1 below.
    const int fraction =
        std::min(int(jpeg->image_width) / params.WantedWidth, int(jpeg->image_height) / params.WantedHeight);
    jpeg->scale_num = 1;
    jpeg->scale_denom = unsigned(std::max(fraction, 1));
}

}  // namespace

short LoadJpegDataEx(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin,
                     int fileWidth, int fileHeight, int fileBits, bool preview, bool bgra, bool metadata)
{
    JpegLoad load(context);
    JpegDecoder& decoder = load.Decoder;
    jpeg_decompress_struct& jpeg = decoder.jpeg;
    decoder.open(stream->File);
    const bool read = decoder.run([&] {
        // Has to precede jpeg_read_header, which passes the markers and drops those not asked for.
        keepMarkers(&jpeg, metadata && context->Params.Flags & tvkLoadMetadata);
        jpeg_read_header(&jpeg, TRUE);
        tvkSetJpegSpeed(&jpeg, context->Params);
        chooseScale(&jpeg, context->Params);
        // Sets the scaled output size, which the description needs before decompression starts.
        jpeg_calc_output_dimensions(&jpeg);
    });
    if (!read)
        return refusal(decoder);
    _ld_info& info = load.Info;
    // Comes before jpeg_start_decompress, which allocates the large buffers.
    if (!tvkDescribeJpeg(jpeg, jpeg, &info) || tvkCheckForJpegBomb(jpeg, context, stream->Size))
        return tvkNotRecognised;
    tvkAddJpegMarkers(jpeg, context, true);

    tvkSetText(info.Description, formatName);
    info.Origin = origin;
    info.RowsPerBlock = tvkJpegRowsPerBlock;
    info.Xdpi = jpeg.X_density;
    info.Ydpi = jpeg.Y_density;
    const int channels = info.FileNumberOfPlanes;
    if (channels == 4 && bgra) {
        info.Flags = FlagBgra;
        info.ColorModel = ModelRgb;
    }
    if (channels < 4) {
        info.FileBitsPerPlane = fileBits;
        if (fileWidth > 0 && fileHeight > 0) {
            info.FileWidth = fileWidth;
            info.FileHeight = fileHeight;
            info.FileBytesPerPlane = fileWidth * channels;
        }
    }
    if (preview)
        context->PictureFlags |= tvkPicturePreview;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    if (!decoder.run([&] { jpeg_start_decompress(&jpeg); }))
        return refusal(decoder);
    return tvkReadJpegRows(&load);
}

short LoadJpegData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int16_t origin)
{
    // Sizes of -1 leave the file size as the JPEG header gives it.
    return LoadJpegDataEx(stream, context, formatName, origin, -1, -1, 8, false, false, false);
}

// The stream is left behind the bytes that were buffered, not at the picture's start.
int GetJpegInfo(_tvk_iostream_* stream, int* width, int* height)
{
    JpegDecoder decoder;
    decoder.open(stream->File);
    const bool read = decoder.run([&] { jpeg_read_header(&decoder.jpeg, TRUE); });
    *width = read ? int(decoder.jpeg.image_width) : 0;
    *height = read ? int(decoder.jpeg.image_height) : 0;
    // jpeg_read_header chooses RGB output for YCbCr too, but not for grey or CMYK.
    return read && decoder.jpeg.out_color_space == JCS_RGB;
}
