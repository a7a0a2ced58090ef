/*
 * Checks whether the embedded preview can stand in for the developed picture, and passes it on if
 * so. The stored size comes first, then the test whether the pixels are upright already. Together
 * they give the size to compare with the wanted one, and that comparison sets the scale for
 * decoding a JPEG. Any failure on the way gives an empty result, and the context is marked as
 * holding a preview only once there are pixels.
 */
#include "libtvk/raw/deliver/preview.h"

#include "libtvk/core/exif/jpegframe.h"
#include "libtvk/formats/jpeg/jpeg.h"

namespace {

std::optional<RAW::Size> storedSize(const RawPreview& preview)
{
    RAW::Size size = {preview.picture.width, preview.picture.height};
    // For a JPEG the size comes from its frame header and replaces the fields of the picture, so
    // an unreadable header counts as no preview.
    if (preview.data.empty() || (preview.isJpeg && !JpegFrameSize(preview.data.data(), preview.data.size(),
                                                                  &size.width, &size.height)))
        return {};
    return size;
}

// Some programs store the preview upright.
bool isTurnedAlready(const RAW& raw, RAW::Size preview)
{
    const RAW::Size sensor = raw.developed_size();
    // Bit 4 of the orientation swaps the sides. With it set, a sensor of 6000 x 4000 and a preview
    // of 1080 x 1620 differ in shape, so the preview is upright already.
    return raw.orientation & 4 && (preview.width < preview.height) != (sensor.width < sensor.height);
}

// The integer factor by which the preview exceeds the wanted size: 0 if it is too small, 1 if any size will
// do.
int surplus(RAW::Size upright, const TVK_LOAD_PARAMS& params)
{
    if (params.WantedWidth < 1 || params.WantedHeight < 1)
        return 1;
    // The larger quotient counts: 3000 x 2000 for a wanted 1000 x 1000 gives 3, and a third of the
    // size just fits. The result is 0 only if both sides are too small.
    return std::max(upright.width / params.WantedWidth, upright.height / params.WantedHeight);
}

// Decodes at a reduced scale where `divisor` allows it. The result has null bytes if the JPEG is damaged.
BytePicture DecodeJpegPreview(const std::vector<unsigned char>& data, int divisor, _ld_fileio* context)
{
    JpegDecoder decoder;
    jpeg_decompress_struct& jpeg = decoder.jpeg;
    const auto start = [&] {
        jpeg.out_color_space = JCS_RGB;
        jpeg.scale_num = 1;
        jpeg.scale_denom = unsigned(std::max(divisor, 1));
        tvkSetJpegSpeed(&jpeg, context->Params);
        jpeg_start_decompress(&jpeg);
    };
    if (!decoder.readHeader(data.data(), data.size()) || !decoder.run(start))
        return {};
    // These are known only after the start, as libjpeg replaces the requested scale by one that it
    // supports.
    const int width = int(jpeg.output_width), height = int(jpeg.output_height);
    const size_t rowBytes = 3 * size_t(width);
    const std::shared_ptr<unsigned char> rows(tvkPixelsAllock(int64_t(rowBytes) * height), tvkPixelsFree);
    for (int y = 0; y < height; y += tvkJpegRowsPerBlock)
        if (!rows || tvkCheck(context) ||
            !decoder.readRows(rows.get() + y * rowBytes, rowBytes, std::min(tvkJpegRowsPerBlock, height - y)))
            return {};
    return decoder.dataMissing() ? BytePicture() : BytePicture{width, height, 3, rows.get(), rows};
}

}  // namespace

std::optional<RAW::Size> previewSize(const RAW& raw, const RawPreview& preview)
{
    std::optional<RAW::Size> size = storedSize(preview);
    if (size && isTurnedAlready(raw, *size))
        std::swap(size->width, size->height);
    return size;
}

std::optional<short> deliverPreview(const RAW& raw, const RawPreview& preview)
{
    _ld_fileio* const context = raw.load_context;
    std::optional<RAW::Size> size = storedSize(preview);
    if (!size)
        return {};
    // Pixels that are upright already must not be turned a second time.
    const int orientation = isTurnedAlready(raw, *size) ? 0 : raw.orientation;
    if (orientation & 4)
        std::swap(size->width, size->height);
    const int times = surplus(*size, context->Params);
    // Without this flag a small preview is still used; its factor of 0 then becomes a divisor of
    // 1.
    if (times < 1 && context->Params.Flags & tvkLoadCoveringPreview)
        return {};

    BytePicture picture = preview.picture;
    picture.bytes = preview.data.data();
    if (preview.isJpeg)
        picture = DecodeJpegPreview(preview.data, times, context);
    if (!picture.bytes)
        return {};
    context->PictureFlags |= tvkPicturePreview;
    return deliverBytes(raw, raw.developed_size(), picture, orientation);
}
