/*
 * Saves a picture as HEIF with HEVC coding, through a table of libheif functions that may be
 * absent. The container is built in memory first: the rows are copied into a libheif image, this
 * is encoded into the context together with its colour description, and EXIF and XMP data are
 * attached to the encoded picture. Only then is the context written to the stream, through a
 * callback. The owners release what libheif has allocated on every way out, and the context, which
 * is created first, goes last.
 */
#include <string>
#include <thread>

#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/formats-outside/heif/heif.h"
#include "libtvk/formats-outside/shared/room.h"

namespace {

// Each of these keeps a pointer together with the library function that releases it, because that
// function is known only at run time.
typedef RuntimeOwned<heif_context> Context;
typedef RuntimeOwned<heif_encoder> Encoder;
typedef RuntimeOwned<heif_image, const heif_image> Image;
typedef RuntimeOwned<heif_color_profile_nclx> Colours;
typedef RuntimeOwned<heif_encoding_options> Options;

const int lossless = 100;

Encoder findEncoder(const HeifFunctions& heif, const Context& context)
{
    heif_encoder* encoder = nullptr;
    // The pointer is set to null after a failure, so that the caller can recognise it by the empty
    // owner.
    if (failed(heif.heif_context_get_encoder_for_format(context.get(), heif_compression_HEVC, &encoder)))
        encoder = nullptr;
    return Encoder(encoder, heif.heif_encoder_release);
}

Image createImage(const HeifFunctions& heif, const _sv_fileio& context)
{
    heif_image* image = nullptr;
    const heif_chroma layout =
        context.BitsPerPixel == 32 ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB;
    if (failed(heif.heif_image_create(context.Width, context.Height, heif_colorspace_RGB, layout, &image)))
        image = nullptr;
    return Image(image, heif.heif_image_release);
}

short fillImage(const HeifFunctions& heif, _sv_fileio* context, const Image& image)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "HEIF");
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    // This must come before the loop, which relies on the buffer and the row size in info.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    if (failed(heif.heif_image_add_plane(image.get(), heif_channel_interleaved, context->Width,
                                         context->Height, 8)))
        return tvkWriteError;
    int step;
    uint8_t* row = heif.heif_image_get_plane(image.get(), heif_channel_interleaved, &step);
    // The rows of libheif may be longer than those of the picture. The target therefore advances
    // by step, while only BytesPerPlane bytes are copied.
    for (int y = 0; y < context->Height; ++y, row += step) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        memcpy(row, info.Buffer, size_t(info.BytesPerPlane));
    }
    return tvkOk;
}

// The profile must also be set on the image: otherwise the encoder converts the colours and loses the lowest
// bit.
Colours describeColours(const HeifFunctions& heif, int quality, const Image& image)
{
    Colours colours(heif.heif_nclx_color_profile_alloc(), heif.heif_nclx_color_profile_free);
    if (!colours)
        return colours;
    // The identity matrix stores the three colours as they are. A conversion to YCbCr would round
    // them, and the result would not be lossless.
    colours->matrix_coefficients =
        quality == lossless ? heif_matrix_coefficients_RGB_GBR : heif_matrix_coefficients_ITU_R_BT_601_6;
    colours->transfer_characteristics = heif_transfer_characteristic_unspecified;
    colours->color_primaries = heif_color_primaries_unspecified;
    colours->full_range_flag = 1;
    heif.heif_image_set_nclx_color_profile(image.get(), colours.get());
    return colours;
}

void configure(const HeifFunctions& heif, int quality, const Encoder& encoder)
{
    // Above 100 neither branch applies, and the encoder keeps the quality it has by default.
    if (quality == lossless) {
        heif.heif_encoder_set_lossless(encoder.get(), 1);
        // With fewer samples for the colours than for the brightness, detail would be lost in
        // spite of the lossless mode.
        heif.heif_encoder_set_parameter(encoder.get(), "chroma", "444");
    } else if (quality < lossless) {
        heif.heif_encoder_set_lossy_quality(encoder.get(), quality);
    }
    heif.heif_encoder_set_logging_level(encoder.get(), 1);
    // Twice as fast as libheif's default preset, for files that are 0.1% larger.
    heif.heif_encoder_set_parameter(encoder.get(), "preset", "medium");
}

// Without the xpacket wrapper.
std::string bareXmp(const tvkBlock& block)
{
    const std::string all(reinterpret_cast<const char*>(block.data), block.size);
    // A search that starts at npos finds nothing, so if one tag is missing, the later searches
    // fail too and the whole block is returned. Otherwise the text ends with the '>' of the
    // closing tag and a zero byte, which counts in its size.
    const size_t begin = all.find("<x:xmpmeta"), close = all.find("</x:xmpmeta", begin),
                 end = all.find('>', close);
    return end == std::string::npos ? all : all.substr(begin, end + 1 - begin) + '\0';
}

void HeifAddMetadata(const HeifFunctions& heif, const _sv_fileio& source, const Context& context,
                     const heif_image_handle* picture)
{
    const tvkBlock exif = tvkBlockToWrite(source, tvkMetaExif), xmp = tvkBlockToWrite(source, tvkMetaXmp);
    if (exif.size)
        heif.heif_context_add_exif_metadata(context.get(), picture, exif.data, int(exif.size));
    if (!xmp.size)
        return;
    const std::string text = bareXmp(xmp);
    heif.heif_context_add_XMP_metadata(context.get(), picture, text.data(), int(text.size()));
}

// Called by libheif with each piece of the finished file; stream is the pointer that was passed to
// heif_context_write. A piece that is written only in part counts as an error.
heif_error append(heif_context*, const void* data, size_t size, void* stream)
{
    const bool written = fwrite(data, 1, size, static_cast<_tvk_iostream_*>(stream)->File) == size;
    return {written ? heif_error_Ok : heif_error_Encoding_error,
            written ? heif_suberror_Unspecified : heif_suberror_Cannot_write_output_data,
            written ? "ok" : "write error"};
}

short encode(const HeifFunctions& heif, const _sv_fileio& source, const Context& context,
             const Encoder& encoder, const Image& image)
{
    const int quality = source.Params.Quality;
    // The options receive only a pointer to this profile, so it must live until the encoding is
    // done.
    const Colours colours = describeColours(heif, quality, image);
    const Options options(heif.heif_encoding_options_alloc(), heif.heif_encoding_options_free);
    if (!colours || !options)
        return tvkNoMemory;
    const tvkBlock profile = tvkBlockToWrite(source, tvkMetaIcc);
    if (profile.size)
        heif.heif_image_set_raw_color_profile(image.get(), "prof", profile.data, profile.size);
    configure(heif, quality, encoder);
    options->save_alpha_channel = 1;
    options->save_two_colr_boxes_when_ICC_and_nclx_available = 0;
    options->output_nclx_profile = colours.get();
    // Viewers apply this orientation and ignore the one in the EXIF data.
    int orientation;
    // Only the values 1 to 8 are defined. With any other, the options keep their default
    // orientation.
    if (EXIFGetOrientation(source.Metadata, &orientation) && orientation >= heif_orientation_normal &&
        orientation <= heif_orientation_rotate_270_cw)
        options->image_orientation = heif_orientation(orientation);

    heif_image_handle* picture = nullptr;
    if (failed(heif.heif_context_encode_image(context.get(), image.get(), encoder.get(), options.get(),
                                              &picture)))
        return tvkWriteError;
    // Metadata is attached to a picture in the context, so this needs the handle from the encoding
    // and must come before its release.
    HeifAddMetadata(heif, source, context, picture);
    heif.heif_image_handle_release(picture);
    return tvkOk;
}

short SaveHeifWithLib(_tvk_iostream_* stream, _sv_fileio* source)
{
    const HeifFunctions* const heif = heifLibrary.get();
    const Context context(heif ? heif->heif_context_alloc() : nullptr,
                          heif ? heif->heif_context_free : nullptr);
    if (!context)
        return tvkNotRecognised;
    const int64_t bytesPerPixel = 40;  // that the encoder takes at most
    // It always has one for each processor, and a few that lead them.
    const int threads = int(std::thread::hardware_concurrency()) + 4;
    // The first factor makes the product 64 bits wide: 4000 x 3000 pixels ask for 480 million
    // bytes. With 8 processors, 12 threads are counted; where their number is unknown,
    // hardware_concurrency gives 0 and 4 remain.
    const CodecRoom room(bytesPerPixel * source->Width * source->Height, threads);
    // Tested before the image is created, so that a picture that is too large is refused before
    // libheif allocates its planes.
    if (!room.isThere())
        return tvkNoMemory;
    const Encoder encoder = findEncoder(*heif, context);
    const Image image = createImage(*heif, *source);
    if (!encoder || !image)
        return tvkNotRecognised;
    if (const short stop = fillImage(*heif, source, image))
        return stop;
    if (const short result = encode(*heif, *source, context, encoder, image))
        return result;
    heif_writer writer = {1, append};
    return failed(heif->heif_context_write(context.get(), &writer, stream)) ? tvkWriteError : tvkOk;
}

}  // namespace

short SaveHeif(const char* path, _sv_fileio* context)
{
    // An empty path is refused before any file is opened.
    return *path ? tvkWriteFile(path, context, SaveHeifWithLib) : short(tvkNotRecognised);
}

bool HeifHasEncoder()
{
    const HeifFunctions* const heif = heifLibrary.get();
    return heif && heif->heif_have_encoder_for_format(heif_compression_HEVC);
}

void HeifGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkFourByteTypes});
}
