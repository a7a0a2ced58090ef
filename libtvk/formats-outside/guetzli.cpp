// Writes small JPEG files through an external program, which needs about a minute per megapixel.
#include "libtvk/formats-outside/guetzli.h"

#include <algorithm>

#include "libtvk/core/process/program.h"
#include "libtvk/formats/png/parts.h"

namespace {

const char programName[] = "guetzli";

// An empty source counts as a failure, so that a program that produced nothing isn't taken for a
// success.
bool copyFrom(_tvk_iostream_* source, _tvk_iostream_* stream)
{
    char block[1 << 16];
    size_t size = 0, total = 0;
    while ((size = fread(block, 1, sizeof block, source->File)) > 0)
        total += fwrite(block, 1, size, stream->File);
    return total > 0 && !ferror(source->File);
}

// The picture goes to the program as a PNG file in an exchange folder, and the JPEG file that
// comes back is copied into the stream.
short writeGuetzli(_tvk_iostream_* stream, _sv_fileio* context)
{
    const int lowestQuality = 84;  // the program rejects lower values
    const ExchangeFolder folder;
    const std::string source = folder.file("picture.png"), result = folder.file("picture.jpg");
    // PNG has no CMYK, so such a bitmap is handed over as RGB.
    context->SourceType = context->Bitmap->Type == tvkTypeCmyk ? int(tvkTypeRgb) : context->SourceType;
    context->TransparentIndex = -1;  // transparent pixels would become black
    if (const short refusal = SavePng(source.c_str(), context))
        return refusal;

    const TVK_SAVE_PARAMS& params = context->Params;
    // The program's progress isn't known, so the callback always gets 0 of 1 and serves to cancel.
    // Without a callback nothing stops the run.
    const auto mustStop = [&] { return params.Progress && params.Progress(0, 1, params.ProgressData); };
    // A quality of 60 is raised to 84, while 95 stays.
    const std::string quality = std::to_string(std::max<int>(params.Quality, lowestQuality));
    const short outcome =
        Program(programName).run({"--verbose", "--quality", quality, source, result}, folder, mustStop, 0);
    // Cancelling keeps its own code; any other failure becomes a write error.
    if (outcome)
        return outcome == tvkStopped ? tvkStopped : tvkWriteError;
    const OwnedStream coded = folder.open("picture.jpg");
    return coded && copyFrom(coded.get(), stream) ? tvkOk : tvkWriteError;
}

}  // namespace

int InitGuetzli()
{
    return Program(programName).exists();
}

void GuetzliGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypeGrey, tvkTypeBit, tvkTypeCmyk});
}

short SaveGuetzli(const char* path, _sv_fileio* context)
{
    // Palette bitmaps are missing from GuetzliGetFormat as well; the two must agree.
    if (context->Type == tvkTypePalette)
        return tvkWrongType;
    return tvkWriteFile(path, context, writeGuetzli);
}
