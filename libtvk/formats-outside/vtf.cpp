// Valve textures through the plug-in VTFLib: the first frame, in its full size.
#include "libtvk/formats-outside/shared/host.h"
#include "plugins/vtflib.h"

namespace {

// vlImageGetPictureCount is not in this list, because readTexture() asks for it separately as a
// function that may be absent.
struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(vlInitialize)
    TVK_FUNCTION(vlShutdown)
    TVK_FUNCTION(vlCreateImage)
    TVK_FUNCTION(vlBindImage)
    TVK_FUNCTION(vlDeleteImage)
    TVK_FUNCTION(vlCreateMaterial)
    TVK_FUNCTION(vlBindMaterial)
    TVK_FUNCTION(vlDeleteMaterial)
    TVK_FUNCTION(vlImageLoad)
    TVK_FUNCTION(vlImageGetFlags)
    TVK_FUNCTION(vlImageGetWidth)
    TVK_FUNCTION(vlImageGetHeight)
    TVK_FUNCTION(vlImageGetFormat)
    TVK_FUNCTION(vlImageGetData)
    TVK_FUNCTION(vlImageConvert)
};

// Expects the image that LoadVtf() has bound and loaded: the library's calls here name no image
// and act on the bound one.
short readTexture(const Plugin<Functions>& library, _ld_fileio* context)
{
    const auto pictureCount = TVK_OPTIONAL(library, vlImageGetPictureCount);
    // If the library cannot tell the count, the file is marked as if it held more, since that
    // cannot be ruled out.
    if (!pictureCount || pictureCount() > 1)
        context->PictureFlags |= tvkPictureHoldsMore;
    const bool hasAlpha = library.vlImageGetFlags() & (VtfOneBitAlpha | VtfEightBitAlpha);
    const unsigned width = library.vlImageGetWidth(), height = library.vlImageGetHeight();
    _ld_info info = tvkInfoNamed("Valve Texture");
    info.Width = int(width);
    // One block takes all rows, because vlImageConvert() writes the whole picture into info.Buffer
    // in one call.
    info.Height = info.RowsPerBlock = int(height);
    info.BitsPerPlane = hasAlpha ? 32 : 24;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // Frame, face, slice and mipmap level, each the first; mipmap level 0 is the largest.
    const unsigned char* const pixels = library.vlImageGetData(0, 0, 0, 0);
    if (!pixels || !library.vlImageConvert(pixels, info.Buffer, width, height, library.vlImageGetFormat(),
                                           hasAlpha ? VtfRgba : VtfRgb))
        return tvkReadError;
    return ReadBlock(context, -1, 0, info.Height);
}

short LoadVtf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<Functions> library("VTFLib");
    if (!library)
        return tvkNotRecognised;
    unsigned image = 0, material = 0;
    library.vlInitialize();
    // Captures by reference, so it sees the numbers that the create calls fill in later. It runs
    // on each return below, and only after readTexture() has finished with the pixels.
    const AtEnd release([&] {
        library.vlDeleteMaterial(material);
        library.vlDeleteImage(image);
        library.vlShutdown();
    });
    // The order matters: loading acts on whatever image is bound. The false asks for the pixels
    // too, not for the header alone.
    if (!library.vlCreateImage(&image) || !library.vlBindImage(image) ||
        !library.vlCreateMaterial(&material) || !library.vlBindMaterial(material) ||
        !library.vlImageLoad(stream->Path, false))
        return tvkNotRecognised;
    return readTexture(library, context);
}

int InitVtf()
{
    return tvkHasPlugin("VTFLib");
}

}  // namespace

extern const FormatRows vtfFormats = {
    formatRow("vtf", "Valve Texture format", "vtf").reads(LoadVtf).needsFile().onlyIf(InitVtf),
};
