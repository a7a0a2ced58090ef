// Clip Studio Paint through the plug-in clip. Reads the stored preview of the canvas, not the layers.
#include "libtvk/formats-outside/shared/host.h"
#include "plugins/clip.h"

namespace {

// Both entry points share one signature, so the type of sqlite_from_clip serves for either name.
// The result of the extraction isn't looked at: a failure shows when canvas.png can't be loaded.
short loadCanvas(const char* entryPoint, _tvk_iostream_* stream, _ld_fileio* context)
{
    const PluginFile library("clip");
    const auto extract = library.lookUp<decltype(sqlite_from_clip)>(entryPoint);
    if (!extract)
        return tvkNotRecognised;
    const ExchangeFolder folder;
    extract(stream->Path, folder.file("canvas.png").c_str());
    return tvkLoadPngIn(folder, "canvas.png", context, "Clip Studio");
}

short LoadClip(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 24);
    // The offset of the first chunk is a big-endian 64-bit number at byte 16, read in two halves,
    // the high one first. Bytes 00 00 00 00 00 00 00 38 give 56.
    const uint64_t high = head.at(16).be32(), firstChunk = high << 32 | head.be32();
    // Compared as unsigned, so that an offset with its top bit set is refused and doesn't become a
    // negative off_t.
    if (head.cut() || firstChunk > uint64_t(stream->Size))
        return tvkReadError;
    fseeko(stream->File, off_t(firstChunk), SEEK_SET);
    if (!ByteReader(stream, 8).accept("CHNKHead"))
        return tvkNotRecognised;
    return loadCanvas("sqlite_from_clip", stream, context);
}

short LoadLip(_tvk_iostream_* stream, _ld_fileio* context)
{
    return loadCanvas("sqlite_from_lip", stream, context);
}

int InitClip()
{
    return tvkHasPlugin("clip") && tvkHasPlugin("sqlite3");
}

_tvk_format clipRow(const char* name, const tvkLoadFunction& load)
{
    return formatRow(name, "Clip Studio Paint", name)
        .reads(load)
        .byContent()
        .needsFile()
        .marks(tvkPictureHoldsMore)
        .onlyIf(InitClip);
}

}  // namespace

// The second signature begins every SQLite database, so it doesn't prove a picture; that is left
// to the loader.
extern const FormatRows clipStudioFormats = {
    clipRow("clip", LoadClip).signature("CSFCHUNK"),
    clipRow("lip", LoadLip).signature("SQLite format 3"),
};
