// AVIF through the plug-in AVIFlib. Files are offered to libheif first, which also reads their metadata; this
// reader is the fallback.
#include "plugins/aviflib.h"

#include <algorithm>

#include "libtvk/api/library.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/process/runtimelibrary.h"
#include "libtvk/formats-outside/heif/heif.h"
#include "libtvk/formats-outside/shared/room.h"

namespace {

// The library functions that are called below. The two that open a handle are spelt without the F
// of the others, here and in the calls.
struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(AVIloadInit)
    TVK_FUNCTION(AVIFloadGetInfo)
    TVK_FUNCTION(AVIFloadSetThreads)
    TVK_FUNCTION(AVIFloadGetLine)
    TVK_FUNCTION(AVIFloadExit)
    TVK_FUNCTION(AVIsaveInit)
    TVK_FUNCTION(AVIFsaveSetInfo)
    TVK_FUNCTION(AVIFsaveSetBlock)
    TVK_FUNCTION(AVIFsaveSetThreads)
    TVK_FUNCTION(AVIFsaveSetLine)
    TVK_FUNCTION(AVIFsave)
    TVK_FUNCTION(AVIFsaveExit)
};

// Shared by reading and writing. If get() returns null, both answer tvkNotRecognised.
RuntimeLibrary<Functions> codec("AVIFlib");

// What the codecs take at most.
const int64_t bytesPerPixelToRead = 16, bytesPerPixelToWrite = 60;

// Describes the picture, has its size checked, reserves memory and only then fetches rows. Each
// row is decoded into info.Buffer and passed on by ReadBlock before the next one overwrites it.
short readPicture(const Functions& library, void* file, _ld_fileio* context)
{
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, "AVIF");
    int alpha;
    library.AVIFloadGetInfo(file, &info.Width, &info.Height, &info.FileBitsPerPlane, &alpha);
    // This describes the rows as they are delivered, 24 or 32 bits per pixel. The File fields
    // describe what is stored, which may be deeper.
    info.BitsPerPlane = alpha ? 32 : 24;
    info.Compression = CompressionLossless;
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileNumberOfPlanes = alpha ? 4 : 3;
    // The planes count as interleaved: 10 bits per plane with alpha make 40 bits per pixel.
    info.FileBytesPerPlane = tvkPaddedBytes(info.Width, info.FileBitsPerPlane * info.FileNumberOfPlanes, 1);
    // Must precede InitializeReadBlock and the decoding, so that a refused picture costs neither.
    if (const short refusal = heifRefuseBomb(context, info))
        return refusal;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // The 64-bit constant stands first so that the whole product is computed in 64 bits. A picture
    // of 20000 by 20000 needs 6,400,000,000 bytes, which an int can't hold.
    const CodecRoom room(bytesPerPixelToRead * info.Width * info.Height);
    if (!room.isThere())
        return tvkNoMemory;
    library.AVIFloadSetThreads(file, tvkGetOmpMaxThread());
    for (int y = 0; y < info.Height; ++y) {
        if (!library.AVIFloadGetLine(file, info.Buffer, y))
            return tvkReadError;
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

// Hands over the Exif, XMP and ICC blocks. One of size zero is skipped, so that the file gets no
// empty block.
void addBlocks(const Functions& library, void* file, const _sv_fileio& context)
{
    static const struct {
        int kind, type;
    } blocks[] = {{AVIFblockExif, tvkMetaExif}, {AVIFblockXmp, tvkMetaXmp}, {AVIFblockIcc, tvkMetaIcc}};
    for (const auto& row : blocks) {
        const tvkBlock block = tvkBlockToWrite(context, row.type);
        if (block.size)
            library.AVIFsaveSetBlock(file, row.kind, block.data, block.size);
    }
}

short writeRows(const Functions& library, void* file, _tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    tvkSetText(info.Description, "AVIF");
    info.BitsPerPlane = int16_t(context->BitsPerPixel);
    // Has to come before the loop, which takes its rows from info.Buffer.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    // Writing needs far more than reading: 4000 by 3000 pixels take 720,000,000 bytes instead of
    // 192,000,000.
    const CodecRoom room(bytesPerPixelToWrite * context->Width * context->Height);
    if (!room.isThere())
        return tvkNoMemory;
    // The depth is always 8 bits per channel. Alpha is announced only for 32 bits per pixel, in
    // agreement with info.BitsPerPlane.
    library.AVIFsaveSetInfo(file, context->Width, context->Height, 8, context->BitsPerPixel == 32);
    library.AVIFsaveSetThreads(file, tvkGetOmpMaxThread());
    addBlocks(library, file, *context);
    for (int y = 0; y < context->Height; ++y) {
        // The reverse of reading: WriteBlock fills the buffer first, then the library takes the
        // row from it.
        if (const short stop = WriteBlock(context, -1, 1))
            return stop;
        library.AVIFsaveSetLine(file, info.Buffer, y);
    }
    const TVK_SAVE_PARAMS& params = context->Params;
    // Codec, speed and quality are given only here, after all rows, so the compression can't
    // happen earlier. A result of zero means failure.
    const int written =
        library.AVIFsave(file, stream->File, params.AvifCodec, params.AvifFormat, params.AvifSpeed,
                         params.AvifColorLossless, params.AvifColorMin, params.AvifColorMax,
                         params.AvifAlphaLossless, params.AvifAlphaMin, params.AvifAlphaMax);
    return written ? tvkOk : tvkWriteError;
}

short writePicture(_tvk_iostream_* stream, _sv_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    // The owner calls AVIFsaveExit on every way out, also when writeRows stops halfway.
    const RuntimeOwned<void> file(library->AVIsaveInit(), library->AVIFsaveExit);
    return file ? writeRows(*library, file.get(), stream, context) : short(tvkNotRecognised);
}

// Both plug-ins must be present, although only AVIFlib is opened by name here.
int InitAvif()
{
    return tvkHasPlugin("AVIFlib") && tvkHasPlugin("avif");
}

void ExitAvif()
{
    codec.close();
}

}  // namespace

// The library opens the file itself by its path and doesn't use the open stream.
short LoadAvif(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    const RuntimeOwned<void> file(library->AVIloadInit(stream->Path), library->AVIFloadExit);
    return file ? readPicture(*library, file.get(), context) : short(tvkNotRecognised);
}

short SaveAvif(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePicture);
}

// Both layouts go to the library unconverted; the fourth byte is what makes writeRows announce
// alpha.
void AvifGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkFourByteTypes});
}

extern const FormatRows avifFormats = {
    formatRow("avif", "AVIF", "avif")
        .reads(LoadAvif)
        .looksBeside(heifBeside)
        .writes(SaveAvif, AvifGetFormat)
        .holdsSidesUpTo(32768)  // libavif, which most programs use, opens no larger picture
        .holds(tvkPartExif | tvkPartXmp | tvkPartIcc, HoldsAlpha)
        .onlyIf(InitAvif)
        .onExit(ExitAvif),
};
