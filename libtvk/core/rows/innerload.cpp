/*
 * Loads a picture into a bitmap that the load object owns, and sends a finished bitmap through the
 * pipeline of another load. An InnerLoad is itself the context that the reader gets, with its
 * picture and facts as the targets. tvkDeliverBitmap describes the bitmap as plain rows and feeds
 * them to the outer context.
 */
#include "libtvk/core/rows/innerload.h"

#include "libtvk/core/exceptions.h"

InnerLoad::InnerLoad(_tvk_iostream_* stream) : _ld_fileio()
{
    tvkDefaultLoadParams(&Params);
    Params.Flags = 0;
    Params.IcoIn32bits = 1;
    Stream = stream;
    NumberOfImages = 1;
    JpegQuality = -1;
    Bitmap = &picture;
    Info = &facts;
}

InnerLoad::~InnerLoad()
{
    ExitReadBlock(this, 0, 0, nullptr);
    tvkFreeMetadata(&Metadata);
    tvkFileInformationFree(&facts);
}

short InnerLoad::run(const std::function<short(_ld_fileio*)>& read)
{
    const short result = tvkCatch([&] { return read(this); });
    // Finishes the rows if the reader has not done so, and does nothing otherwise. It must precede
    // the return, because it sets Failure.
    ExitReadBlock(this, 0, 0, nullptr);
    return result ? result : Failure;
}

_ld_info InnerLoad::toDeliver() const
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Xdpi = facts.Xdpi;
    info.Ydpi = facts.Ydpi;
    info.Compression = facts.Compression;
    tvkSetText(info.Description, facts.Description);
    return info;
}

short tvkDeliverBitmap(_ld_fileio* context, _ld_info* info, const TVK_BITMAP& bitmap)
{
    info->Width = bitmap.Width;
    info->Height = bitmap.Height;
    info->NumberOfPlanes = 1;
    info->BitsPerPlane = int16_t(bitmap.Type == tvkTypeBit ? 1 : 8 * bitmap.BytePerPixel);
    info->BytesPerPlane = 0;
    info->Flags = 0;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    RowFeeder rows(context, *info);
    if (bitmap.ColorMap)
        rows.setPalette(PaletteRgb | PaletteSeparate, 8, bitmap.ColorMap);
    for (int y = 0; y < bitmap.Height; ++y)
        rows.put(tvkRow(&bitmap, y), size_t(tvkStoredRowBytes(*info)));
    return rows.result();
}
