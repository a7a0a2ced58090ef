// Rawzor packs camera raw files. They are unpacked to a temporary file, which the reader of such files takes.
#include "libtvk/formats-outside/rawzor.h"

#include "libtvk/api/formats.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/formattable.h"
#include "libtvk/core/process/program.h"
#include "libtvk/core/process/runtimelibrary.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(m_rwz_check)
    TVK_FUNCTION(m_rwz_decompress)
    TVK_FUNCTION(m_rwz_get_meta_and_thumbnail)
};

RuntimeLibrary<Functions> codec("rwz_sdk");

short unpack(const Functions& library, const ByteReader& packed, bool previewOnly, const std::string& target)
{
    const int size = int(std::min<size_t>(packed.left(), INT32_MAX));
    int rawSize = 0;
    if (size == 0 || library.m_rwz_check(packed.data(), size, &rawSize) || rawSize <= 0)
        return tvkNotRecognised;
    const PixelBlock raw(tvkPixelsAllock(rawSize));
    if (!raw)
        return tvkNoMemory;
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
    const _tvk_format* const cameraRaw = tvkFormatAt(tvkFormatGetIndex("kdc2"));
    if (!library || !cameraRaw)
        return tvkNotRecognised;
    const ExchangeFolder folder;
    const ByteReader packed(stream);
    if (const short refusal =
            unpack(*library, packed, context->Params.Flags & tvkLoadReduced, folder.file("picture")))
        return refusal;
    const OwnedStream raw = folder.open("picture");
    return raw ? cameraRaw->Load(raw.get(), context) : short(tvkNotRecognised);
}

extern const FormatRows rawzorFormats = {
    formatRow("rwz", "Rawzor", "rwz").reads(LoadRawzor).onlyIf(InitRawzor).onExit(ExitRawzor),
};
