// Paint.NET documents, which a library of the plug-in folder flattens.
#include "libtvk/formats-outside/hosts/handle.h"
#include "libtvk/formats-outside/shared/host.h"
#include "plugins/interfaces/importers.h"

namespace {

short LoadPdn(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The library stays loaded until this function returns, so it outlasts the call through
    // `flatten` below.
    const PluginFile library("paintnetlib");
    const auto flatten = TVK_OPTIONAL(library, LoadPaintNetFile);
    if (!flatten)
        return tvkNotRecognised;
    _ld_info info = tvkInfoNamed("Paint.net");
    OwnedHandle picture;
    // The size and the handle all come back through pointers. A handle that is still empty
    // afterwards is the sign of failure, so it is tested before the size is used.
    flatten(stream->Path, &info.Width, &info.Height, &picture.handle);
    if (!picture.handle)
        return tvkNotRecognised;
    info.Flags = FlagBgra;
    // Four bytes per pixel in the order blue, green, red, alpha: 10 pixels take 40 bytes.
    info.BitsPerPlane = 32;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    ByteReader in = picture.bytes();
    rows.put(in, in.left());
    return rows.result();
}

int InitPdn()
{
    return tvkHasPlugin("paintnetlib");
}

}  // namespace

extern const FormatRows paintNetFormats = {
    formatRow("pdn", "Paint.net", "pdn")
        .reads(LoadPdn)
        .needsFile()
        .marks(tvkPictureHoldsMore)
        .onlyIf(InitPdn),
};
