// FLIF. The library reads and writes the file itself, and decodes it as a whole.
#include "libtvk/formats-outside/flif.h"

#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/runtimelibrary.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(flif_create_decoder)
    TVK_FUNCTION(flif_destroy_decoder)
    TVK_FUNCTION(flif_decoder_decode_file)
    TVK_FUNCTION(flif_decoder_num_images)
    TVK_FUNCTION(flif_decoder_get_image)
    TVK_FUNCTION(flif_image_get_width)
    TVK_FUNCTION(flif_image_get_height)
    TVK_FUNCTION(flif_image_read_row_RGBA8)
    TVK_FUNCTION(flif_create_encoder)
    TVK_FUNCTION(flif_destroy_encoder)
    TVK_FUNCTION(flif_encoder_set_lossy)
    TVK_FUNCTION(flif_encoder_set_learn_repeat)
    TVK_FUNCTION(flif_encoder_add_image)
    TVK_FUNCTION(flif_encoder_encode_file)
    TVK_FUNCTION(flif_create_image)
    TVK_FUNCTION(flif_destroy_image)
    TVK_FUNCTION(flif_image_write_row_RGBA8)
};

// Shared by reading and writing, and closed by ExitFlif.
RuntimeLibrary<Functions> codec("libflif");

// A variable-length number: seven bits per byte, most significant first; the top bit means that more follow.
uint64_t readNumber(ByteReader& in)
{
    // Bytes 0x87 0x67 give 7 * 128 + 103 = 999, which readHeader turns into a side of 1000. The
    // loop ends once the value exceeds 32 bits, so it stays below 2^39 and can't overflow.
    uint64_t value = 0;
    int part;
    do {
        part = in.u8();
        value = value << 7 | uint64_t(part & 127);
    } while (part & 128 && value <= UINT32_MAX);
    return value;
}

// Reads the size so that it can be checked before the library allocates the pixels.
bool readHeader(_tvk_iostream_* stream, uint64_t* width, uint64_t* height, bool* hasEightBits)
{
    // The signature, two single bytes and two 32-bit numbers of at most five bytes each make 16,
    // so 32 bytes are enough.
    ByteReader in(stream, 32);
    if (in.be32() != be32Of("FLIF"))
        return false;
    in.skip(1);  // channels
    *hasEightBits = in.u8() == '1';
    *width = readNumber(in) + 1;
    *height = readNumber(in) + 1;
    return !in.cut();
}

// Passes on an image that is already decoded, always as RGBA with 8 bits per channel, whatever the
// depth of the file.
short deliver(const Functions& library, FLIF_IMAGE* image, _ld_fileio* context)
{
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, "FLIF");
    // The library counts in unsigned numbers. Without the limit, a side above INT32_MAX would turn
    // negative in an int.
    info.Width = int(std::min<uint32_t>(library.flif_image_get_width(image), INT32_MAX));
    info.Height = int(std::min<uint32_t>(library.flif_image_get_height(image), INT32_MAX));
    info.BitsPerPlane = 32;
    info.Compression = CompressionLossless;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    for (int y = 0; y < info.Height; ++y) {
        // Buffer and BytesPerPlane aren't set in this function, so InitializeReadBlock has to run
        // before the loop.
        library.flif_image_read_row_RGBA8(image, uint32_t(y), info.Buffer, size_t(info.BytesPerPlane));
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

short fillImage(const Functions& library, FLIF_IMAGE* image, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "FLIF");
    // Four channels are requested for three-byte bitmaps too, because the library takes its rows
    // as RGBA.
    info.BitsPerPlane = 32;
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    for (int y = 0; y < context->Height; ++y) {
        // Fills info.Buffer with the next row, so it must come before the library reads that
        // buffer.
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        library.flif_image_write_row_RGBA8(image, uint32_t(y), info.Buffer, size_t(info.BytesPerPlane));
    }
    return tvkOk;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    // Encoder and image have separate owners, since the encoder keeps a copy and never takes over
    // the image.
    const RuntimeOwned<FLIF_ENCODER> encoder(library->flif_create_encoder(), library->flif_destroy_encoder);
    const RuntimeOwned<FLIF_IMAGE> image(
        library->flif_create_image(uint32_t(context->Width), uint32_t(context->Height)),
        library->flif_destroy_image);
    if (!encoder || !image)
        return tvkNotRecognised;
    // The library counts loss, not quality: 90 becomes a loss of 10. At 100 the call is left out
    // and the encoder keeps its default.
    if (context->Params.Quality != 100)
        library->flif_encoder_set_lossy(encoder.get(), 100 - context->Params.Quality);
    library->flif_encoder_set_learn_repeat(encoder.get(), 1);
    // The image must be complete before it is added, because rows written later wouldn't reach the
    // encoder's copy.
    if (const short stop = fillImage(*library, image.get(), context))
        return stop;
    library->flif_encoder_add_image(encoder.get(), image.get());
    // The library writes to the path itself, not through stream->File.
    return library->flif_encoder_encode_file(encoder.get(), stream->Path) ? tvkOk : tvkWriteError;
}

int InitFlif()
{
    return tvkHasPlugin("libflif");
}

void ExitFlif()
{
    codec.close();
}

}  // namespace

short LoadFlif(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    uint64_t width, height;
    bool hasEightBits;
    // The order matters: without the library the header isn't read, and the sizes are used only if
    // the header was complete.
    if (!library || !readHeader(stream, &width, &height, &hasEightBits))
        return tvkNotRecognised;
    // The memory is reckoned as four channels of 32 bits, 16 bytes per pixel, even for a file with
    // 8 bits.
    const uint64_t sampleBytes = 4 * sizeof(int32_t);
    // Dividing avoids a product that could exceed 64 bits. The height is at least 1, since the
    // file stores it less one. With a limit of 2^30 bytes and a height of 8192, a width of 8192
    // passes and 8193 doesn't.
    if (width > uint64_t(tvkMemoryLimit) / sampleBytes / height)
        return tvkNoMemory;
    const RuntimeOwned<FLIF_DECODER> decoder(library->flif_create_decoder(), library->flif_destroy_decoder);
    if (!decoder || !library->flif_decoder_decode_file(decoder.get(), stream->Path) ||
        library->flif_decoder_num_images(decoder.get()) == 0)
        return tvkNotRecognised;
    // Only the first image is delivered; the flag records that there are others.
    if (library->flif_decoder_num_images(decoder.get()) > 1)
        context->PictureFlags |= tvkPictureHoldsMore;
    // The rows are fetched with 8 bits per channel, so a deeper file loses precision.
    if (!hasEightBits)
        context->PictureFlags |= tvkPictureFiner;
    // Belongs to the decoder, which must therefore live until deliver has returned.
    FLIF_IMAGE* const first = library->flif_decoder_get_image(decoder.get(), 0);
    return first ? deliver(*library, first, context) : short(tvkNotRecognised);
}

short SaveFlif(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePicture);
}

// Three-byte types are accepted although fillImage asks for 32 bits; WriteBlock supplies the rows
// in that form.
void FlifGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkFourByteTypes});
}

extern const FormatRows flifFormats = {
    formatRow("flif", "FLIF", "flif")
        .reads(LoadFlif)
        .writes(SaveFlif, FlifGetFormat)
        .holds(0, HoldsAlpha)
        .onlyIf(InitFlif)
        .onExit(ExitFlif),
};
