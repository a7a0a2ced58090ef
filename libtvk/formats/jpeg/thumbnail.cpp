/*
 * Finds the JPEG thumbnail inside an EXIF block and delivers it in place of the main picture.
 * EXIFThumbGet turns the block's own offsets into offsets from the payload's start,
 * EXIFThumbSearch gives just the place and length, and ExifThumbLoad decodes from that memory with
 * a decoder of its own. All pixels are decoded into a buffer before the pipeline is touched, so a
 * failure up to then leaves the main picture loadable.
 */
#include "libtvk/formats/jpeg/thumbnail.h"

#include <jerror.h>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/exif/walk.h"
#include "libtvk/formats/jpeg/jpeg.h"
#include "libtvk/formats/jpeg/memory.h"

namespace {

// Only a thumbnail that is smaller on both sides is refused: 160 x 120 is enough for a wanted 200
// x 100, because its height covers the box.
bool isTooSmall(const jpeg_decompress_struct& thumbnail, const TVK_LOAD_PARAMS& params)
{
    return params.Flags & tvkLoadCoveringPreview && params.WantedWidth > 0 && params.WantedHeight > 0 &&
           int(thumbnail.image_width) < params.WantedWidth &&
           int(thumbnail.image_height) < params.WantedHeight;
}

}  // namespace

int EXIFThumbGet(const unsigned char* payload, int length, EXIF_THUMB_INFO* facts)
{
    *facts = {};
    const _tvk_metadatentry entry = {tvkMetaExif, length, const_cast<unsigned char*>(payload), nullptr};
    const ExifBlock block(&entry);
    const ExifDirectory* const directory = block.thumbnail();
    if (!directory)
        return 0;
    // With the usual head of six bytes, an offset of 500 in the block becomes 506 in the payload.
    const uint32_t tiff = uint32_t(block.at(0) - payload);  // base of the offsets inside the block
    const ExifField& size = *block.find(*directory, ExifThumbnailLength);
    facts->Offset = tiff + uint32_t(block.number(*block.find(*directory, ExifThumbnailOffset)));
    facts->Length = uint32_t(block.number(size));
    facts->LengthField = tiff + size.data;
    facts->BigEndian = block.order().bigEndian;
    const ExifField* const orientation = block.find(*directory, ExifOrientation);
    // An orientation of another type is ignored, and both fields stay 0, as if it were absent.
    if (orientation && orientation->type == ExifShort) {
        facts->Orientation = uint32_t(block.number(*orientation));
        facts->OrientationField = tiff + orientation->data;
    }
    return 1;
}

// When nothing is found, both outputs are 0, since EXIFThumbGet clears the facts first.
int EXIFThumbSearch(const unsigned char* payload, int length, uint32_t* offset, uint32_t* thumbnailLength)
{
    EXIF_THUMB_INFO facts;
    const int found = EXIFThumbGet(payload, length, &facts);
    *offset = facts.Offset;
    *thumbnailLength = facts.Length;
    return found;
}

void EXIFSetValue(unsigned char* place, uint32_t value, bool bigEndian, int bytes)
{
    ExifOrder{bigEndian}.put(place, bytes, value);
}

short ExifThumbLoad(const unsigned char* thumbnail, uint32_t length, const jpeg_decompress_struct& main,
                    _ld_fileio* context)
{
    JpegDecoder decoder;
    jpeg_decompress_struct& jpeg = decoder.jpeg;
    const bool started = decoder.run([&] {
        my_jpeg_stdio_src(&jpeg, thumbnail, length);
        jpeg_read_header(&jpeg, TRUE);
        tvkSetJpegSpeed(&jpeg, context->Params);
        jpeg_start_decompress(&jpeg);
    });
    if (!started)
        return decoder.error() == JERR_SOF_UNSUPPORTED ? tvkCorrupt : tvkNotRecognised;
    _ld_info info;
    if (!tvkDescribeJpeg(jpeg, main, &info))
        return tvkNotRecognised;
    if (isTooSmall(jpeg, context->Params))
        return tvkNoMemory;

    // Decode all of it before the pipeline starts, so that the main picture can still replace a damaged
    // thumbnail.
    const size_t rowBytes = size_t(info.BytesPerPlane), size = rowBytes * size_t(info.Height);
    const PixelBlock pixels(tvkPixelsAllock(int64_t(size)));
    if (!pixels)
        return tvkNoMemory;
    if (!decoder.readRows(pixels.get(), rowBytes, info.Height))
        return tvkCorrupt;

    context->PictureFlags = tvkPicturePreview;
    // The wanted size becomes the thumbnail's own. This must happen before InitializeReadBlock,
    // which gets the context with these values.
    if (context->Params.UseEmbeddedThumbnail == tvkThumbnailUseAndReportSize) {
        context->Params.WantedWidth = info.Width;
        context->Params.WantedHeight = info.Height;
    }
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    rows.put(pixels.get(), size);
    return rows.result();
}
