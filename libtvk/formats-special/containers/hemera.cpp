// Hemera's cut-out photographs: the colours as a JPEG picture, then the transparency as a PNG picture.
#include "libtvk/core/rows/innerload.h"
#include "libtvk/formats-special/containers/picturelist.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

const char description[] = "Hemera Photo Image";
const int coloursAt = 32;

// Decodes one of the two embedded pictures into a bitmap of its own, while it is being
// constructed.
struct InnerPicture : InnerLoad {
    InnerPicture(_tvk_iostream_* stream, PicturePlace place)
        : InnerLoad(stream), result(run([&](_ld_fileio* context) {
              return readEmbedded(stream, context, place.codec, place.offset, description);
          }))
    {
        // An incomplete picture counts as failed, so that half a mask is never combined with the
        // colours.
        if (result == tvkOk && PictureFlags & tvkPictureIncomplete)
            result = tvkReadError;
    }

    short result;
};

// The mask's grey level, palette index or first channel is taken as the opacity.
uint8_t opacityAt(const TVK_BITMAP& mask, int x, int y)
{
    const unsigned char* const row = tvkRow(&mask, y);
    if (mask.Type == tvkTypeBit)
        return tvkGetBitAtBuffer(row, x) ? 255 : 0;
    // Stretches the levels to the full range: level 5 of 16 becomes 5 * 255 / 15 = 85. With no
    // usable number of colours, 256 levels are assumed.
    if (mask.Type == tvkTypeGrey)
        return uint8_t(row[x] * 255 / (mask.ColorUsed > 1 ? mask.ColorUsed - 1 : 255));
    return row[x * mask.BytePerPixel];
}

// Reads the colours alone; the flags tell the caller what the result lacks.
short readWithoutMask(_tvk_iostream_* stream, _ld_fileio* context, uint32_t pictureFlags)
{
    context->PictureFlags |= pictureFlags;
    return readEmbedded(stream, context, Codec::Jpeg, coloursAt, description);
}

short LoadHpi(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (context->Params.Flags & tvkLoadMainPicture)
        return readWithoutMask(stream, context, context->Bitmap ? uint32_t(tvkPictureHoldsMore) : 0);
    ByteReader file(stream);
    const bool promisesMask = file.at(24).le32() != 0;  // the length of the mask
    // The mask is located by its PNG signature, and the length in the header serves only to tell
    // whether one was to be expected.
    const std::optional<PicturePlace> place = findPicture(file.at(coloursAt), {pngStart});
    if (!place)
        return readWithoutMask(stream, context, promisesMask ? uint32_t(tvkPictureIncomplete) : 0);

    const InnerPicture mask(stream, *place), colours(stream, {Codec::Jpeg, coloursAt});
    // Tested before the other failures, which fall back to decoding the colours once more.
    if (mask.result == tvkNoMemory || colours.result == tvkNoMemory)
        return tvkNoMemory;
    if (mask.result != tvkOk || colours.result != tvkOk)
        return readWithoutMask(stream, context, tvkPictureIncomplete);
    const TVK_BITMAP& rgb = colours.picture;
    if (rgb.Type != tvkTypeRgb)
        return tvkNotRecognised;
    // opacityAt() uses the same coordinates in the mask, so with different sizes it could read
    // outside the rows.
    if (mask.picture.Width != rgb.Width || mask.picture.Height != rgb.Height)
        return readWithoutMask(stream, context, tvkPictureHoldsMore);

    Raster raster(description, rgb.Width, rgb.Height, 32);
    return makeRows(stream, context, raster, [&](int y, uint8_t* row) {
        for (int x = 0; x < rgb.Width; ++x, row += 4) {
            // The colours are copied in the order the decoder left them, and the mask fills the
            // fourth byte.
            memcpy(row, tvkRow(&rgb, y) + 3 * x, 3);
            row[3] = opacityAt(mask.picture, x, y);
        }
        return true;
    });
}

}  // namespace

extern const FormatRows hemeraFormats = {
    formatRow("hpi", description, "hpi").signature("\x89HPI").reads(LoadHpi).byContent(),
};
