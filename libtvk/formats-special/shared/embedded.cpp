#include "libtvk/formats-special/shared/embedded.h"

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/bmp/bmp.h"
#include "libtvk/formats/gif/gif.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/png/data.h"
#include "libtvk/formats/tiff/data.h"

namespace {

// The TIFF reader takes offsets as relative to the start of its stream.
short readTiff(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, const char* description)
{
    if (offset == 0)
        return LoadTiffData(stream, context, description);
    const ByteReader rest(stream);
    const MemoryStream tiff(rest.data(), rest.size());
    return tiff ? LoadTiffData(tiff, context, description) : short(tvkNoMemory);
}

short runCodec(_tvk_iostream_* stream, _ld_fileio* context, Codec codec, int64_t offset,
               const char* description)
{
    switch (codec) {
        case Codec::Jpeg:
            return LoadJpegData(stream, context, description, 0);
        case Codec::Png:
            return LoadPngData(stream, context, description);
        case Codec::Gif:
            return LoadGifData(stream, context, description, 0);
        case Codec::Bmp:
            return LoadBmpData(stream, context, description, offset);
        case Codec::Tiff:
            return readTiff(stream, context, offset, description);
    }
    return tvkNotRecognised;
}

}  // namespace

short readEmbedded(_tvk_iostream_* stream, _ld_fileio* context, Codec codec, int64_t offset,
                   const char* description)
{
    if (offset < 0 || offset >= stream->Size)
        return tvkNotRecognised;
    seekTo(stream, offset);
    tvkRefuseBombs(context);
    const int pictures = context->NumberOfImages, wanted = context->Params.ImageWanted;
    const uint32_t flags = context->PictureFlags;
    if (pictures > 1) {
        context->NumberOfImages = 1;
        context->Params.ImageWanted = 0;
    }
    const short result = runCodec(stream, context, codec, offset, description);
    context->PictureFlags |= flags;
    if (pictures > 1) {
        if (context->NumberOfImages > 1)
            context->PictureFlags |= tvkPictureHoldsMore;
        context->NumberOfImages = pictures;
        context->Params.ImageWanted = wanted;
    }
    return result;
}

short readEmbedded(const void* data, size_t size, _ld_fileio* context, Codec codec, const char* description)
{
    if (size == 0)
        return tvkNotRecognised;
    const MemoryStream stream(data, size);
    return stream ? readEmbedded(stream, context, codec, 0, description) : short(tvkNoMemory);
}

tvkLoadFunction embeddedAt(Codec codec, int64_t offset, const char* description)
{
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        return readEmbedded(stream, context, codec, offset, description);
    };
}
