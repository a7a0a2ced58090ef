// Rawzor compresses camera raw files. They are unpacked to a temporary file and passed to the raw reader.
#include "libtvk/formats-outside/rawzor.h"

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/program.h"
#include "libtvk/core/process/runtimelibrary.h"
#include "libtvk/raw/cameraraw.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(m_rwz_check)
    TVK_FUNCTION(m_rwz_decompress)
    TVK_FUNCTION(m_rwz_get_meta_and_thumbnail)
};

RuntimeLibrary<Functions> codec("rwz_sdk");

// Unpacks in memory and creates the target after the library has succeeded, so a failure of the
// library leaves no file behind.
short unpack(const Functions& library, const ByteReader& packed, bool previewOnly, const std::string& target)
{
    // The library counts in int, so the size of a larger file is limited to INT32_MAX and cannot
    // turn negative.
    const int size = int(std::min<size_t>(packed.left(), INT32_MAX));
    int rawSize = 0;
    // A result other than 0 is a failure. The size is tested as well, since it decides how much is
    // allocated and written.
    if (size == 0 || library.m_rwz_check(packed.data(), size, &rawSize) || rawSize <= 0)
        return tvkNotRecognised;
    const PixelBlock raw(tvkPixelsAllock(rawSize));
    if (!raw)
        return tvkNoMemory;
    // The preview function fills in just a part, but the whole buffer is written below. The gaps
    // must hold zeros and not old memory.
    memset(raw.get(), 0, size_t(rawSize));
    const auto restore = previewOnly ? library.m_rwz_get_meta_and_thumbnail : library.m_rwz_decompress;
    if (restore(packed.data(), size, raw.get(), rawSize))
        return tvkReadError;
    OwnedStream stream = tvkCreateFile(target.c_str());
    if (!stream)
        return tvkNotRecognised;
    fwrite(raw.get(), 1, size_t(rawSize), stream->File);
    return tvkStreamClose(stream.release()) ? tvkReadError : tvkOk;
}

short loadUnpacked(const Functions& library, const ByteReader& packed, bool previewOnly, _ld_fileio* context)
{
    const ExchangeFolder folder;
    if (const short refusal = unpack(library, packed, previewOnly, folder.file("picture")))
        return refusal;
    const OwnedStream raw = folder.open("picture");
    return raw ? LoadCrw2(raw.get(), context) : short(tvkNotRecognised);
}

int InitRawzor()
{
    return tvkHasPlugin("rwz_sdk");
}

void ExitRawzor()
{
    codec.close();
}

}  // namespace

short LoadRawzor(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    const ByteReader packed(stream);
    // The preview is tried first if the caller wants a reduced picture and accepts the embedded
    // one, because this saves unpacking the sensor data.
    if (context->Params.Flags & tvkLoadReduced && context->Params.UseEmbeddedThumbnail) {
        const short result = loadUnpacked(*library, packed, true, context);
        // The flag decides, not the result: even a picture that was loaded without an error is
        // dropped if it is not marked as a preview.
        if (context->PictureFlags & tvkPicturePreview || context->Stopped)
            return result;
        // There was no suitable preview, and the sensor data were not unpacked: start again with the whole
        // file.
        tvkFreeMetadata(&context->Metadata);
        // What the first attempt left in the context must not mix with the second one.
        context->PictureFlags = 0;
        *context->ErrorText = 0;
    }
    return loadUnpacked(*library, packed, false, context);
}

extern const FormatRows rawzorFormats = {
    formatRow("rwz", "Rawzor", "rwz").reads(LoadRawzor).onlyIf(InitRawzor).onExit(ExitRawzor),
};
