#include "libtvk/formats-outside/shared/onwhite.h"

#include "libtvk/api/pixeltype.h"

namespace {

// A nested load into a private bitmap.
struct InnerLoad : _ld_fileio {
    explicit InnerLoad(const _ld_fileio& outer) : _ld_fileio()
    {
        tvkDefaultLoadParams(&Params);
        Params.Flags = 0;
        Params.IcoIn32bits = 1;
        Stream = outer.Stream;
        Bitmap = &picture;
        Info = &facts;
    }
    ~InnerLoad()
    {
        ExitReadBlock(this, 0, 0, nullptr);
        tvkFree(&picture);
        tvkFileInformationFree(&facts);
        tvkFreeMetadata(&Metadata);
    }
    InnerLoad(const InnerLoad&) = delete;
    InnerLoad& operator=(const InnerLoad&) = delete;

    TVK_BITMAP picture = {};
    TVK_FILEINFO facts = {};
};

void putOnWhite(const TVK_BITMAP& picture, int y, uint8_t* to)
{
    int places[3], alphaPlace;
    GetComponentIndex(&picture, &places[0], &places[1], &places[2], &alphaPlace);
    const uint8_t* pixel = tvkRow(&picture, y);
    for (int x = 0; x < picture.Width; ++x, pixel += alphaPlace < 0 ? 3 : 4) {
        const int alpha = alphaPlace < 0 ? 255 : pixel[alphaPlace];
        for (const int place : places)
            *to++ = uint8_t((pixel[place] * alpha + 255 * (255 - alpha) + 127) / 255);
    }
}

}  // namespace

short tvkLoadOnWhite(_ld_fileio* context, _ld_info* info, const std::function<short(_ld_fileio*)>& read)
{
    InnerLoad inner(*context);
    const short result = read(&inner);
    ExitReadBlock(&inner, 0, 0, nullptr);
    if (result || inner.Failure)
        return result ? result : inner.Failure;
    if (const short failure = tvkMakeTrueColour(&inner.picture))
        return failure;

    info->Width = inner.picture.Width;
    info->Height = inner.picture.Height;
    info->BitsPerPlane = 24;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    for (int y = 0; y < info->Height; ++y) {
        putOnWhite(inner.picture, y, info->Buffer);
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}
