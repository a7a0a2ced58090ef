// PackJPG's library unpacks its files to JPEG files.
#include "libtvk/formats-outside/packjpg.h"

#include "libtvk/core/process/program.h"
#include "libtvk/core/process/runtimelibrary.h"
#include "libtvk/formats/jpeg/data.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(convert_packJPG)
};

RuntimeLibrary<Functions> codec("packJPG");

int InitPjg()
{
    return tvkHasPlugin("packJPG");
}

void ExitPjg()
{
    codec.close();
}

}  // namespace

short LoadPjg(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    // The folder is declared before the stream that is opened in it, so it is destroyed after that
    // stream is closed.
    const ExchangeFolder folder;
    char message[256] = "";
    // The returned bool is not looked at: success shows in whether "picture" can be opened in the
    // folder afterwards. The library gets the path and reads the file by itself, not through the
    // stream.
    library->convert_packJPG(stream->Path, folder.file("picture").c_str(), message);
    const OwnedStream unpacked = folder.open("picture");
    return unpacked ? LoadJpegDataEx(unpacked.get(), context, "PackJpeg", 0, -1, -1, 8, false, false, true)
                    : short(tvkNotRecognised);
}

extern const FormatRows packJpgFormats = {
    formatRow("pjg", "PackJpeg", "pjg").reads(LoadPjg).onlyIf(InitPjg).onExit(ExitPjg),
};
