/*
 * Encodes a picture as JPEG 2000 with the whole image held in memory. SaveJp2k checks the pixel
 * type and passes writePicture to tvkWriteFile, which calls back with the opened stream.
 * writePicture agrees on the row layout, creates image, codec and stream, and copies the rows into
 * one plane per component. Only then does it turn the save parameters into encoder settings and
 * run the encoder's start, encode and end steps.
 */
#include <algorithm>

#include "libtvk/core/threads.h"
#include "libtvk/formats-outside/jpeg2000/jpeg2000.h"

namespace {

// For choosing the thread count: encoding one sample costs about as much as processing this many elsewhere.
const int workPerSample = 10;

// Each resolution level halves the picture; its shorter side must keep at least one pixel.
int countResolutions(const _sv_fileio& context)
{
    const int most = 6, side = std::min(context.Width, context.Height);
    int count = 1;
    // With a shorter side of 20, the powers 2, 4, 8 and 16 fit but 32 does not, so the count ends
    // at 5, which means four halvings. From 32 pixels on it is 6, and a side of one pixel gives 1.
    while (count < most && 1 << count <= side)
        ++count;
    return count;
}

// The target compression ratio.
float wantedRate(const _sv_fileio& context, int components)
{
    const TVK_SAVE_PARAMS& params = context.Params;
    // OpenJPEG reads a rate of 0 as no limit on the size. This test comes first, so quality 100
    // stays lossless even if a ratio is set.
    if (params.Quality == 100)
        return 0;  // lossless
    if (params.Jp2kRatio >= 1)
        return params.Jp2kRatio;
    // configure gets this far only without a ratio of at least 1 and with a quality outside 1 to
    // 100. The first factor is a double so that the product cannot overflow an int.
    const double size = double(components) * context.Width * context.Height, effort = 115 - params.Quality;
    // A FileSize of 2 or more is the target in units of 1024 bytes. Otherwise the target is
    // estimated: 1000 x 1000 pixels with 3 components at quality 0 give 834 + 300000000 / 13225,
    // about 23518 bytes, and so a ratio of about 128.
    const double target = params.FileSize >= 2 ? params.FileSize * 1024.0
                                               : components * 142 + 408 + size * 100 / (effort * effort);
    return float(size / target);
}

// Maps the quality to a signal-to-noise ratio (PSNR). Even a flat grey reaches 10 to 20 dB against most
// photos, so low qualities are mapped to a range in which the picture stays recognisable.
float decibelsOf(int quality)
{
    // The two lines meet at 30. Below that the second one wins, so quality 10 gives 28 dB; above
    // it the quality is the decibel value itself, so 80 gives 80 dB.
    return std::max(float(quality), 27 + float(quality) / 10);
}

// Chooses one of two ways to steer the encoder, by picture quality or by compression ratio. The
// caller passes uninitialised parameters, so the defaults must be set before any single field.
void configure(const Jp2kFunctions& library, const _sv_fileio& context, int components,
               opj_cparameters_t* parameters)
{
    const int quality = context.Params.Quality;
    library.opj_set_default_encoder_parameters(parameters);
    parameters->numresolution = countResolutions(context);
    parameters->tcp_numlayers = 1;
    // The transform covers the first three components; a fourth, the alpha channel, is coded by
    // itself.
    parameters->tcp_mct = components >= 3;  // codes brightness and colour apart
    // Qualities 1 to 99 aim at a signal-to-noise ratio unless the caller set a compression ratio,
    // which takes precedence. Quality 100 takes the other branch, where wantedRate returns 0.
    if (quality > 0 && quality < 100 && context.Params.Jp2kRatio < 1) {
        parameters->cp_fixed_quality = 1;
        parameters->tcp_distoratio[0] = decibelsOf(quality);
    } else {
        parameters->cp_disto_alloc = 1;
        parameters->tcp_rates[0] = wantedRate(context, components);
    }
}

// Creates the image with one full-size plane of unsigned 8-bit samples per component. All four
// descriptions are filled in, but OpenJPEG reads only the first ones, as many as there are
// components.
RuntimeOwned<opj_image_t> createImage(const Jp2kFunctions& library, const _sv_fileio& context, int components)
{
    opj_image_cmptparm_t parts[4] = {};
    for (opj_image_cmptparm_t& part : parts) {
        part.dx = part.dy = 1;
        part.w = OPJ_UINT32(context.Width);
        part.h = OPJ_UINT32(context.Height);
        part.prec = 8;
    }
    RuntimeOwned<opj_image_t> image(
        library.opj_image_create(OPJ_UINT32(components), parts,
                                 components == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB),
        library.opj_image_destroy);
    if (!image)
        return image;
    // opj_image_create sizes the planes but leaves the image area empty, so its far corner is set
    // here. The near corner stays at 0, 0.
    image->x1 = OPJ_UINT32(context.Width);
    image->y1 = OPJ_UINT32(context.Height);
    // Marks the fourth component as opacity, so that readers don't take it for another colour.
    if (components == 4)
        image->comps[3].alpha = 1;
    return image;
}

// Splits interleaved rows into planes. WriteBlock puts each row into info.Buffer, so info must be
// the one given to InitializeWriteBlock. With 3 components, the last sample of pixel 5 comes from
// byte 5 * 3 + 2 = 17.
short fillImage(_sv_fileio* context, const _sv_info& info, opj_image_t* image)
{
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        for (OPJ_UINT32 c = 0; c < image->numcomps; ++c) {
            OPJ_INT32* const samples = image->comps[c].data + ptrdiff_t(y) * context->Width;
            for (int x = 0; x < context->Width; ++x)
                samples[x] = info.Buffer[size_t(x) * image->numcomps + c];
        }
    }
    return tvkOk;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const Jp2kFunctions* const library = jp2kLibrary.get();
    if (!library)
        return tvkNotRecognised;
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "JPEG-2000");
    // The whole pixel is requested as one plane, which gives interleaved rows. The component count
    // below follows from it: 8, 24 or 32 bits make 1, 3 or 4 components.
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    const int components = info.BitsPerPlane / 8;
    const RuntimeOwned<opj_image_t> image = createImage(*library, *context, components);
    const RuntimeOwned<opj_codec_t> codec(library->opj_create_compress(OPJ_CODEC_JP2),
                                          library->opj_destroy_codec);
    const RuntimeOwned<opj_stream_t> target = jp2kOpen(*library, stream, false);
    if (!image || !codec || !target)
        return tvkNoMemory;
    if (const short stop = fillImage(context, info, image.get()))
        return stop;

    opj_cparameters_t parameters;
    configure(*library, *context, components, &parameters);
    if (!library->opj_setup_encoder(codec.get(), &parameters, image.get()))
        return tvkWriteError;
    // The product starts in 64 bits, since large pictures would overflow an int. A picture of 1000
    // x 1000 pixels with 3 components counts as 30 million units of work.
    const int threads = tvkPartsFor(int64_t(context->Width) * context->Height * components * workPerSample);
    if (threads > 1)
        library->opj_codec_set_threads(codec.get(), threads);
    // The chain ends at the first step that fails, so no later step runs on a broken encoder.
    const bool written = library->opj_start_compress(codec.get(), image.get(), target.get()) &&
                         library->opj_encode(codec.get(), target.get()) &&
                         library->opj_end_compress(codec.get(), target.get());
    return written ? tvkOk : tvkWriteError;
}

}  // namespace

// Always writes the JP2 container, whatever the extension.
short SaveJp2k(const char* path, _sv_fileio* context)
{
    if (context->Type != tvkTrueColourTypes && context->Type != tvkTypeGrey)
        return tvkWrongType;
    return tvkWriteFile(path, context, writePicture);
}

void Jp2kGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey});
}
