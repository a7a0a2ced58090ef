// PackJPG's library unpacks its files to JPEG files.
#include "packjpg.h"

#include "../core/runtimelibrary.h"
#include "../core/temporaryfile.h"
#include "jpeg.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(convert_packJPG)
};

// Shared by LoadPjg, which gets the functions from it, and ExitPjg, which closes it.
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

// The library converts from path to path, so the result goes through a temporary file that
// LoadJpeg then reads. That file object has to live until the load is over.
short LoadPjg(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    const TemporaryFile file;
    char message[256] = "";
    library->convert_packJPG(stream->Path, file.path(), message);
    const short result = file.load(LoadJpeg, context);
    // Set after the load, to replace any description left by LoadJpeg.
    tvkSetText(context->Info->Description, "PackJpeg");
    return result;
}

extern const FormatRows packJpgFormats = {
    {"pjg", "PackJpeg", "pjg", LoadPjg, nullptr, nullptr, 0, nullptr, InitPjg, ExitPjg},
};
