// JPEG XL through the plug-in libJPEGXL. Of an animation the first frame is read.
#include "plugins/jpegxl.h"

#include "libtvk/api/library.h"
#include "libtvk/core/colour/colourtransform.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/formats-outside/shared/boxes.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-outside/shared/room.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(JPEGXLloadInit)
    TVK_FUNCTION(JPEGXLloadGetInfo)
    TVK_FUNCTION(JPEGXLloadGetTraits)
    TVK_FUNCTION(JPEGXLloadSetLargestBlock)
    TVK_FUNCTION(JPEGXLloadGetBlock)
    TVK_FUNCTION(JPEGXLloadSetThreads)
    TVK_FUNCTION(JPEGXLloadGetLine)
    TVK_FUNCTION(JPEGXLloadExit)
    TVK_FUNCTION(JPEGXLsaveInit)
    TVK_FUNCTION(JPEGXLsaveSetInfo)
    TVK_FUNCTION(JPEGXLsaveSetBlock)
    TVK_FUNCTION(JPEGXLsaveSetOrientation)
    TVK_FUNCTION(JPEGXLsaveSetThreads)
    TVK_FUNCTION(JPEGXLsaveSetLine)
    TVK_FUNCTION(JPEGXLsave)
    TVK_FUNCTION(JPEGXLsaveExit)
};

RuntimeLibrary<Functions> codec("libJPEGXL");

// What libjxl takes at most.
const int64_t bytesPerPixelToRead = 16, bytesPerPixelToWrite = 85;

// Pairs the plug-in's block kinds with the library's metadata types. Reading and writing both go
// through this table, so a new row affects both directions.
const struct {
    int kind, type;
} blocks[] = {{JPEGXLblockExif, tvkMetaExif}, {JPEGXLblockXmp, tvkMetaXmp}, {JPEGXLblockIcc, tvkMetaIcc}};

void readBlocks(const Functions& library, void* file, _ld_fileio* context)
{
    // The limit must be set before the first block is requested, so that it applies to all of
    // them.
    library.JPEGXLloadSetLargestBlock(file, size_t(tvkMaxMetadataSize));
    for (const auto& block : blocks) {
        const unsigned char* data = nullptr;
        const size_t size = library.JPEGXLloadGetBlock(file, block.kind, &data);
        if (block.type == tvkMetaExif)
            tvkAddTiffAsExif(context, data, size);
        else
            AddMetadata(context, block.type, data, int(size));
    }
}

// Called before the first row and again after the last, because decoding may reveal more about the
// file. It only ever adds the flag, so the second call cannot undo the first.
void noteWhatIsLeftOut(const Functions& library, void* file, _ld_fileio* context)
{
    if (library.JPEGXLloadGetTraits(file) & JPEGXLholdsMore)
        context->PictureFlags |= tvkPictureHoldsMore;
}

// Checks whether the picture can be handled at all, passes on the metadata, then decodes row by
// row into the caller's picture. The order matters for info: the plug-in fills in the size and
// depth from which the other fields are computed.
short readPicture(const Functions& library, void* file, _ld_fileio* context)
{
    const int traits = library.JPEGXLloadGetTraits(file);
    if (traits & JPEGXLcmyk)
        return tvkDecline(context, "JPEG XL: CMYK is not supported !");
    if (traits & JPEGXLtooLarge)
        return tvkNoMemory;
    // The decoder returns the picture upright; the EXIF orientation does not apply in this format.
    context->PictureFlags |= tvkPictureOrientationDone;
    noteWhatIsLeftOut(library, file, context);
    if (context->Params.Flags & tvkLoadMetadata)
        readBlocks(library, file, context);

    _ld_info info = tvkInfoNamed("JPEG XL");
    library.JPEGXLloadGetInfo(file, &info.Width, &info.Height, &info.FileNumberOfPlanes,
                              &info.FileBitsPerPlane);
    // Each component arrives as one byte, so 3 planes give 24 bits here even if the file stores 10
    // bits per component.
    info.BitsPerPlane = int16_t(8 * info.FileNumberOfPlanes);
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileBytesPerPlane = tvkPaddedBytes(info.Width, info.FileBitsPerPlane * info.FileNumberOfPlanes, 1);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // Makes sure there is enough memory before decoding starts: 4000 x 3000 pixels need 192
    // million bytes. The 64-bit constant stands first so that the whole product is computed in 64
    // bits.
    const CodecRoom room(bytesPerPixelToRead * info.Width * info.Height);
    if (!room.isThere())
        return tvkNoMemory;
    library.JPEGXLloadSetThreads(file, tvkGetOmpMaxThread());
    for (int y = 0; y < info.Height; ++y) {
        size_t step;
        // The plug-in writes straight into the place of the current row, and ReadBlock then
        // reports that one row as done.
        if (!library.JPEGXLloadGetLine(file, tvkRowPlace(context, &step), y))
            return tvkReadError;
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    noteWhatIsLeftOut(library, file, context);
    return tvkOk;
}

// libjxl aborts the program on a profile that it can open but not convert from.
bool hasUsableProfile(const _sv_fileio& context)
{
    const std::string_view profile = embeddedProfile(context.Metadata);
    // The colour model must match the saved pixels: a grey picture with an RGB profile fails here.
    // The transform to sRGB is built only as a test and dropped at once.
    return iccModelOf(profile) == (context.BitsPerPixel == 8 ? IccModel::Grey : IccModel::Rgb) &&
           ColourTransform::between(profile, srgbProfile());
}

void writeBlocks(const Functions& library, void* file, const _sv_fileio& context)
{
    for (const auto& block : blocks) {
        const tvkBlock bytes = tvkBlockToWrite(context, block.type);
        // An unusable colour profile is left out without an error, and the picture is still saved.
        if (bytes.size && (block.type != tvkMetaIcc || hasUsableProfile(context)))
            library.JPEGXLsaveSetBlock(file, block.kind, bytes.data, bytes.size);
    }
    // Viewers apply this orientation and ignore the one in the EXIF data.
    if (int orientation; EXIFGetOrientation(context.Metadata, &orientation))
        library.JPEGXLsaveSetOrientation(file, orientation);
}

// Lets the user cancel while the encoder runs, and remembers it, because the encoder's own result
// does not tell a stop from a failure. The plug-in gets the address of this object, so it must
// live until JPEGXLsave returns.
struct StopWatcher {
    const _sv_fileio& context;
    bool hasStopped = false;

    // Static, because the plug-in takes a plain function and hands the object back as an untyped
    // pointer.
    static int ask(void* self)
    {
        StopWatcher& watcher = *static_cast<StopWatcher*>(self);
        const _sv_fileio& save = watcher.context;
        // All rows have been delivered by then, so progress is reported as Height of Height. The
        // callback is optional, and a nonzero answer means stop.
        if (save.Params.Progress && save.Params.Progress(save.Height, save.Height, save.Params.ProgressData))
            watcher.hasStopped = true;
        // Once stopped, the answer stays true even if the callback later returns 0.
        return watcher.hasStopped;
    }
};

int InitJpegXL()
{
    // Both libraries are needed: the plug-in and libjxl itself, on which it builds.
    return tvkHasPlugin("libJPEGXL") && tvkHasPlugin("jxl");
}

short LoadJpegXL(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    // The plug-in opens the file by its path and does not read from the stream. RuntimeOwned calls
    // JPEGXLloadExit on every way out.
    const RuntimeOwned<void> file(library->JPEGXLloadInit(stream->Path), library->JPEGXLloadExit);
    return file ? readPicture(*library, file.get(), context) : short(tvkNotRecognised);
}

uint32_t jpegXlBeside(FileBytes& file)
{
    // A container begins with a four-byte length followed by this name. A bare codestream has no
    // boxes to look through.
    if (!file.has(4, "JXL "))
        return tvkArchiveBeside(file);  // only the picture, without boxes
    // The known box names take four characters each with a space between them, so the names that
    // end in a space, such as "JXL ", are followed by two.
    return tvkBesideInBoxes(
        file, "JXL  ftyp jxlc jxlp jxll jxli jbrd Exif xml  brob jumb free", [](const Box& box) {
            return box.type == be32Of("jhgm") ? besideFiner : tvkUnknownBox(box);  // a gain map
        });
}

// Collects the picture and its metadata in the plug-in first; encoding and writing happen in the
// single call to JPEGXLsave. The path is first used there, so a stop or an error before it leaves
// no file behind.
short SaveJpegXL(const char* path, _sv_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    const RuntimeOwned<void> file(library->JPEGXLsaveInit(), library->JPEGXLsaveExit);
    if (!file)
        return tvkNotRecognised;
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "JPEG XL");
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    // Encoding needs far more memory than decoding: 4000 x 3000 pixels come to 1020 million bytes.
    // The check precedes the rows, and room stays in scope until the encoder has finished.
    const CodecRoom room(bytesPerPixelToWrite * context->Width * context->Height);
    if (!room.isThere())
        return tvkNoMemory;
    // Passes 1, 3 or 4 components of 8 bits each, matching the interleaved rows requested through
    // info.
    library->JPEGXLsaveSetInfo(file.get(), context->Width, context->Height, context->BitsPerPixel / 8, 8);
    writeBlocks(*library, file.get(), *context);
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        library->JPEGXLsaveSetLine(file.get(), info.Buffer, y);
    }
    StopWatcher watcher = {*context};
    library->JPEGXLsaveSetThreads(file.get(), tvkGetOmpMaxThread(), StopWatcher::ask, &watcher);
    const int written =
        library->JPEGXLsave(file.get(), path, context->Params.Quality, context->Params.JpegXlEffort);
    // The stop is tested first, because a cancelled encoder would otherwise be reported as a write
    // error.
    return watcher.hasStopped ? tvkStopped : written ? tvkOk : tvkWriteError;
}

void JpegXLGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkTypeGrey, tvkThreeByteTypes, tvkFourByteTypes});
}

}  // namespace

// needsFile() goes with the use of paths in both directions. Closing the library on exit matches
// codec.get(), through which loading and saving obtain it.
extern const FormatRows jpegXlFormats = {
    formatRow("jpegxl", "JPEG XL", "jxl")
        .reads(LoadJpegXL)
        .looksBeside(jpegXlBeside)
        .writes(SaveJpegXL, JpegXLGetFormat)
        .holds(tvkPartExif | tvkPartXmp | tvkPartIcc, HoldsAlpha)
        .needsFile()
        .onlyIf(InitJpegXL)
        .onExit([] { codec.close(); }),
};
