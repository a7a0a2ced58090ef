#include "plugins/aviflib.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <tuple>

#include <avif/avif.h>

namespace {

// Calls a function of libavif that can fail since version 1.0, and had no result before.
template <class... Parameters, class... Arguments>
bool succeeds(avifResult (*function)(Parameters...), Arguments... arguments)
{
    return function(arguments...) == AVIF_RESULT_OK;
}

template <class... Parameters, class... Arguments>
bool succeeds(void (*function)(Parameters...), Arguments... arguments)
{
    function(arguments...);
    return true;
}

struct Pixels : avifRGBImage {
    Pixels() : avifRGBImage() {}
    ~Pixels() { avifRGBImageFreePixels(this); }
    Pixels(const Pixels&) = delete;
    Pixels& operator=(const Pixels&) = delete;

    bool allocate(const avifImage* image, bool alpha)
    {
        avifRGBImageSetDefaults(this, image);
        depth = 8;
        format = alpha ? AVIF_RGB_FORMAT_RGBA : AVIF_RGB_FORMAT_RGB;
        return succeeds(avifRGBImageAllocatePixels, this) && pixels;
    }
    uint8_t* row(int y) const { return pixels + size_t(y) * rowBytes; }
    size_t usedBytes() const { return size_t(width) * avifRGBImagePixelSize(this); }
};

struct Load {
    std::unique_ptr<avifDecoder, void (*)(avifDecoder*)> decoder{avifDecoderCreate(), avifDecoderDestroy};
    Pixels pixels;
    bool failed = false;

    bool decode()
    {
        if (pixels.pixels || failed)
            return !failed;
        // The caller has allocated for what the file declares, but the coded picture may differ from that.
        const auto shape = [this] {
            return std::tuple(decoder->image->width, decoder->image->height, decoder->alphaPresent);
        };
        const auto announced = shape();
        const uint32_t harmless = 32'000'000;
        decoder->imageSizeLimit = std::min(
            decoder->imageSizeLimit, std::max(harmless, decoder->image->width * decoder->image->height));
        failed = avifDecoderNextImage(decoder.get()) != AVIF_RESULT_OK || shape() != announced;
        if (failed)
            return false;
        failed = !pixels.allocate(decoder->image, decoder->alphaPresent) ||
                 avifImageYUVToRGB(decoder->image, &pixels) != AVIF_RESULT_OK;
        return !failed;
    }
};

struct Save {
    std::unique_ptr<avifImage, void (*)(avifImage*)> image{nullptr, avifImageDestroy};
    Pixels pixels;
    int threads = 1;
    bool failed = false;
};

Load* loadOf(void* handle)
{
    return static_cast<Load*>(handle);
}

Save* saveOf(void* handle)
{
    return static_cast<Save*>(handle);
}

// Lossless coding needs full-resolution chroma and the identity matrix.
void chooseColours(avifImage* image, int format, bool lossless)
{
    static const avifPixelFormat formats[] = {AVIF_PIXEL_FORMAT_YUV444, AVIF_PIXEL_FORMAT_YUV422,
                                              AVIF_PIXEL_FORMAT_YUV420};
    image->yuvFormat = formats[lossless ? 0 : std::clamp(format, 0, 2)];
    image->yuvRange = AVIF_RANGE_FULL;
    image->matrixCoefficients = lossless ? AVIF_MATRIX_COEFFICIENTS_IDENTITY : AVIF_MATRIX_COEFFICIENTS_BT601;
    // What a profile says counts more than these names. But without them many players take red, green and
    // blue for brightness and colour.
    if (!lossless && image->icc.size)
        return;
    image->colorPrimaries = AVIF_COLOR_PRIMARIES_BT709;
    image->transferCharacteristics = AVIF_TRANSFER_CHARACTERISTICS_SRGB;
}

}  // namespace

void* AVIloadInit(const char* path)
{
    std::unique_ptr<Load> load(new Load);
    avifDecoder* const decoder = load->decoder.get();
    if (!decoder)
        return nullptr;
    decoder->strictFlags = AVIF_STRICT_DISABLED;  // many programs omit boxes that decoding does not need
    if (avifDecoderSetIOFile(decoder, path) != AVIF_RESULT_OK || avifDecoderParse(decoder) != AVIF_RESULT_OK)
        return nullptr;
    return load.release();
}

void AVIFloadGetInfo(void* handle, int* width, int* height, int* depth, int* alpha)
{
    const avifDecoder* const decoder = loadOf(handle)->decoder.get();
    *width = int(decoder->image->width);
    *height = int(decoder->image->height);
    *depth = int(decoder->image->depth);
    *alpha = decoder->alphaPresent;
}

void AVIFloadSetThreads(void* handle, int threads)
{
    loadOf(handle)->decoder->maxThreads = threads;
}

int AVIFloadGetLine(void* handle, unsigned char* buffer, int row)
{
    Load* const load = loadOf(handle);
    if (!load->decode() || row < 0 || row >= int(load->pixels.height))
        return 0;
    memcpy(buffer, load->pixels.row(row), load->pixels.usedBytes());
    return 1;
}

void AVIFloadExit(void* handle)
{
    delete loadOf(handle);
}

void* AVIsaveInit(void)
{
    return new Save;
}

void AVIFsaveSetInfo(void* handle, int width, int height, int depth, int alpha)
{
    Save* const save = saveOf(handle);
    save->image.reset(
        avifImageCreate(uint32_t(width), uint32_t(height), uint32_t(depth), AVIF_PIXEL_FORMAT_YUV444));
    save->failed = !save->image || !save->pixels.allocate(save->image.get(), alpha);
}

void AVIFsaveSetBlock(void* handle, int kind, const unsigned char* data, size_t size)
{
    Save* const save = saveOf(handle);
    const auto setter = kind == AVIFblockExif  ? avifImageSetMetadataExif
                        : kind == AVIFblockXmp ? avifImageSetMetadataXMP
                                               : avifImageSetProfileICC;
    save->failed = save->failed || !succeeds(setter, save->image.get(), data, size);
}

void AVIFsaveSetThreads(void* handle, int threads)
{
    saveOf(handle)->threads = threads;
}

void AVIFsaveSetLine(void* handle, const unsigned char* buffer, int row)
{
    const Save& save = *saveOf(handle);
    if (!save.failed)
        memcpy(save.pixels.row(row), buffer, save.pixels.usedBytes());
}

int AVIFsave(void* handle, FILE* file, int codec, int format, int speed, int colourLossless, int colourMin,
             int colourMax, int alphaLossless, int alphaMin, int alphaMax)
{
    Save* const save = saveOf(handle);
    if (save->failed)
        return 0;
    avifImage* const image = save->image.get();
    chooseColours(image, format, colourLossless);
    const std::unique_ptr<avifEncoder, void (*)(avifEncoder*)> encoder(avifEncoderCreate(),
                                                                       avifEncoderDestroy);
    if (!encoder || avifImageRGBToYUV(image, &save->pixels) != AVIF_RESULT_OK)
        return 0;
    encoder->codecChoice = codec == AVIFcodecAom ? AVIF_CODEC_CHOICE_AOM : AVIF_CODEC_CHOICE_AUTO;
    encoder->speed = speed;
    encoder->maxThreads = save->threads;
    encoder->minQuantizer = colourLossless ? AVIF_QUANTIZER_LOSSLESS : colourMin;
    encoder->maxQuantizer = colourLossless ? AVIF_QUANTIZER_LOSSLESS : colourMax;
    encoder->minQuantizerAlpha = alphaLossless ? AVIF_QUANTIZER_LOSSLESS : alphaMin;
    encoder->maxQuantizerAlpha = alphaLossless ? AVIF_QUANTIZER_LOSSLESS : alphaMax;
    avifRWData coded = AVIF_DATA_EMPTY;
    const bool written = avifEncoderWrite(encoder.get(), image, &coded) == AVIF_RESULT_OK &&
                         fwrite(coded.data, 1, coded.size, file) == coded.size;
    avifRWDataFree(&coded);
    return written;
}

void AVIFsaveExit(void* handle)
{
    delete saveOf(handle);
}
